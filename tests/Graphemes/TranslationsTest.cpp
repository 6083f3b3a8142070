/*
 * Checks the tables that link graphemes, held as grid ids, to the texts they stand for: readings
 * with their place on the line, accents, twins, user graphemes and names. Many cases ask global
 * tables, so what a test adds with AddCharacterGraphemes or AddUserGrapheme can outlive it. Thai
 * letters and an ideograph are asked for before they are looked up, and the user grapheme test
 * ends by removing what it added. Cases that need full control of the content fill a local
 * CTranslationTable or parse rows of text instead.
 */
#include "Graphemes/Accents/AccentMarks.h"
#include "Graphemes/Accents/GridAccentTable.h"
#include "Graphemes/Accents/LetterAccentTable.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"
#include "Graphemes/Translations/GridToNameConverter.h"
#include "Graphemes/Translations/TranslationList.h"
#include "Graphemes/Translations/TwinGraphemesTable.h"
#include "Graphemes/Translations/UnicodeToGridConvertor.h"

#include <Kestrel/Errors.h>
#include <Kestrel/Utf8.h>

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using enum TranslationFlag;

// Gives the first row of the grapheme that has exactly this text and also serves the asked case,
// or null when there is none. Tests that look into the result without checking it rely on that row
// being present, even where they expect it not to be proper.
const CTranslation* FindReading(GridId grid, std::u16string_view text, bool alternateCase = false)
{
    for (const CTranslation& translation : GetGlobalTranslationTable().GetTranslations(grid)) {
        if (translation.text == text && translation.ServesCase(alternateCase))
            return &translation;
    }
    return nullptr;
}

TEST(Translations, ThaiStacksAreTheirConsonantAndMarksInTheOrderOfTyping)
{
    AddCharacterGraphemes(Languages::GetAlphabet("Thai"_language));
    const CGridAccentTable& accents = GetGridAccentTable();
    // The stack is built one mark at a time, and the second step starts from the grid that the
    // first one found. The expected text follows the same order: consonant, vowel, tone.
    const GridId withVowel = accents.FindVariant("nokhuk"_grid, AccentKind::ThaiSaraUu);
    const GridId withTone = accents.FindVariant(withVowel, GetAccentOfMark("chattawa"_grid));
    EXPECT_EQ(withTone, GetGridByName("nokhuksaraUuchattawa"));
    EXPECT_TRUE(FindReading(withTone, u"ฮู๋"));
    // The ring comes last, so that it makes sara am with the vowel that follows.
    EXPECT_TRUE(FindReading(accents.FindVariant("ling"_grid, GetAccentOfMark("nikhahittho"_grid)), u"ล้\u0E4D"));
    EXPECT_EQ(accents.FindVariant("ru"_grid, AccentKind::ThaiSaraU), NoGrid);
}

TEST(Translations, EveryEuropeanLetterHasAGraphemeThatReadsAsIt)
{
    const CUnicodeToGridConvertor convertor;
    // A language that joins the valid ids is checked by the loop below unless it is listed here
    // too.
    const CLanguageIdSet unwritten = CjkLanguages() | "Arabic Thai Tatar Bashkir"_languages;
    for (const LanguageId language : Languages::GetValidIds()) {
        if (unwritten.Has(language))
            continue;
        for (const char16_t letter : Languages::GetAlphabet(language)) {
            // One proper reading among the letter's graphemes is enough. A letter that is reached
            // only through doubtful readings fails.
            const bool isRead = std::ranges::any_of(convertor.GetGraphemes(letter), [&](GridId grid) {
                const CTranslation* const reading = FindReading(grid, { &letter, 1 });
                return reading && reading->IsProper();
            });
            EXPECT_TRUE(isRead) << Languages::GetName(language) << ' ' << Vsk::ToUtf8({ &letter, 1 });
        }
    }
}

TEST(Translations, ALetterNamesItsOwnGrapheme)
{
    for (const LanguageId language : "English German French Spanish Russian"_languages) {
        for (const char16_t letter : Languages::GetAlphabet(language)) {
            // The letter is first looked up as a name, and the grapheme found must then read as
            // that letter, so the two directions agree. An empty result fails before it is
            // dereferenced.
            const std::optional<GridId> grid = FindGridByUnicodeName({ &letter, 1 });
            EXPECT_TRUE(grid && FindReading(*grid, { &letter, 1 })) << Vsk::ToUtf8({ &letter, 1 });
        }
    }
}

TEST(Translations, PlaceOnTheLineTellsReadingsApart)
{
    using namespace Geometry;
    // The same grapheme serves both o and O, so the expected place on the line is what separates
    // them.
    EXPECT_EQ(FindReading("O"_grid, u"o")->geometry->top, SmallTop);
    EXPECT_EQ(FindReading("O"_grid, u"O")->geometry->top, CapitalTop);
    EXPECT_EQ(FindReading("O"_grid, u"o", true)->geometry->top, SmallTop);
    EXPECT_EQ(FindReading("P"_grid, u"p")->geometry->bottom, DescendingBottom);
    EXPECT_FALSE(FindReading("a"_grid, u"a", true));
    EXPECT_FALSE(FindReading("A"_grid, u"a"));
    // A backslash is higher than what is left of a broken y.
    EXPECT_EQ(FindReading("\\"_grid, u"y")->geometry->top, SmallTop);

    // The second top is that of the letter without its accent, so both heights are kept in one
    // record. The ç below has a second bottom at the base line in the same way.
    const CGeometryRecord accented{ AccentedSmallTop, SmallTop, BaseLineBottom, AnyBottom };
    EXPECT_EQ(*FindReading("O/"_grid, u"ó")->geometry, accented);
    EXPECT_EQ(FindReading("C,"_grid, u"ç")->geometry->alternativeBottom, BaseLineBottom);
}

TEST(Translations, AccentsMayBeMissingOrConfused)
{
    EXPECT_TRUE(FindReading("i"_grid, u"i")->IsProper());
    // The reading has to exist and yet not be proper: here the accent of é is absent, and in the
    // next line it is a different one.
    EXPECT_FALSE(FindReading("e"_grid, u"é")->IsProper());
    EXPECT_FALSE(FindReading("e`"_grid, u"é")->IsProper());
    EXPECT_TRUE(FindReading("g_a:e"_grid, u"ä")->IsProper());
    EXPECT_TRUE(FindReading("fe/"_grid, u"fé"));
    EXPECT_TRUE(FindReading("Sigma"_grid, u"ς", true));
    EXPECT_FALSE(FindReading("\""_grid, u"'")->ServesLanguage("English"_language));
}

TEST(Translations, AnIdeographIsReadAsItselfOnceAskedFor)
{
    AddCharacterGraphemes(Vsk::CUnicodeSet(u"a龍"));
    // The grid of an ideograph is its character code added to FirstCharacterGrid, so no name is
    // needed.
    EXPECT_TRUE(FindReading(FirstCharacterGrid + u'龍', u"龍"));
    EXPECT_EQ(CUnicodeToGridConvertor().GetGraphemeCount(u'三'), 1);
}

TEST(Translations, ContradictoryRowsAreRefused)
{
    // Both rows give grapheme 2 the text 2 but disagree on place and quality, so the list as a
    // whole is refused.
    EXPECT_THROW(BuildTranslationList("2 capital proper 2\n2 small weak 2"), Vsk::CInternalError);
    EXPECT_THROW(BuildTranslationList("2 aloft proper 2"), Vsk::CInternalError);
}

TEST(TranslationList, ABareRowGainsNoAccent)
{
    // Parses a single row and searches all records that come of it, since one row can yield
    // graphemes and texts that it does not name.
    const auto reads = [](std::string_view row, GridId grid, std::u16string_view text) {
        return std::ranges::any_of(BuildTranslationList(row), [&](const CGridTranslation& record) {
            return record.grid == grid && record.translation.text == text;
        });
    };
    EXPECT_TRUE(reads("e small proper e", "e"_grid, u"é"));
    EXPECT_FALSE(reads("e small proper+bare e", "e"_grid, u"é"));
    // The word bare keeps e from reading as é, but the accented grapheme e/ still gets a reading
    // with another accent, è.
    EXPECT_TRUE(reads("e small proper+bare e", "e/"_grid, u"è"));
    EXPECT_TRUE(reads("e small proper+marked e", "e/"_grid, u"é"));
    // A sign that has no accented forms stays what it is under an accent, unless the row forbids that.
    EXPECT_TRUE(reads("e small proper 2", "e/"_grid, u"2"));
    EXPECT_FALSE(reads("e small proper+marked 2", "e/"_grid, u"2"));
}

TEST(TranslationTable, GraphemesGrowAndGoIndependently)
{
    CTranslationTable table;
    // The result is the index of the text within its own grapheme, counted from 0 for each. Adding
    // the same text with the same flags again gives the old index, as the second a on grapheme 5
    // does.
    EXPECT_EQ(table.AddTranslation(5, { u"a", NormalCase }), 0);
    EXPECT_EQ(table.AddTranslation(6, { u"xy", NormalCase }), 0);
    EXPECT_EQ(table.AddTranslation(5, { u"b", NormalCase }), 1);
    EXPECT_EQ(table.AddTranslation(5, { u"a", NormalCase }), 0);
    EXPECT_EQ(table.AddTranslation(6, { u"z", TextLayerOnly }), 1);
    // Grapheme 6 already holds z with other flags, which counts as a contradiction and not as a
    // repetition.
    EXPECT_THROW(table.AddTranslation(6, { u"z", NormalCase }), Vsk::CInternalError);
    table.RemoveGrapheme(6);
    EXPECT_EQ(table.Graphemes(), CGridSet{ 5 });
    EXPECT_EQ(table.GetTranslations(5)[1].text, u"b");
    EXPECT_EQ(table.GetTextLength(6), 0);
}

TEST(TwinGraphemes, ATwinHasNoReadingOfItsOwn)
{
    CTranslationTable table;
    table.AddTranslation("l"_grid, { u"l", NormalCase });
    table.AddTranslation("l"_grid, { u"1", { NormalCase, Weak, Likely } });
    table.AddTranslation("1"_grid, { u"1", NormalCase });
    const CTwinGraphemesTable twins(table);
    // The relation runs one way: the only text of 1 is also a text of l, while l has a reading
    // that 1 lacks.
    EXPECT_THAT(twins.GetTwins("l"_grid), testing::ElementsAre(testing::FieldsAre("1"_grid, 1)));
    EXPECT_TRUE(twins.GetTwins("1"_grid).empty());
}

TEST(UserGraphemes, ABatchIsAnnouncedOnceAndUnusedIdsComeBack)
{
    // No call registers the watcher; being alive is enough for it to be told of changes and asked
    // which ids are in use.
    struct Watcher : CUserGraphemesCallback {
        int news = 0;
        CGridSet used;
        void OnUserGraphemesChanged() override { ++news; }
        CGridSet GetUsedUserGraphemes() const override { return used; }
    } watcher;
    {
        // News is held back while this object lives, so two additions give one call. The inner
        // braces end the batch before the count is checked again.
        const CUserGraphemesUpdate batch;
        EXPECT_EQ(AddUserGrapheme(u"ct"), FirstUserGrid);
        watcher.used.Add(AddUserGrapheme(u"st"));
        EXPECT_EQ(watcher.news, 0);
    }
    EXPECT_EQ(watcher.news, 1);
    // Only st is reported as used, so the id of ct is freed and the next addition takes it, while
    // st stays at FirstUserGrid + 1.
    RemoveUnusedUserGraphemes();
    EXPECT_EQ(AddUserGrapheme(u"Qu"), FirstUserGrid);
    EXPECT_TRUE(FindReading(FirstUserGrid + 1, u"st"));
    // Equal texts get an id each, so the loop ends when the ids run out. With nothing reported as
    // used, the removal below then frees them again.
    while (AddUserGrapheme(u"x") != NoGrid) {}
    watcher.used.Clear();
    RemoveUnusedUserGraphemes();
    EXPECT_FALSE(GetGlobalTranslationTable().Graphemes().Has(LastUserGrid));
}

TEST(GridToName, PrefersTheCaseAskedForThenLatinLowercase)
{
    CGridToNameConverter converter;
    EXPECT_EQ(converter.GetName("O"_grid), u"o");
    converter.SetPreferredCase(Unicode::SymbolCase::Upper);
    EXPECT_EQ(converter.GetName("O"_grid), u"O");
    converter.SetCharacters(Vsk::CUnicodeSet(u"xyz"));
    EXPECT_EQ(converter.GetName("O"_grid), u"");
}

TEST(LetterGeometry, ACapitalMustRiseAboveTheSmallLetters)
{
    const CGeometryGroup inSmallHeights{ { {}, { {}, { 100, 100 }, { 130, 500 } }, {} } };
    const CGeometryDescription capital = GetGeometryProduct(Geometry::CapitalTop, inSmallHeights);
    // 28 over a small height of 20 is 140 percent, inside the range of 130 to 500. 20 over 20 is
    // 100, which falls short of 130 and is penalised.
    EXPECT_EQ(GetGeometryPenalty(28, 20, capital, 50), 0);
    EXPECT_EQ(GetGeometryPenalty(20, 20, capital, 50), 200);
    const auto step =
        GetGeometryProduct(GetGeometryDifference(Geometry::CapitalTop, Geometry::SmallTop), inSmallHeights);
    // The range spans the extreme differences between small and capital heights: 100 - 500 = -400
    // and 100 - 130 = -30.
    EXPECT_EQ(step.smallHeight, (CGeometryRange{ -400, -30 }));
}

TEST(Accents, AMarkOverALookAlikeFindsTheLetter)
{
    const CGridAccentTable& table = GetGridAccentTable();
    EXPECT_EQ(table.GetAccentedGrid("l"_grid, AccentKind::Acute), "I/"_grid);
    EXPECT_EQ(table.GetAccentedGrid("i"_grid, AccentKind::Acute, true), NoGrid);
    EXPECT_EQ(table.GetAccentedGrid("u1"_grid, AccentKind::Diaeresis), "u1:"_grid);
    EXPECT_EQ(table.GetAccentedGrid("u1"_grid, AccentKind::Tonos), "U!"_grid);
    EXPECT_EQ(table.FindVariant("T"_grid, AccentKind::Cedilla), "T,"_grid);
    EXPECT_EQ(table.FindVariant("C"_grid, AccentKind::CommaBelow), NoGrid);
    EXPECT_EQ(table.GetRelatives("a"_grid).size(), table.GetRelatives("a^_."_grid).size());
    EXPECT_EQ(GetAccentOfMark(",_dn"_grid), AccentKind::CommaBelow);
    EXPECT_EQ(GetMarkOfAccent(AccentKind::LastThaiAbove), "nikhahitchattawa"_grid);
    EXPECT_EQ(GetLetterAccentTable().Compose(u'a', AccentKind::Acute), u'á');
    // Compose starts from a bare letter; one that already has an accent gives 0 here.
    EXPECT_EQ(GetLetterAccentTable().Compose(u'á', AccentKind::Grave), 0);
}

} // namespace
} // namespace Kestrel
