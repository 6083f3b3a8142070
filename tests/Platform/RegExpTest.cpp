/*
 * Checks compiled patterns against std::regex and then tests superscripts, backward reading, given
 * letter sets and error messages separately. Compile turns a pattern into a machine, Read feeds it
 * a word letter by letter, and IsFinal on the resulting state set tells whether the whole word
 * matches.
 */
#include "Platform/Languages/Unicode.h"
#include "Platform/RegExp/RegExpCompiler.h"

#include <Kestrel/Utf8.h>

#include <gmock/gmock.h>
#include <random>
#include <regex>

namespace RegExp {
namespace {

using namespace Machines;

// Replaces the state set after each letter, so an empty word yields the initial states. The
// continuation is what must still be read after the machine's own pattern.
CStateSet Read(const MachinePtr& machine, std::u16string_view word, StatePtr continuation = {})
{
    CStateSet states(machine->CreateInitialState(continuation));
    for (const char16_t letter : word)
        states = states.Advance({ &letter, 1 }, Position::Normal);
    return states;
}

// Joins one to three atoms, each followed by a repeat that is empty in three of nine draws. Groups
// use up depth, which ends the recursion through them; an alternative is added in one of four
// cases with depth 0 and so holds no groups.
std::string RandomPattern(std::mt19937& random, int depth)
{
    static const char* const atoms[] = { "a", "b", "c", "1", ".", "\\.", "\\d", "[ab]", "[^a]", "[a-c1]" };
    static const char* const repeats[] = { "", "", "", "*", "+", "?", "{2}", "{0,2}", "{2,}" };
    std::string pattern;
    for (int count = random() % 3 + 1; count > 0; --count) {
        if (depth > 0 && random() % 3 == 0)
            pattern += '(' + RandomPattern(random, depth - 1) + ')';
        else
            pattern += atoms[random() % std::size(atoms)];
        pattern += repeats[random() % std::size(repeats)];
    }
    return random() % 4 == 0 ? pattern + '|' + RandomPattern(random, 0) : pattern;
}

TEST(RegExp, AgreesWithTheStandardLibrary)
{
    // A fixed seed and the generator's plain output give the same patterns on each run.
    std::mt19937 random(7);
    int matches = 0;
    for (int round = 0; round < 400; ++round) {
        const std::string pattern = RandomPattern(random, 1);
        const MachinePtr machine = Compile(Vsk::FromUtf8(pattern));
        const std::regex reference(pattern);
        for (int trial = 0; trial < 50; ++trial) {
            // Lengths run from 0 to 5, so the empty word is tried too.
            std::string word(random() % 6, ' ');
            std::ranges::generate(word, [&] { return "abc1."[random() % 5]; });
            const bool isMatch = std::regex_match(word, reference);
            ASSERT_EQ(Read(machine, Vsk::FromUtf8(word)).IsFinal(), isMatch) << pattern << " on " << word;
            matches += isMatch;
        }
    }
    // More than 1000 of the 20000 words must match, or the agreement could rest on refusals alone.
    EXPECT_GT(matches, 1000);
}

TEST(RegExp, ReadsAlternativesAndGoesOnInTheContinuation)
{
    const MachinePtr machine = Compile(u"\\d(?^[23])?");
    const MachinePtr stop = Compile(u"\\.");
    // The three letters are alternatives for one character, and only the 1 is a digit. The
    // superscript may be skipped, but the full stop of the continuation is still due, so the set
    // is not final.
    const CStateSet digit = Read(machine, u"", stop->CreateInitialState({})).Advance(u"Il1", Position::Normal);
    EXPECT_FALSE(digit.IsFinal());
    EXPECT_TRUE(digit.Advance(u"2", Position::Normal).IsEmpty());
    EXPECT_TRUE(digit.Advance(u"2", Position::Superscript).Advance(u".", Position::Normal).IsFinal());
    EXPECT_EQ(Read(machine, u"1"), Read(machine, u"7"));
}

TEST(RegExp, ABackwardMachineReadsTheLastCharacterFirst)
{
    const MachinePtr machine = Compile(u"a(bc|d)+e{2}f?", nullptr, false, true);
    // Printed forward the word is a, bc, d, ee, f; here it arrives as f, ee, d, cb, a.
    EXPECT_TRUE(Read(machine, u"feedcba").IsFinal());
    EXPECT_FALSE(Read(machine, u"abcdeef").IsFinal());
}

TEST(RegExp, ABackwardMachineReadsNumbersForward)
{
    // Digits keep their order while the text around them is reversed. Reversing the first pattern
    // as a whole would ask for four digits before the slash and refuse 12/2026.
    const std::pair<std::u16string_view, std::u16string_view> cases[] = {
        { u"\\d{2}/\\d{4}", u"12/2026" },
        { u"סעיף (\\d+\\.)?\\d+", u"3.14 ףיעס" },
        { u"ב-\\d+(,\\d+)?%", u"12,5%-ב" },
        { u"[א-ת]+-\\d\\d:\\d\\d-[א-ת]+", u"דע-09:30-מ" },
    };
    for (const auto& [pattern, printed] : cases)
        EXPECT_TRUE(Read(Compile(pattern, nullptr, false, true), printed).IsFinal()) << Vsk::ToUtf8(pattern);
}

TEST(Machines, StatesDescribeThemselves)
{
    const MachinePtr signs = CreateCharacterSetMachine({ Vsk::CUnicodeSet(u".,"), {}, Vsk::CUnicodeSet(u"*") });
    const MachinePtr either = CreateAlternationMachine({ signs, Compile(u"a") });
    EXPECT_EQ(either->CreateInitialState({})->Dump(), "\tCAlternationMachine\r\n\t{\r\n\tCCharacterSetMachine\r\n"
                                                      "\t\tNormal: , .\r\n\t\tSuperscript: *\r\n\t}\r\n");
}

TEST(RegExp, KeepsToTheGivenLetters)
{
    const CPositionSets letters{ Vsk::CUnicodeSet(u"ab1") };
    const MachinePtr machine = Compile(u"\\l+", &letters, true);
    // The 1 drops out because it is not a letter, while U+FFFD is let in. The plain pattern at the
    // end shows that a dot alone does not accept U+FFFD.
    EXPECT_EQ(machine->GetAllowedCharacters()[0].ToString(), u"ab\uFFFD");
    EXPECT_TRUE(Read(machine, u"a\uFFFD").IsFinal());
    EXPECT_FALSE(Read(machine, u"ac").IsFinal());
    EXPECT_FALSE(Read(Compile(u"a."), u"a\uFFFD").IsFinal());
}

TEST(RegExp, SaysWhatIsWrongAndWhere)
{
    // Positions count from 1, and an unclosed bracket is reported one past the end: ab(c has four
    // characters, so position 5. Nested repeats multiply, so (a{100}){100} stands for 10000
    // letters.
    const std::pair<std::u16string, const char*> cases[] = {
        { u"ab(c", "missing ) at position 5" },
        { u"a)b", "unmatched ) at position 2" },
        { u"a**", "nothing to repeat at position 3" },
        { u"[a-", "missing ] at position 4" },
        { u"[z-a]", "wrong range" },
        { u"a{3,2}", "out of order" },
        { u"a\\", "unknown escape" },
        { u"[ab]*a[ab]{20}", "too complex" },
        { u"((){999}){999}", "too complex" },
        { u"(a{100}){100}", "too complex" },
        { std::u16string(100000, u'('), "too complex" },
    };
    for (const auto& [pattern, problem] : cases) {
        const std::u16string_view text = pattern;
        EXPECT_THAT([text] { Compile(text); },
                    testing::ThrowsMessage<Vsk::CCheckException>(testing::HasSubstr(problem)));
    }
}

} // namespace
} // namespace RegExp
