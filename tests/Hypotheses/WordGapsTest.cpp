// Spaces from the picture of a line to its text, in faces that the patterns were not made from.

#include "Support/Hypotheses/LineReader.h"

#include <Kestrel/Utf8.h>

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

// The sentences hold single spaces and ASCII only. The test relies on both when it widens gaps and
// copies the characters one to one into UTF-16. Together they have 50 spaces.
constexpr std::u32string_view Sentences[] = {
    U"The harbour lay quiet when our boats came round the northern point,",
    U"and Major Wynne, who had kept watch for a day, gave up his glass.",
    U"By seven the market was open: eggs, bacon, honey and a box of pears",
    U"cost 25 pence; Lady Grey bought a dozen of them if she was early.",
};

// Gives each space as the number of other characters before it, so "a bc d" yields 1 and 3. A
// missed or extra space therefore doesn't shift the later ones, and a misread letter does no harm
// while the letter count stays the same.
std::vector<int> FindSpaces(std::u16string_view text)
{
    std::vector<int> lettersBefore;
    for (size_t index = 0; index < text.size(); ++index) {
        if (text[index] == u' ') {
            lettersBefore.push_back(static_cast<int>(index - lettersBefore.size()));
        }
    }
    return lettersBefore;
}

TEST(WordGaps, AreFoundInEverySetting)
{
    const struct {
        const char* name;
        float tracking;
        size_t everyOtherSpace; // widened to so many, as justification does
    } settings[] = { { "tight", -0.05F, 1 }, { "normal", 0, 1 }, { "loose", 0.12F, 1 }, { "justified", 0, 3 } };
    CLineReader reader;
    for (const auto& [name, tracking, everyOtherSpace] : settings) {
        int gaps = 0;
        int mistakes = 0;
        for (const char* face : UnseenFaces) {
            for (const std::u32string_view sentence : Sentences) {
                std::u32string set;
                // Only spaces advance the counter, and every second one is repeated; in the
                // justified setting gaps thus alternate between one and three spaces.
                for (int spaces = 0; const char32_t character : sentence) {
                    set.append(character == U' ' && ++spaces % 2 == 0 ? everyOtherSpace : 1, character);
                }
                const std::string text =
                    reader.Read(CTestLine(set, face, { .pointSize = 11, .tracking = tracking }, TypicalScan(5)));
                // Expectations come from the sentence before widening, so a wide gap must still be
                // read as a single space.
                const std::vector<int> expected = FindSpaces(std::u16string(sentence.begin(), sentence.end()));
                std::vector<int> wrong;
                // Missing and extra spaces both count, so a misplaced space costs two mistakes.
                // Both lists are in ascending order, as the algorithm requires.
                std::ranges::set_symmetric_difference(expected, FindSpaces(Vsk::FromUtf8(text)),
                                                      std::back_inserter(wrong));
                gaps += std::ssize(expected);
                mistakes += std::ssize(wrong);
            }
        }
        RecordProperty(name, std::to_string(mistakes) + " of " + std::to_string(gaps));
        // Allows one mistake in 200 gaps, which is one for every four faces.
        EXPECT_LE(200 * mistakes, gaps) << name;
    }
}

// In a monospaced face the narrow letters and stops stand amid wide white margins that can pass
// for word gaps.
TEST(WordGaps, MonospacedPrintReadAsNormalKeepsNarrowLettersInTheirWords)
{
    CLineReader reader;
    EXPECT_EQ(
        reader.Read(CTestLine(U"Paid (in full): 11.1.1911, list (i), 1/11; see list.", "LiberationMono-Regular.ttf")),
        "Paid (in full): 11.1.1911, list (i), 1/11; see list.");
}

} // namespace
} // namespace Kestrel
