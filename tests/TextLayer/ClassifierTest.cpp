// What is learned of glyphs, and the words that are made of them.
#include "TextLayer/Classifier.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "TextLayer/XLine.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

// Teaches a classifier through See and looks at what it has learned through ReadingsOf and
// WordsOf. The glyphs of LineOf point to the fixture's runs, and these to its font, so they must
// not outlive the fixture.
class Classifier : public testing::Test {
protected:
    // Boxes 20 wide with 16 of ink. A "|" starts another run 14 further on.
    CXLineGlyphs LineOf(std::u16string_view text)
    {
        CXLineGlyphs line;
        int x = 0;
        int run = 0;
        // In "a|b" the first box is 0 to 20 and the second 34 to 54, in the other run. A second
        // "|" leads back to the first run.
        for (const char16_t code : text) {
            const CRect box(x, 30, x + 20, 70);
            run ^= code == u'|';
            x += code == u'|' ? 14 : 20;
            if (code != u'|')
                line.glyphs.push_back({ { &runs[run], 0, code, code, box, box, { box.left, 60 }, 0 }, { code } });
        }
        return line;
    }

    // Learns the same reading `times` times over. The grapheme is the first character of the text,
    // so "fi" goes in with the grapheme "f".
    void See(char16_t code, std::u16string text, int confidence, int times = 1, int size = 40)
    {
        const CXGlyph glyph = LineOf({ &code, 1 }).glyphs[0];
        for (; times > 0; --times)
            classifier.Learn(glyph, { { confidence, text[0], text }, size, { CTextState(glyph), { 2, -20, 18, 0 } } });
    }

    // Each as its text and its confidence.
    std::vector<std::pair<std::u16string, int>> ReadingsOf(char16_t code) const
    {
        std::vector<std::pair<std::u16string, int>> readings;
        for (const CXPatternVariant& variant : classifier.FindPattern(code)->Variants())
            readings.emplace_back(variant.text, variant.confidence);
        return readings;
    }

    // Words that run on end in "+".
    std::u16string WordsOf(std::u16string_view text)
    {
        // Teaches each letter as itself, so that ApplyToGlyphs has a reading for every glyph that
        // is drawn.
        for (const char16_t code : text)
            if (code != u' ' && code != u'|')
                See(code, { code }, 55);
        CXLineGlyphs line = LineOf(text);
        classifier.ApplyToGlyphs(line.glyphs);
        const CContextAnalyzer analyzer(CTextLanguage::FromNames("English"));
        const std::optional<CXLine> built =
            CXLine::Build(line.glyphs, { { .baseLine = 60, .meanLine = 40 } }, 20, analyzer);
        std::u16string words;
        // If no line can be built there are no words, and the answer is an empty text.
        for (const CXWord& word : built ? built->Words() : std::vector<CXWord>()) {
            for (const CXGlyph& glyph : word.glyphs)
                words += glyph.text;
            words += word.endsAtBreak ? u' ' : u'+';
        }
        return words;
    }

    CXClassifier classifier;
    // Refers to an entry inside the classifier, so it must be declared after the classifier and
    // before the runs that point to it.
    PDFFontExtendedData& font = classifier.SelectDocument("key").try_emplace(0, CLayerFont()).first->second;
    const CXCharRun runs[2] = { { .font = &font }, { .font = &font } };
};

TEST_F(Classifier, AReadingIsEstablishedByComingBack)
{
    using testing::ElementsAre;
    using testing::Pair;
    See(u'a', u"x", 43);
    See(u'a', u"y", 52);
    See(u'a', u"fi", 55);
    // "fi", seen once, is not listed in spite of its 55.
    EXPECT_THAT(ReadingsOf(u'a'), ElementsAre(Pair(u"y", 52), Pair(u"x", 43)));
    See(u'a', u"y", 40, 8);
    See(u'a', u"z", 55);
    See(u'a', u"y", 45, 1, 50);
    // Eight more sightings lift "y" from 52 to 53, though each came with 40. The newcomer "z" was
    // given 55 but stands at 52, below it. The "y" of size 50 is a variant of its own.
    EXPECT_THAT(ReadingsOf(u'a'), ElementsAre(Pair(u"y", 53), Pair(u"z", 52), Pair(u"y", 45), Pair(u"x", 43)));
}

TEST_F(Classifier, AGuessThatAReadingConfirmsIsNoGuessAnyLonger)
{
    const CXGlyph glyph = LineOf(u"a").glyphs[0];
    // Each call learns on top of the one before, so the order of the three expectations matters:
    // the last shows that a later guess does not undo the confirmation.
    const auto isGuess = [&](bool learnsGuess) {
        const CLayerReading reading{ .confidence = 43, .grapheme = u'x', .text = u"x", .isGuess = learnsGuess };
        return classifier.Learn(glyph, { reading, 40, { CTextState(glyph), {} } }).Variants()[0].isGuess;
    };
    EXPECT_TRUE(isGuess(true));
    EXPECT_FALSE(isGuess(false));
    EXPECT_FALSE(isGuess(true));
}

TEST_F(Classifier, ARivalThatIsSeenMoreOftenFirstDisputesAndThenWins)
{
    CXLineGlyphs line = LineOf(u"a");
    See(u'a', u"x", 55, 3);
    See(u'a', u"y", 45, 5);
    // Five sightings against three leave the matter open, even though "x" had the higher
    // confidence; seven against three settle it for "y".
    EXPECT_FALSE(classifier.ApplyToGlyphs(line.glyphs));
    See(u'a', u"y", 45, 2);
    EXPECT_TRUE(classifier.ApplyToGlyphs(line.glyphs));
    EXPECT_EQ(line.glyphs[0].text, u"y");
}

TEST_F(Classifier, ALineIsReliableWhenNearlyAllItsGlyphsAreKnown)
{
    // The two confidences lie on either side of the limit: "a" with 50 counts as known, "b" with
    // 49 does not.
    See(u'a', u"a", 50);
    See(u'b', u"b", 49);
    EXPECT_TRUE(classifier.IsLayerReliable(LineOf(u"aa aa")));
    EXPECT_FALSE(classifier.IsLayerReliable(LineOf(u"aa ab")));
    EXPECT_FALSE(classifier.IsLayerReliable(LineOf(u"aa ax")));

    // Once these codes count as seen, a single "x" outside them is tolerated, but two are not, nor
    // is a digit.
    font.seenCodes.AddRange(u'a', u'u');
    EXPECT_TRUE(classifier.IsLayerReliable(LineOf(u"aa ax")));
    EXPECT_FALSE(classifier.IsLayerReliable(LineOf(u"aa xx")));
    EXPECT_FALSE(classifier.IsLayerReliable(LineOf(u"aa a7")));

    See(u' ', u"e", 55);
    EXPECT_FALSE(classifier.IsLayerReliable(LineOf(u"aa aa"))) << "a letter with the code of a space";
}

TEST_F(Classifier, WordsEndAtSpacesAndAtJumps)
{
    EXPECT_EQ(WordsOf(u"one two|three"), u"one two three ");
    // Five spaced dots are joined into one word, while the four in the next case stay apart.
    EXPECT_EQ(WordsOf(u"page . . . . . end"), u"page ..... end ");
    EXPECT_EQ(WordsOf(u"so . . . . on"), u"so . . . . on ");
    // The dashes form a word of their own, and "+" shows that no break lies around them.
    EXPECT_EQ(WordsOf(u"yes--no"), u"yes+--+no ");
    // The letters of the second word are not English, and no line is built at all.
    EXPECT_EQ(WordsOf(u"one два"), u"");
}

} // namespace
} // namespace Kestrel
