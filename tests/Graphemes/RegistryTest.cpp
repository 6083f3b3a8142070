/*
 * Checks the registry of graphemes and the tools built on it: names, ids and characters, grapheme
 * sets and their stored form, CJK sets, classes, encodings and compounds. Many names are looked up
 * at run time, so one test walks through the source tree and resolves the names it finds there.
 * Another runs the set operations beside an ordinary set and compares the results. Ids and stored
 * bytes are pinned to exact values, because files depend on them.
 */
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Containers/GraphemeEncoding.h"
#include "Graphemes/Containers/GridPair.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Shapes/CompoundGraphemes.h"
#include "Graphemes/Shapes/GraphemeClasses.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Platform/Vsk/Files.h"
#include "Support/ScopedSetting.h"

#include <filesystem>
#include <gmock/gmock.h>
#include <random>
#include <set>

namespace Kestrel {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

TEST(Registry, OneShapeIsOneGrapheme)
{
    // Latin, Cyrillic and Greek rings and the zero all lead to one id; the context has to tell
    // them apart later.
    for (const char* name : { "o", "0", "О", "ο" })
        EXPECT_EQ(GetGridByName(name), "O"_grid) << name;
    EXPECT_NE("A"_grid, "a"_grid);
    EXPECT_EQ("UNKNOWN"_grid, UnknownGrid);
    EXPECT_EQ(GetGridUnicode("C,"_grid), u"Ç");
    EXPECT_THROW(GetGridByName("no_such_shape"), Vsk::CInternalError);
}

// Pattern files store the ids.
TEST(Registry, IdsNeverChangeTheirMeaning)
{
    // A failing row means that an id now stands for another shape. Patterns already stored under
    // that id would then be read wrongly.
    const std::pair<GridId, const char*> rows[] = {
        { 36, "A" },
        { 129, "pm" },
        { 446, "'O" },
        { 456, "!_up" },
        { 620, "ar_A" },
        { 880, "kat_ka" },
        { 1002, "j_SAN" },
        { 1148, "j_RITSU" },
        { 2888, "j_comma" },
        { 3000, "j_U+5516" },
        { 2921, "micr_A" },
        { 7601, "merge_r_n" },
        { 7727, "g_s1" },
        { 7776, "G_A" },
        { 7914, "angkhankhu" },
        { 10287, "arabic_0" },
        { 10586, "inv_circled1" },
        { 10762, "O^/" },
    };
    for (const auto& [grid, name] : rows)
        EXPECT_EQ(GetGridNameUtf8(grid), name);
    // A retired id leads to its successor but is no longer valid itself. Only the first pair names
    // its type, and the braces after it follow.
    for (const auto& [retired, current] : { std::pair(10763, 10762), { 10812, 10804 }, { 10819, 10811 } }) {
        EXPECT_EQ(GetCanonicalGrid(retired), current);
        EXPECT_FALSE(IsValidGrid(retired));
    }
}

TEST(Registry, IdsWithoutARowAreNamedByNumberOrCharacter)
{
    // The number in the name is hexadecimal: 14E09 is 85513. Written names have five digits, so
    // "G+4E09" below is refused.
    EXPECT_EQ(FindGridByName("G+14E09"), 85513);
    for (const char* name : { "G+4E09", "G+zz", "G+", "G+-1", "", "龍" })
        EXPECT_FALSE(FindGridByName(name)) << name;
    // A bare character is accepted by this lookup, while the one above takes it for an unknown
    // name.
    EXPECT_EQ(FindGridByUnicodeName(u"龍"), FirstCharacterGrid + u'龍');
    EXPECT_EQ(GetGridName(FirstUserGrid), u"G+04000");

    // This character has a row of its own, so its character id leads there and its text is given
    // as a number. The character in the last line has no such row and is given as itself.
    EXPECT_EQ(GetCanonicalGrid(FirstCharacterGrid + u'三'), "j_SAN"_grid);
    EXPECT_EQ(GetGridUnicode(FirstCharacterGrid + u'三'), u"G+14E09");
    EXPECT_EQ(GetGridUnicode(FirstCharacterGrid + u'龍'), u"龍");
}

// The text of the string literal, or run of adjacent ones, whose last quote is at the position.
std::string ReadLiteralBackwards(std::string_view source, size_t closing)
{
    // A raw string is taken whole if the first end mark after its start is the quote at the
    // position. The 3 skips the R, the quote and the bracket.
    const size_t raw = source.rfind("R\"(", closing);
    if (raw != source.npos && source.find(")\"", raw) == closing - 1)
        return std::string(source.substr(raw + 3, closing - 1 - (raw + 3)));

    // Counts back over the backslashes. With none the distance is 1, which is odd, so the quote is
    // real; with one it is 2 and the quote is part of the text.
    const auto isEscaped = [&](size_t quote) { return (quote - source.find_last_not_of('\\', quote - 1)) % 2 == 0; };
    size_t opening = closing;
    do
        opening = source.rfind('"', opening - 1);
    while (isEscaped(opening));

    // If another literal stands before this one with just spaces or line ends between, it is read
    // first, so the pieces come out in their written order.
    const size_t before = source.find_last_not_of(" \n", opening - 1);
    std::string text = source[before] == '"' ? ReadLiteralBackwards(source, before) : "";
    // Drops a backslash and keeps the character after it, so an escaped quote becomes a plain one.
    for (size_t i = opening + 1; i < closing; ++i)
        text += source[source[i] == '\\' ? ++i : i];
    return text;
}

// A literal is looked up on first use, so a misspelt name in a rare branch would otherwise wait for a user's page.
TEST(Registry, EveryNameInTheSourcesResolves)
{
    // Each suffix begins with the closing quote of its literal, so the place where it is found is
    // the position that the reader needs. The functions drop their result; what matters is whether
    // they throw.
    const std::pair<std::string_view, void (*)(std::string_view)> suffixes[] = {
        { "\"_grid", [](std::string_view names) { CGridSet{ names }; } },
        { "\"_symbol", [](std::string_view names) { Unicode::CreateSetFromNames(names); } },
        { "\"_language", [](std::string_view names) { CLanguageIdSet{ names }; } },
    };
    int count = 0;
    for (const auto& file : std::filesystem::recursive_directory_iterator(KESTREL_SOURCE_DIR "/src")) {
        if (!file.is_regular_file())
            continue;
        const Vsk::CMappedFile mapped(file.path());
        // Only a view of the mapped file, which must therefore live as long as the search.
        const std::string_view source(reinterpret_cast<const char*>(mapped.Bytes().data()), mapped.Bytes().size());
        for (const auto& [suffix, resolve] : suffixes) {
            for (size_t at = source.find(suffix); at != source.npos; at = source.find(suffix, at + 1), ++count)
                EXPECT_NO_THROW(resolve(ReadLiteralBackwards(source, at))) << file.path();
        }
    }
    // Without this the test would also pass if the search found nothing.
    EXPECT_GT(count, 100);
}

TEST(GridSet, AgreesWithAnOrdinarySet)
{
    // The fixed seed gives the same rounds in each run, so a failure can be repeated.
    std::mt19937 random(1);
    for (int round = 0; round < 200; ++round) {
        CGridSet sets[2];
        std::set<GridId> models[2];
        for (int side = 0; side < 2; ++side) {
            // The limit runs from 64 to 131072 in powers of two. Small limits make the two sides
            // overlap often, large ones spread the ids widely.
            const GridId limit = 1 << (random() % 12 + 6);
            const GridId first = random() % limit;
            // A range holds at most 200 ids and is cut at the limit, so it is never empty.
            const GridId last = std::min<GridId>(first + random() % 200, limit - 1);
            sets[side].AddRange(first, last);
            for (GridId grid = first; grid <= last; ++grid)
                models[side].insert(grid);
            // The insertion returns the place of the id whether or not it was new, so both sets
            // get the same one.
            sets[side].Add(*models[side].insert(random() % limit).first);
        }
        CGridArray difference;
        std::ranges::set_difference(models[0], models[1], std::back_inserter(difference));
        const CGridSet left = sets[0] - sets[1];
        // Compares the order as well, since the difference of ordinary sets is sorted.
        EXPECT_THAT(CGridArray(left.begin(), left.end()), ElementsAreArray(difference));
        EXPECT_EQ(left | (sets[0] & sets[1]), sets[0]);
        EXPECT_EQ(sets[0].IsSubsetOf(sets[1]), difference.empty());
        // If fewer ids are left than there were, some were shared.
        EXPECT_EQ(sets[0].Intersects(sets[1]), difference.size() < models[0].size());

        Vsk::CArchive stored;
        left.Write(stored);
        Vsk::CArchive loading(stored.Bytes(), "set");
        // The set still holds its old ids here, so the next check also shows that reading replaces
        // them.
        sets[1].Read(loading);
        EXPECT_EQ(sets[1], left);
    }
}

TEST(GridSet, EmptyPagesAreNotStored)
{
    CGridSet set{ 3, 600 };
    // A page has 64 bytes, or 512 bits, so 600 lies on the second page and 3 on the first. Once
    // 600 is gone the second page is empty.
    set.Remove(600);
    Vsk::CArchive archive;
    set.Write(archive);
    // A head of 32 bytes marks the pages in use, and the one remaining page follows. Bit 0 of the
    // head stands for page 0, and bit 3 of the page for id 3.
    ASSERT_EQ(archive.Bytes().size(), 32u + 64u);
    EXPECT_EQ(archive.Bytes()[0], 1);
    EXPECT_EQ(archive.Bytes()[32], 1 << 3);
}

TEST(GridSet, ReadsItsOwnText)
{
    for (const std::u16string text : { u"", u"A O G+04000", u"@ALL", u"@CJK" })
        EXPECT_EQ(CGridSet(text).ToString(), text);
    EXPECT_TRUE(CGridSet("a @all").HasAllValid());
    CGridSet set;
    // As with languages, reading stops at the unknown name and keeps the a before it.
    EXPECT_FALSE(set.Parse(u"a nonsense b"));
    EXPECT_EQ(set, "a"_grids);
}

TEST(GridPairs, AnInvalidIdIsADamagedFile)
{
    Vsk::CArchive stored;
    WriteGridPairSet(stored, { { "b"_grid, NoGrid } });
    Vsk::CArchive loading(stored.Bytes(), "pairs");
    // Bad data in a file raises a different exception from a wrong name in the code.
    EXPECT_THROW(ReadGridPairSet(loading), Vsk::CCheckException);
}

TEST(NamedGridSets, AccentedLettersFollowTheirBase)
{
    EXPECT_TRUE((AccentedStickGrids() & MultiPartGrids() & StickLikeGrids()).Has("i"_grid));
    // A mark that touches its letter makes one connected part, so these are not among the shapes
    // of several parts, unlike the T with a comma in the next check.
    EXPECT_TRUE("Ç fe/"_grids.IsSubsetOf(ConnectedPartGrids() - MultiPartGrids()));
    EXPECT_TRUE(MultiPartGrids().Has("T,"_grid));
    EXPECT_FALSE(StickLikeGrids().Has("ľ"_grid));
    EXPECT_TRUE((UprightSplitClass1() - UprightSplitClasses()).Has("É"_grid));
    EXPECT_TRUE(UprightSplitClass1().Has("ậ"_grid));
    EXPECT_TRUE(DGrids().IsSubsetOf(HMDGrids() & MNDGrids()));
    // Here the classes as a whole do share members with class 4, unlike the upright pair above,
    // where class 1 has a letter outside the others.
    EXPECT_FALSE((ItalicSplitClasses() & ItalicSplitClass4()).IsEmpty());
    EXPECT_EQ(ArabicLetterNoAlefGrids() & "arabic_alef arabic_comma arabic_beh"_grids, "arabic_beh"_grids);
}

TEST(CjkSets, FitTogether)
{
    EXPECT_TRUE(GetGraphemesOfUnicodeSet(CjkScriptChars()).IsSubsetOf(CjkGraphemes()));
    EXPECT_FALSE(CjkNonSquareGraphemes().Intersects(CjkOtherSpecialGraphemes()));
    // If a mark belonged to two of the three groups, or to none, the counts would not add up.
    EXPECT_EQ(CjkPunctuationGraphemes().GetCount(), SimplePunctuationGraphemes().GetCount()
                                                        + VerticalFormPunctuationGraphemes().GetCount()
                                                        + HorizontalFormPunctuationGraphemes().GetCount());
    EXPECT_TRUE(IsCjkRegularGrapheme(FirstCharacterGrid + u'龍'));
    EXPECT_FALSE(IsCjkRegularGrapheme("hir_tsu"_grid));
    EXPECT_FALSE(IsCjkRegularGrapheme(FirstCharacterGrid + u'一'));
    EXPECT_FALSE(IsCjkNonPunctuationGrapheme(","_grid));
    // The extra letters can make a language count as CJK even when its own alphabet does not.
    EXPECT_TRUE(IsCjkLanguage("English"_language, Vsk::CUnicodeSet(u"aあ")));
    EXPECT_FALSE(IsCjkLanguage("Korean"_language, {}));
    // From here on the setting changes the answer for Korean, so the check above has to come
    // first. English is not affected.
    const CScopedSetting extended("UseExtendedCjkAlphabets", "true");
    EXPECT_TRUE(IsCjkLanguage("Korean"_language, {}));
    EXPECT_FALSE(IsCjkLanguage("English"_language, {}));
}

TEST(GraphemeClasses, AGraphemeBelongsToOneClass)
{
    // The first name in the text stands for the class, and asking for a member gives that name
    // back.
    CGraphemeClasses classes{ "| l I 1" };
    classes.AddClassMembers("blt"_grid, "tick"_grids);
    EXPECT_EQ(classes.GetClass("1"_grid), "|"_grid);
    EXPECT_EQ(classes.GetClass("tick"_grid), "blt"_grid);
    // A grapheme in no class is a class of its own.
    EXPECT_EQ(classes.GetClass(20000), 20000);
    // A grapheme in two lists would have two classes. This holds for a plain member and, in the
    // next line, for a first name that turns up as a member elsewhere.
    EXPECT_THROW((CGraphemeClasses{ "| l", "l I" }), Vsk::CInternalError);
    EXPECT_THROW((CGraphemeClasses{ "| l", "I |" }), Vsk::CInternalError);
}

TEST(GraphemeEncoding, AnInsertionLeavesOtherHoldersAlone)
{
    CGraphemeEncoding first = GetEmptyGraphemeEncoding();
    // The copy must part from the common empty encoding before it changes, or everyone who holds
    // that one would see the new grapheme.
    AddGraphemeToEncoding(first, 5);
    EXPECT_EQ(GetEmptyGraphemeEncoding()->GetCount(), 0);

    const CGraphemeEncoding shared = CreateGraphemeEncoding({ 5, 700, 3 });
    CGraphemeEncoding own = shared;
    AddGraphemeToEncoding(own, 4);
    EXPECT_THAT(own->Graphemes(), ElementsAre(3, 4, 5, 700));
    // A code is the place in sorted order, so adding 4 moves 700 from code 2 to 3. An absent
    // grapheme gets the count as its code, 4 here and 3 in the shared encoding.
    EXPECT_EQ(own->GetCode(700), 3);
    EXPECT_EQ(own->GetCode(6), 4);
    EXPECT_EQ(shared->GetCode(4), 3);
    // The hash takes the graphemes in sorted order, moving the sum so far by 5 bits each time: 3
    // gives 96, with 5 it is 101, then 3232, and with 700 it is 3612.
    EXPECT_EQ(shared->GetHash(), ((3u << 5 ^ 5) << 5) ^ 700);
}

TEST(CompoundGraphemes, AllDecompositionsAreFound)
{
    // One shape can be put together in several ways, and all of them are returned. A simple letter
    // has none and gives an empty list.
    EXPECT_EQ(FindCompoundGraphemes("ы"_grid).size(), 3u);
    EXPECT_TRUE(FindCompoundGraphemes("a"_grid).empty());
}

} // namespace
} // namespace Kestrel
