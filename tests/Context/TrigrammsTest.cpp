/*
 * Compiles tiny word lists into trigram files in memory and asks the checker which letter
 * sequences it accepts, first by character and then by grapheme. Further tests damage single bytes
 * of such a file, follow the layout of the storage around it, and let the manager prepare the
 * files of a data folder. A checker gets the same language its words were compiled for, except
 * where a refusal is wanted.
 */
#include "Context/Analyzer/BaseLanguage.h"
#include "Context/Trigramms/MappedBase32.h"
#include "Context/Trigramms/TrigrammCompiler.h"
#include "Context/Trigramms/TrigrammManager.h"
#include "Support/Failures.h"
#include "Support/ScopedSetting.h"
#include "Support/TemporaryFolder.h"

#include <algorithm>
#include <filesystem>

namespace Kestrel {
namespace {

using enum TrigrammPlace;

std::vector<uint8_t> CompileWords(std::string_view words, LanguageId language)
{
    return CompileTrigramms(Morphology::CDictionary(Morphology::CompileDictionary(words, language, "list"), "list"));
}

bool Has(const CTrigrammChecker& checker, TrigrammPlace place, std::u16string_view text)
{
    // Reads exactly three characters, so the text must have at least that many.
    return checker.HasTrigram(place, checker.GetClass(text[0]), checker.GetClass(text[1]), checker.GetClass(text[2]));
}

bool Passes(const CTrigrammChecker& checker, std::string_view names)
{
    CGridArray graphemes = MakeGridArray(names);
    // The checker takes the last grapheme first, while the names are written in reading order.
    std::ranges::reverse(graphemes);
    return checker.CheckGraphemes(graphemes);
}

TEST(Trigramms, KnowTheirPlaceAndEveryWrittenForm)
{
    const CTrigrammChecker checker(CompileWords("maße\nfinden", "German"_language), "file", "German"_language);
    EXPECT_TRUE(Has(checker, First, u"FIN"));
    EXPECT_TRUE(Has(checker, Inner, u"fin"));
    EXPECT_FALSE(Has(checker, Last, u"fin"));
    EXPECT_FALSE(Has(checker, Inner, u"nif"));
    // The ß of "maße" is also known in its capital form SS, as in MASSE.
    EXPECT_TRUE(Has(checker, Inner, u"ASS"));
    // Neither this nor the next sequence is in the list: an unread character and a hyphen are let
    // through.
    EXPECT_TRUE(Has(checker, Inner, u"i\uFFFDd"));
    EXPECT_TRUE(Has(checker, Inner, u"n-m"));
    // Class 0 is for characters that the file does not know.
    EXPECT_EQ(checker.GetClass(u'я'), 0);
}

TEST(Trigramms, HebrewWordsStandInTheOrderOfPrint)
{
    // No word of the list is fully trusted.
    const CTrigrammChecker checker(CompileWords("שלום\t60\nילד\t20", "Hebrew"_language), "file", "Hebrew"_language);
    EXPECT_TRUE(Has(checker, First, u"םול"));
    EXPECT_TRUE(Has(checker, Last, u"ולש"));
    EXPECT_FALSE(Has(checker, Inner, u"שלו"));
    // This is the printed beginning of the second word, so it is missing because of the low weight
    // 20 and not because of its order.
    EXPECT_FALSE(Has(checker, First, u"דלי"));
}

TEST(Trigramms, AGraphemePassesWhenAnyOfItsReadingsDoes)
{
    const CTrigrammChecker checker(CompileWords("find\nfly", "English"_language), "file", "English"_language);
    // The stick passes as i in "find" and as l in "Fly", a hyphen with a line break is passed
    // over, and two letters are too few for a trigram.
    for (const char* graphemes : { "fi n d", "f | n d", "F | y", "f i - NewLine n d", "y y" })
        EXPECT_TRUE(Passes(checker, graphemes)) << graphemes;
    for (const char* graphemes : { "fl y d", "f a n d", "Ж" })
        EXPECT_FALSE(Passes(checker, graphemes)) << graphemes;

    const GridId ligature = AddUserGrapheme(u"nd");
    EXPECT_TRUE(checker.CheckGraphemes(CGridArray{ ligature, "i"_grid }));
    EXPECT_FALSE(checker.CheckGraphemes(CGridArray{ ligature, "l"_grid, "y"_grid }));
    // User graphemes are shared by the whole process, so the ligature must not stay for other
    // tests.
    RemoveUnusedUserGraphemes();
}

TEST(Trigramms, AThaiConsonantWithMarksReadsAsItsCharacters)
{
    const CTrigrammChecker checker(CompileWords("ที่นี่", "Thai"_language), "file", "Thai"_language);
    EXPECT_TRUE(Passes(checker, "ที่ นี่"));
    EXPECT_FALSE(Passes(checker, "นี่ ที่"));
}

TEST(Trigramms, AForeignOrDamagedFileIsRefused)
{
    const std::vector<uint8_t> bytes = CompileWords("find", "English"_language);
    const auto openWith = [&](size_t offset, uint8_t value) {
        // Each closure changes its own copy, so one damaged byte does not carry over into the next
        // check.
        return [changed = bytes, offset, value]() mutable {
            changed[offset] = value;
            CTrigrammChecker(changed, "file", "English"_language);
        };
    };
    const uint32_t root = CMappedBase32(bytes, "file").GetRootOffset();
    const auto check = [](auto open, const Vsk::CError& error) {
        EXPECT_THAT(std::function<void()>(open), FailsWith(error));
    };
    check(openWith(0, 0), ERR_KS_MB_INVALID_FILE);
    check(openWith(0x17, 1), ERR_KS_MB_INVALID_VERSION);
    check(openWith(root, 0), ERR_KS_TRIGRAMMS_INVALID_FILE);
    check(openWith(root + 0x1C, 7), ERR_KS_TRIGRAMMS_INVALID_VERSION);
    check(openWith(root + 0x28, 2), ERR_KS_TRIGRAMMS_INVALID_FILE);
    // This is the last of the four bytes at 0x54 that are cleared further down. A wrong place and
    // an absent table give different errors.
    check(openWith(root + 0x57, 1), ERR_KS_MB_INVALID_FILE);

    // The class of a character, the first classes of a grapheme, and the place of those of a grapheme without any.
    const auto recordAt = [&](size_t offset) {
        // The header fields hold places within the file, so the value read here is itself an
        // offset to damage.
        return Vsk::CArchive(std::span(bytes).subspan(offset, 4), "file").Read<uint32_t>();
    };
    check(openWith(recordAt(root + 0x2C) + u'f', 79), ERR_KS_TRIGRAMMS_INVALID_FILE);
    check(openWith(recordAt(root + 0x30), 79), ERR_KS_TRIGRAMMS_INVALID_FILE);
    check(openWith(recordAt(root + 0x44), 0), ERR_KS_TRIGRAMMS_INVALID_VERSION);

    std::vector<uint8_t> withoutTable = bytes;
    std::fill_n(&withoutTable[root + 0x54], 4, 0);
    check([&] { CTrigrammChecker(withoutTable, "file", "English"_language); }, ERR_KS_TRIGRAMMS_INVALID_FILE);
}

TEST(MappedStorage, AnOpenedFileKeepsItsRecordsAndTakesMore)
{
    using enum CMappedBase32Builder::Mode;
    const CTemporaryFolder folder;
    const std::string path = folder / "storage";
    EXPECT_THAT([&] { CMappedBase32Builder(path, OpenExisting); }, FailsWith(Vsk::ERR_FILE));
    CMappedBase32Builder first(path, OpenOrCreate);
    first.rootOffset = first.Append(std::vector<uint8_t>(100, 7));
    first.userWords.back() = 5;
    Vsk::SaveFile(path, std::move(first).Finish());
    // The header takes 92 bytes, the record its 100 and 2 more in front, and the user words 65536.
    EXPECT_EQ(std::filesystem::file_size(path), 92u + 102 + 65536);

    EXPECT_THAT([&] { CMappedBase32Builder(path, CreateNew); }, FailsWith(ERR_KS_MB_FILE_ALREADY_EXISTS));
    // A new storage starts behind the header, 92 + 2 = 94. Nothing is saved here, so the file of
    // the first builder is still there for the next one.
    EXPECT_EQ(CMappedBase32Builder(path, CreateAlways).Allocate(1), 94u);
    CMappedBase32Builder second(path, OpenOrCreate);
    // New records go behind the old one, where the user words stood: 92 + 102 + 2 = 196.
    EXPECT_EQ(second.Allocate(1), 196u);
    const std::vector<uint8_t> bytes = std::move(second).Finish();
    const CMappedBase32 storage(bytes, path);
    EXPECT_EQ(storage.GetRecord(storage.GetRootOffset(), 100).back(), 7);
    EXPECT_EQ(storage.UserWords().back(), 5u);
}

TEST(Trigramms, ThereAreOnlySoManyCodes)
{
    CRepresentativeCounter counter;
    while (counter.Allocate() < 79) {}
    EXPECT_THAT([&] { counter.Allocate(); }, FailsWith(ERR_KS_TRIGRAMMS_TOO_MANY_REPRESENTATIVES));
}

TEST(TrigrammManager, CompilesAgainWhatItCannotUse)
{
    const CTemporaryFolder folder;
    const CScopedSetting setting("DataFolder", folder.Path());
    std::filesystem::create_directory(folder / "dictionaries");
    for (const std::string language : { "English", "German", "Vietnamese" })
        Vsk::SaveFile(folder / ("dictionaries/" + language + ".dic"),
                      Morphology::CompileDictionary("find", GetLanguageByName(language), "list"));
    const std::string stale = folder / "dictionaries/English.amt";
    // The file has the right name but was compiled for French, so it has to be replaced.
    Vsk::SaveFile(stale, CompileWords("other", "French"_language));
    // A folder in the file's place stands for a disk that cannot be written, even by root.
    std::filesystem::create_directories(folder / "dictionaries/German.amt/inside");

    TrigrammManager::PrepareAllLanguages();
    // Opens the file itself, which shows that the new one was saved; the German one can come from
    // memory alone.
    EXPECT_TRUE(Has(CTrigrammChecker(stale, "English"_language), First, u"fin"));
    EXPECT_TRUE(Has(TrigrammManager::GetChecker("German"_language), First, u"fin"));
    EXPECT_EQ(&TrigrammManager::GetChecker("EnglishCanadian"_language),
              &TrigrammManager::GetChecker("English"_language));

    // It has more letters than a file has codes for.
    const CBaseLanguage vietnamese(CRecognitionLanguage::FromName("Vietnamese"));
    // The dictionary is there, so the missing checker below is not for want of words.
    EXPECT_EQ(vietnamese.dictionaries.size(), 1u);
    EXPECT_EQ(TrigrammManager::GetCheckerForLanguage(vietnamese), nullptr);
    EXPECT_FALSE(std::filesystem::exists(folder / "dictionaries/Vietnamese.amt"));
}

} // namespace
} // namespace Kestrel
