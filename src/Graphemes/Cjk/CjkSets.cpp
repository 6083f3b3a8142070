/*
 * Defines the sets of graphemes and characters by which Chinese, Japanese and Korean text is
 * sorted, and answers questions about a grapheme or a language from them. Sets written out by name
 * are joined into larger ones, up to CjkGraphemes, CjkNonSquareGraphemes and
 * CjkOtherSpecialGraphemes, which the IsCjk functions test. Joined sets are static locals built on
 * the first call, so each pulls in what it needs, provided that no set comes to depend on itself.
 * Character sets come from UnicodeScripts, and GetGraphemesOfUnicodeSet carries them over to
 * graphemes.
 */
#include "Graphemes/Cjk/CjkSets.h"

#include "Graphemes/Languages/CharacterTools.h"
#include "Platform/Languages/UnicodeScripts.h"
#include "Platform/Vsk/Setup.h"

#include <Kestrel/Errors.h>

namespace Kestrel {
namespace {

using UnicodeScripts::GetCharacters;

// Read by GetExtendedCjkAlphabet alone. While it is off, that function gives null and
// IsCjkLanguage goes by the alphabet; GetCjkAlphabet does not look at it.
const Vsk::CCacheSetup<bool> UseExtendedCjkAlphabets("CJKParams", "UseExtendedCjkAlphabets", false);

// Takes in both ends. The assertion demands that the ids between them are valid too, so the ends
// must lie in one unbroken run.
CGridSet Range(GridId first, GridId last)
{
    CGridSet grids;
    grids.AddRange(first, last);
    VSK_ASSERT(grids.IsSubsetOf(CGridSet::AllValid()));
    return grids;
}

CGridSet CollectCharacterGraphemes()
{
    CGridSet grids;
    grids.AddRange(FirstCharacterGrid, GridIdLimit - 1);
    // Unused ids in this span are filtered out, where Range would fail on them.
    return grids & CGridSet::AllValid();
}

CGridSet BuildCjkGraphemes()
{
    // This brings in marks that European text has too, such as the comma and the question mark;
    // IsCjkNonPunctuationGrapheme takes them out again.
    CGridSet grids = CjkPunctuationGraphemes() | CjkSymbolGraphemes() | GeometricSymbolGraphemes();
    grids.Add("kat_hir_prolong"_grid);
    grids.Add("j_--"_grid);
    // The ends are looked up by name, but what lies between them depends on the order of the ids:
    // a grapheme that gets an id inside a block joins the set unasked.
    constexpr std::pair<std::string_view, std::string_view> Blocks[] = {
        { "hir_a", "kat_vo" },     { "kat_iter", "j_genuine" }, { "circled1", "j_bracketed10" },
        { "j_SAN", "j_JI" },       { "j_SHU", "j_KO2" },        { "j_KO-1", "j_RAI" },
        { "j_RITSU", "j_KYO-23" }, { "j_comma", "j_wave1" },    { "j_U+5516", "j_U+7199" },
    };
    for (const auto& [first, last] : Blocks)
        grids |= Range(GetGridByName(first), GetGridByName(last));
    // The subtraction touches the character graphemes alone; a non-canonical grapheme in the
    // blocks above would stay.
    return grids | (UnicodeCharacterGraphemes() - GetNonCanonicalGrids());
}

} // namespace

// Corner brackets have sets of their own. BracketGraphemes leaves them out, and
// OpeningPunctuationGraphemes and ClosingPunctuationGraphemes take just their vertical forms.
const CGridSet& OpeningCornerBracketGraphemes()
{
    return "j_(corner j_(white_corner"_grids;
}

const CGridSet& ClosingCornerBracketGraphemes()
{
    return "j_)corner j_)white_corner"_grids;
}

const CGridSet& OpeningBracketGraphemes()
{
    return "[ ( j_(angle j_((angle j_(black_lent j_(white_lent j_(tortoise_shell"_grids;
}

const CGridSet& ClosingBracketGraphemes()
{
    return "] ) j_)angle j_))angle j_)black_lent j_)white_lent j_)tortoise_shell"_grids;
}

const CGridSet& DashGraphemes()
{
    return "-- j_wave j_ellipsis j_double_ellipsis j_double_--"_grids;
}

const CGridSet& BracketGraphemes()
{
    static const CGridSet grids = ClosingBracketGraphemes() | OpeningBracketGraphemes();
    return grids;
}

const CGridSet& HorizontalFormPunctuationGraphemes()
{
    static const CGridSet grids =
        ClosingCornerBracketGraphemes() | OpeningCornerBracketGraphemes() | DashGraphemes() | BracketGraphemes();
    return grids;
}

// A vertical form has the name of the horizontal one with a 1 added. Round brackets and the single
// dash differ: j_( stands against (, and j_-- against --. The square brackets have no counterpart
// in the vertical sets.
const CGridSet& VerticalOpeningCornerBracketGraphemes()
{
    return "j_(corner1 j_(white_corner1"_grids;
}

const CGridSet& VerticalClosingCornerBracketGraphemes()
{
    return "j_)corner1 j_)white_corner1"_grids;
}

const CGridSet& VerticalOpeningBracketGraphemes()
{
    return "j_( j_(angle1 j_((angle1 j_(black_lent1 j_(white_lent1 j_(tortoise_shell1"_grids;
}

const CGridSet& VerticalClosingBracketGraphemes()
{
    return "j_) j_)angle1 j_))angle1 j_)black_lent1 j_)white_lent1 j_)tortoise_shell1"_grids;
}

const CGridSet& VerticalDashGraphemes()
{
    return "j_-- j_wave1 j_ellipsis1 j_double_ellipsis1 j_double_--1"_grids;
}

const CGridSet& VerticalBracketGraphemes()
{
    static const CGridSet grids = VerticalClosingBracketGraphemes() | VerticalOpeningBracketGraphemes();
    return grids;
}

const CGridSet& VerticalFormPunctuationGraphemes()
{
    static const CGridSet grids = VerticalClosingCornerBracketGraphemes() | VerticalOpeningCornerBracketGraphemes()
                                  | VerticalDashGraphemes() | VerticalBracketGraphemes();
    return grids;
}

const CGridSet& CjkCommaGraphemes()
{
    return "j_comma j_full_stop cjk_comma"_grids;
}

// The innermost layer of the punctuation: SimplePunctuationGraphemes adds two marks, and
// CjkPunctuationGraphemes the brackets and dashes of both directions. A mark added here therefore
// also becomes ambiguous and non-square.
const CGridSet& SmallPunctuationGraphemes()
{
    static const CGridSet grids = "j_ditto \" ' , . : ; ` `_up h_, h_."_grids | CjkCommaGraphemes();
    return grids;
}

const CGridSet& SimplePunctuationGraphemes()
{
    static const CGridSet grids = SmallPunctuationGraphemes() | "! ?"_grids;
    return grids;
}

const CGridSet& CjkPunctuationGraphemes()
{
    static const CGridSet grids =
        SimplePunctuationGraphemes() | VerticalFormPunctuationGraphemes() | HorizontalFormPunctuationGraphemes();
    return grids;
}

// The colon and semicolon count as closing, while the plain comma and full stop, ! and ? are not
// in the set.
const CGridSet& ClosingPunctuationGraphemes()
{
    static const CGridSet grids = VerticalClosingCornerBracketGraphemes() | VerticalClosingBracketGraphemes()
                                  | ClosingBracketGraphemes() | CjkCommaGraphemes() | ": ;"_grids;
    return grids;
}

const CGridSet& OpeningPunctuationGraphemes()
{
    static const CGridSet grids =
        VerticalOpeningCornerBracketGraphemes() | VerticalOpeningBracketGraphemes() | OpeningBracketGraphemes();
    return grids;
}

const CGridSet& CornerBracketGraphemes()
{
    static const CGridSet grids = VerticalClosingCornerBracketGraphemes() | VerticalOpeningCornerBracketGraphemes()
                                  | ClosingCornerBracketGraphemes() | OpeningCornerBracketGraphemes();
    return grids;
}

const CGridSet& EuropeanPunctuationGraphemes()
{
    return "[ ] +- ( ) -- \" ' , . : ; ` `_up h_, h_. ! ?"_grids;
}

const CGridSet& CircledNumberGraphemes()
{
    // Two ranges, so that nothing with an id between circled20 and circled21 can slip in.
    static const CGridSet grids = Range("circled1"_grid, "circled20"_grid) | Range("circled21"_grid, "circled35"_grid);
    return grids;
}

const CGridSet& InverseCircledNumberGraphemes()
{
    static const CGridSet grids = Range("inv_circled1"_grid, "inv_circled10"_grid);
    return grids;
}

const CGridSet& BracketedNumberGraphemes()
{
    static const CGridSet grids = Range("bracketed1"_grid, "bracketed10"_grid);
    return grids;
}

const CGridSet& JapaneseCircledNumberGraphemes()
{
    static const CGridSet grids = Range("j_circled1"_grid, "j_circled10"_grid);
    return grids;
}

const CGridSet& JapaneseBracketedNumberGraphemes()
{
    static const CGridSet grids = Range("j_bracketed1"_grid, "j_bracketed10"_grid);
    return grids;
}

const CGridSet& JapaneseMarkGraphemes()
{
    return "j_count j_genuine j_postal_mark j_circled_postal_mark j_reference_mark j_iter_mark"_grids;
}

// Three of the six Japanese marks are listed here too; the other three, such as j_postal_mark,
// reach CjkSymbolGraphemes through JapaneseMarkGraphemes.
const CGridSet& EnclosedSymbolGraphemes()
{
    static const CGridSet grids = CircledNumberGraphemes() | InverseCircledNumberGraphemes()
                                  | BracketedNumberGraphemes() | JapaneseCircledNumberGraphemes()
                                  | JapaneseBracketedNumberGraphemes()
                                  | "j_count j_genuine j_circled_postal_mark"_grids;
    return grids;
}

const CGridSet& CjkSymbolGraphemes()
{
    static const CGridSet grids = JapaneseMarkGraphemes() | EnclosedSymbolGraphemes();
    return grids;
}

// Part of CjkGraphemes, yet IsCjkNonPunctuationGrapheme refuses them together with the European
// punctuation.
const CGridSet& GeometricSymbolGraphemes()
{
    return "black_triangle_up white_triangle_up black_triangle_down white_triangle_down bullseye "
           "black_square white_square black_star white_star white_circle black_circle black_diamond "
           "white_diamond"_grids;
}

const CGridSet& RadicalGroupAGraphemes()
{
    return "j_U+51AB j_U+6534 j_U+6535 G+14E2C G+14E5A G+14EBB G+15202 G+15FC4 G+1624C G+16C35 G+1725C "
           "G+172AD G+1793B G+17CF9 G+18864 G+18A01 G+18BA0 G+191D2 G+19485 G+19578 G+1961D G+198E0 G+19963"_grids;
}

const CGridSet& RadicalGroupBGraphemes()
{
    return "j_U+4E36 j_U+4E3F j_U+4E85 j_U+4EA0 j_U+5196 j_U+5B80 j_U+5DDB j_U+5EFE j_U+7676 G+1706C G+1722B "
           "G+17F52 G+18279 G+18980"_grids;
}

const CGridSet& RadicalGroupCGraphemes()
{
    return "j_U+5182 j_U+51F5 j_U+56D7 j_U+5C22 j_U+5EF4 j_U+864D G+14E40 G+14E41 G+14E5B G+15C23 G+18FB6 "
           "G+14E37"_grids;
}

// The three groups end up in CjkNonSquareGraphemes, so a grapheme listed in any of them is not
// regular.
const CGridSet& RadicalGraphemes()
{
    static const CGridSet grids = RadicalGroupCGraphemes() | RadicalGroupBGraphemes() | RadicalGroupAGraphemes();
    return grids;
}

const CGridSet& SmallGlyphGraphemes()
{
    // The shape sets overlap: j_U+4E36 is small, narrow and flat at once. This does not matter,
    // since they are joined in CjkNonSquareGraphemes.
    static const CGridSet grids =
        SmallPunctuationGraphemes()
        | "hir_iter kat_iter j_(white_corner j_(white_corner1 j_U+4E36 G+14E37 j_)white_corner "
          "j_)white_corner1 j_(corner j_)corner j_(corner1 j_)corner1 G+11173 G+11108 G+1110C G+11104 "
          "G+1110A G+1110D G+11106 G+11169 G+11109 G+11111 G+1116D G+11101 G+11103 G+11107 G+11110 G+1110F "
          "G+11172 G+1110B G+1116E G+11105 G+11140 G+1110E G+11102 G+11100 G+11112"_grids;
    return grids;
}

const CGridSet& NarrowGlyphGraphemes()
{
    // Brackets other than corner brackets are narrow in their horizontal form and flat in their
    // vertical one, and dashes the other way round; corner brackets of both directions stand in
    // both sets. Names in the literal that repeat a joined set change nothing.
    static const CGridSet grids =
        ClosingCornerBracketGraphemes() | OpeningCornerBracketGraphemes() | VerticalDashGraphemes() | BracketGraphemes()
        | "( ) hir_u hir_ki hir_ku hir_mo hir_ri hir_iter kat_i kat_to kat_mi kat_ri kat_do j_-- j_NICHI "
          "j_MOKU1 j_JI4 j_SHI30 j_SHO-21 j_TEI14 j_(angle j_)angle j_((angle j_))angle j_(corner j_)corner "
          "j_(white_corner j_)white_corner j_(black_lent j_)black_lent j_(white_lent j_)white_lent "
          "j_(corner1 j_)corner1 j_(white_corner1 j_)white_corner1 j_wave1 j_U+5DFE j_U+535C j_U+4E36 "
          "j_U+4E3F j_U+4E85 j_U+5191 j_U+51AB j_U+5369 j_U+5E1B j_U+5F61 j_U+5F73 j_(tortoise_shell "
          "j_)tortoise_shell j_ellipsis1 cjk_comma G+14E28 G+14E29 G+14E2B G+14E2C G+14E41 G+14E5A G+14E61 "
          "G+14EBB G+15202 G+1536A G+153FE G+15DDC G+15E20 G+15FC4 G+1624C G+16C35 G+1725C G+172AD G+1793B "
          "G+17CF9 G+17E9F G+18864 G+18A01 G+18BA0 G+191D2 G+19485 G+1961D G+198E0 G+19963 G+19FBA G+11162 "
          "G+11161 G+11165 G+11167 G+11164 G+11175 G+11163"_grids;
    return grids;
}

// Groups one, two and four go into CjkOtherSpecialGraphemes, group three into
// CjkNonSquareGraphemes. Either way the grapheme does not count as regular.
const CGridSet& GeometryGroupOneGraphemes()
{
    return "kat_ne j_SHIN2 j_IN2 j_I8 j_KYU-12 j_U+7560 j_U+5910 j_U+6BB3 j_U+723F j_U+80C4 j_U+8C78 G+17F65 "
           "G+17F7E G+18099 G+18C9F G+18D1E G+18D20 j_RYO-5"_grids;
}

const CGridSet& FlatGlyphGraphemes()
{
    static const CGridSet grids =
        VerticalClosingCornerBracketGraphemes() | VerticalOpeningCornerBracketGraphemes() | DashGraphemes()
        | VerticalBracketGraphemes()
        | "-- hir_he hir_be hir_pe kat_hir_prolong j_(corner j_)corner j_(white_corner j_)white_corner "
          "j_wave j_( j_) j_(angle1 j_)angle1 j_((angle1 j_))angle1 j_(corner1 j_)corner1 j_(white_corner1 "
          "j_)white_corner1 j_(black_lent1 j_)black_lent1 j_(white_lent1 j_)white_lent1 j_U+4E36 j_U+4EA0 "
          "j_U+5196 j_U+5B80 j_U+7676 j_(tortoise_shell1 j_)tortoise_shell1 j_ellipsis G+14E37 G+14E4A "
          "G+14E5B G+1706C G+1722B G+17F52 G+17F53 G+18002 G+18279 G+18980 G+19FB0 G+19FB4 G+19FB6 G+19FB7 "
          "G+19FB8 G+19FB9 G+19FBB G+11173"_grids;
    return grids;
}

const CGridSet& GeometryGroupTwoGraphemes()
{
    return "hir_tsu kat_e kat_ni kat_ha kat_ma kat_yu kat_we kat_ba kat_pa j_HACHI j_SHIN1 j_NYU- j_SO-10 "
           "j_U+76BF j_U+5338 j_U+53ED j_U+53FA j_U+5902 j_U+77FC j_U+7820 G+151AE G+153FF G+15423 G+15427 "
           "G+1546C G+15C78 G+15C7E G+17390 G+17392 G+177F6 G+177F9 G+17821 G+17858 G+18DB4 G+14E00"_grids;
}

const CGridSet& GeometryGroupThreeGraphemes()
{
    return "-- hir_he hir_be hir_pe hir_iter kat_hir_prolong kat_iter kat_voiced_iter j_comma j_full_stop "
           "j_ditto j_(corner j_)corner j_(white_corner j_)white_corner j_wave j_( j_) j_(angle1 j_)angle1 "
           "j_((angle1 j_))angle1 j_(corner1 j_)corner1 j_(white_corner1 j_)white_corner1 j_(black_lent1 "
           "j_)black_lent1 j_(white_lent1 j_)white_lent1 j_U+4E36 j_U+4EA0 j_U+5196 j_U+5B80 j_U+5DDB "
           "j_U+7676 black_circle white_circle j_(tortoise_shell1 j_)tortoise_shell1 j_ellipsis cjk_comma "
           "G+14E06 G+14E37 G+14E4A G+14E5B G+14EBC G+1535D G+1706C G+1722B G+17F52 G+17F53 G+18279 G+18980 "
           "G+19FB6 G+19FB7 G+19FB8"_grids;
}

const CGridSet& GeometryGroupFourGraphemes()
{
    return "hir_i hir_tsu kat_a kat_ko kat_tsu kat_ha kat_ma kat_yu kat_yo kat_ro kat_we j_U+66F0"_grids;
}

const CGridSet& SmallFormKanaGraphemes()
{
    return "hir_a hir_i hir_u hir_e hir_o hir_tsu hir_he hir_ya hir_yu hir_yo hir_wa hir_be hir_pe kat_a "
           "kat_i kat_u kat_o kat_ke kat_tsu kat_ya kat_yu kat_yo kat_wa"_grids;
}

const CGridSet& EuropeanPunctuationAndGeometricGraphemes()
{
    static const CGridSet grids = EuropeanPunctuationGraphemes() | GeometricSymbolGraphemes();
    return grids;
}

// Looked at by IsCjkUnambiguousGrapheme alone, through CjkEuropeanAmbiguousGraphemes; a name added
// here leaves the other tests as they were.
const CGridSet& EuropeanLookingCjkGraphemes()
{
    return "j_DO j_SHI13 kat_ni j_U+4E42 kat_me j_(corner hir_ku kat_no G+14E2B j_CHO-6 kat_ro j_RYO-5"_grids;
}

const CGridSet& AmbiguousPunctuationGraphemes()
{
    static const CGridSet grids =
        SmallPunctuationGraphemes()
        | "( ) j_(angle j_)angle j_( j_) j_(angle1 j_)angle1 j_(tortoise_shell j_)tortoise_shell "
          "j_(tortoise_shell1 j_)tortoise_shell1 h_( h_) j_-- kat_hir_prolong --"_grids;
    return grids;
}

const CGridSet& CjkEuropeanAmbiguousGraphemes()
{
    static const CGridSet grids = EuropeanLookingCjkGraphemes() | AmbiguousPunctuationGraphemes();
    return grids;
}

// Not limited to CJK characters: each valid id from FirstCharacterGrid on is here, and
// BuildCjkGraphemes takes them all but the non-canonical ones.
const CGridSet& UnicodeCharacterGraphemes()
{
    static const CGridSet grids = CollectCharacterGraphemes();
    return grids;
}

const CGridSet& CjkGraphemes()
{
    // BuildCjkGraphemes runs inside this initialization, so nothing it calls may ask for
    // CjkGraphemes.
    static const CGridSet grids = BuildCjkGraphemes();
    return grids;
}

const CGridSet& CjkIdeographGraphemes()
{
    // The call scans all valid graphemes, so its result is kept. The same holds for the kana,
    // Korean and jamo sets below.
    static const CGridSet grids = GetGraphemesOfUnicodeSet(CjkIdeographChars());
    return grids;
}

const CGridSet& KanaGraphemes()
{
    static const CGridSet grids = GetGraphemesOfUnicodeSet(KanaChars());
    return grids;
}

const CGridSet& KoreanGraphemes()
{
    static const CGridSet grids = GetGraphemesOfUnicodeSet(KoreanChars());
    return grids;
}

const CGridSet& HangulJamoGraphemes()
{
    static const CGridSet grids = GetGraphemesOfUnicodeSet(GetCharacters("HangulJamo"));
    return grids;
}

const CGridSet& CjkNonSquareGraphemes()
{
    // Punctuation enters as a whole, so brackets, dashes and commas are never regular.
    static const CGridSet grids = HangulJamoGraphemes() | GeometryGroupThreeGraphemes() | RadicalGraphemes()
                                  | CjkPunctuationGraphemes() | FlatGlyphGraphemes() | NarrowGlyphGraphemes()
                                  | SmallGlyphGraphemes();
    return grids;
}

const CGridSet& CjkOtherSpecialGraphemes()
{
    // Small kana that are already non-square are left to that set: hir_u is narrow and drops out,
    // while hir_a stays. The parentheses matter, as nothing is to be subtracted from the other
    // sets.
    static const CGridSet grids = CjkSymbolGraphemes() | (SmallFormKanaGraphemes() - CjkNonSquareGraphemes())
                                  | GeometryGroupOneGraphemes() | GeometryGroupTwoGraphemes()
                                  | GeometryGroupFourGraphemes();
    return grids;
}

const CGridSet& DoubleDashGraphemes()
{
    return "j_double_-- j_double_--1 j_double_ellipsis j_double_ellipsis1"_grids;
}

const Vsk::CUnicodeSet& FullWidthPunctuationChars()
{
    static const Vsk::CUnicodeSet characters = Vsk::CUnicodeSet(u"。’！（）％，：；？");
    return characters;
}

const Vsk::CUnicodeSet& CjkSymbolChars()
{
    // These are names of symbols, not of graphemes: circ1 here against circled1 above. The set
    // enters ChineseChars, but neither CjkScriptChars nor KoreanChars.
    return "j_stock j_correct circ1 circ2 circ3 circ4 circ5 circ6 circ7 circ8 circ9 circ10 circ11 circ12 "
           "circ13 circ14 circ15 circ16 circ17 circ18 circ19 circ20 circ21 circ22 circ23 circ24 circ25 "
           "circ26 circ27 circ28 circ29 circ30 circ31 circ32 circ33 circ34 circ35 paren1 paren2 paren3 "
           "paren4 paren5 paren6 paren7 paren8 paren9 paren10 j_paren1 j_paren2 j_paren3 j_paren4 j_paren5 "
           "j_paren6 j_paren7 j_paren8 j_paren9 j_paren10 j_circ1 j_circ2 j_circ3 j_circ4 j_circ5 j_circ6 "
           "j_circ7 j_circ8 j_circ9 j_circ10 j_comma j_full_stop j_ditto j_number_zero j_(angle j_)angle "
           "j_((angle j_))angle j_(corner j_)corner j_(white_corner j_)white_corner j_(black_lent "
           "j_)black_lent j_(white_lent j_)white_lent j_wave j_iter_mark ( ) full_width_, j_(tortoise_shell "
           "j_)tortoise_shell j_postal_mark j_circled_postal_mark j_reference_mark ..."_symbols;
}

const Vsk::CUnicodeSet& CjkScriptChars()
{
    // The yardstick of IsCjkLanguage, and also the alphabet given for Japanese, which thus covers
    // Korean characters too.
    static const Vsk::CUnicodeSet characters = CjkIdeographChars() | KanaChars() | KoreanChars();
    return characters;
}

// Both blocks lie below U+10000, so each ideograph fits the single char16_t that
// GetGraphemesOfUnicodeSet tests.
const Vsk::CUnicodeSet& CjkIdeographChars()
{
    static const Vsk::CUnicodeSet characters =
        GetCharacters("CJKUnifiedIdeographs") | GetCharacters("CJKUnifiedIdeographsExtensionA");
    return characters;
}

const Vsk::CUnicodeSet& ChineseChars()
{
    static const Vsk::CUnicodeSet characters = CjkIdeographChars() | CjkSymbolChars();
    return characters;
}

const Vsk::CUnicodeSet& KanaChars()
{
    static const Vsk::CUnicodeSet characters = GetCharacters("Hiragana") | GetCharacters("Katakana");
    return characters;
}

const Vsk::CUnicodeSet& KoreanChars()
{
    static const Vsk::CUnicodeSet characters = GetCharacters("HangulSyllables") | GetCharacters("HangulJamo");
    return characters;
}

CGridSet GetGraphemesOfUnicodeSet(const Vsk::CUnicodeSet& characters)
{
    CGridSet grids;
    for (const GridId grid : CGridSet::AllValid()) {
        if (grid >= FirstCharacterGrid) {
            // From FirstCharacterGrid on, an id is that constant plus the character code, so
            // FirstCharacterGrid + 0x4E00 stands for 一 and no text has to be fetched.
            if (characters.Has(static_cast<char16_t>(grid - FirstCharacterGrid)) && !IsNonCanonicalGrid(grid))
                grids.Add(grid);
        } else if (!IsUserGrid(grid)) {
            // Lower ids are judged by their text, which must be exactly one UTF-16 unit: graphemes
            // with longer or empty text are left out, and so are user graphemes.
            if (const std::u16string text = GetGridUnicode(grid); text.size() == 1 && characters.Has(text[0]))
                grids.Add(grid);
        }
    }
    return grids;
}

bool IsCjkNonPunctuationGrapheme(GridId grid)
{
    // CJK punctuation passes: j_comma is in CjkGraphemes and not among the European marks. The
    // plain comma and black_star do not pass.
    return CjkGraphemes().Has(grid) && !EuropeanPunctuationAndGeometricGraphemes().Has(grid);
}

bool IsCjkUnambiguousGrapheme(GridId grid)
{
    // One step stricter: j_comma passes the first test, but as a small punctuation mark it is
    // ambiguous and fails here.
    return IsCjkNonPunctuationGrapheme(grid) && !CjkEuropeanAmbiguousGraphemes().Has(grid);
}

bool IsCjkRegularGrapheme(GridId grid)
{
    // Regular means that no shape or special set claims the grapheme, so a name added to any set
    // joined into those two changes the answer here. hir_a is CJK, but a small-form kana, and so
    // not regular.
    return IsCjkNonPunctuationGrapheme(grid) && !CjkNonSquareGraphemes().Has(grid)
           && !CjkOtherSpecialGraphemes().Has(grid);
}

bool IsCjkClassifierVariant(const CRecVariant& variant)
{
    // Being a CJK grapheme is not enough: the variant must also have at least one of
    // KindCarryingFlags. Punctuation counts, since the test uses the full CjkGraphemes.
    return variant.flags.HasAny(KindCarryingFlags) && CjkGraphemes().Has(variant.grid);
}

// The pointers lead to static sets, which the caller must not delete. A language other than these
// four gives null.
const Vsk::CUnicodeSet* GetCjkAlphabet(LanguageId language)
{
    if (language == "ChineseTaiwan"_language || language == "ChinesePRC"_language)
        return &ChineseChars();
    if (language == "Japanese"_language)
        return &CjkScriptChars();
    return language == "Korean"_language ? &KoreanChars() : nullptr;
}

const Vsk::CUnicodeSet* GetExtendedCjkAlphabet(LanguageId language)
{
    return UseExtendedCjkAlphabets.Get() ? GetCjkAlphabet(language) : nullptr;
}

bool IsCjkLanguage(LanguageId language, const Vsk::CUnicodeSet& alphabet)
{
    // With the setting on, a CJK language counts whatever its alphabet holds. Otherwise one
    // ideograph, kana or Korean character in the alphabet is enough, whichever language is named;
    // CjkSymbolChars plays no part.
    return GetExtendedCjkAlphabet(language) || alphabet.Intersects(CjkScriptChars());
}

} // namespace Kestrel
