// Pages that come with a text layer.
#include "Support/ScopedSetting.h"
#include "Support/Session/LayeredPage.h"

#include <gmock/gmock.h>

#include <random>

namespace Kestrel {
namespace {

// A macro, because the same words are needed both as wide and as narrow literals, and only
// adjacent literals can be joined at compile time.
#define TEXT                                                                                                           \
    "The quick brown fox jumps over the lazy dog\n"                                                                    \
    "and the young judge will quietly pack five boxes.\n"                                                              \
    "the lazy dog jumps over the quick brown fox"
// The empty U literal in front lends its prefix to the plain ones after it, so the whole text
// becomes char32_t.
constexpr std::u32string_view Text = U"" TEXT;
// What is read ends with a line break after the last line too, which the printed text lacks.
constexpr std::string_view Expected = TEXT "\n";
#undef TEXT

// Every test gets a fixture of its own, hence a new session, so what one test teaches cannot reach
// another.
class TextLayer : public testing::Test {
protected:
    // The body of a destructor runs before the members are destroyed, so the session still exists
    // when the parameters are released.
    ~TextLayer() override { session->ReleaseParams(paramsId); }

    std::string Read(CLayeredPage& page) const { return page.Read(*session, paramsId); }

    // Reads the page four times in the same session, so that the later readings can draw on the
    // earlier ones. Each reading must be right, not just the last.
    void Learn(CLayeredPage& page) const
    {
        for (int count = 0; count < 4; ++count)
            EXPECT_EQ(Read(page), Expected);
    }

    // Must stay above paramsId: members are initialized in the order of their declaration, and the
    // next one calls the session.
    const Vsk::CPtr<IRecognizerSession> session = OpenSession();
    const int paramsId = session->RegisterParams(ParamsFor("English"));
};

TEST_F(TextLayer, LearnedLinesAreTakenWithoutRecognitionWhateverTheirCodes)
{
    // With 13 the codes no longer spell the text. The key differs for each shift, so the second
    // page counts as another document in the same session.
    for (const int shift : { 0, 13 }) {
        CLayeredPage page(Text);
        page.layer.documentKey = std::to_string(shift);
        page.layer.fonts[0].name = "Demo Bold";
        page.ShiftCodes(shift);
        Learn(page);
        // The count is that of the last reading, in which no character had to be recognized from
        // the image.
        EXPECT_EQ(page.CountRecognizedCharacters(), 0) << shift;

        const CTextCharacter h = page.Words().at(0).Best().characters.at(1);
        EXPECT_TRUE(h.flags.Has(CharacterFlag::Bold));
        EXPECT_EQ(h.quality, 55);
        EXPECT_EQ(h.confidence, 100);
        // The h of "The" is the second character of the first run, hence 0 and 1.
        EXPECT_THAT(h.layerPosition, testing::Optional(testing::FieldsAre(0, 1)));
        EXPECT_TRUE(page.truth.lines[0].letters[1].box.Inflated(1, 1).Contains(h.rect));

        // With learned lines switched off the text must stay the same, yet be recognized again. It
        // has 111 characters besides its spaces, so more than 100 means nearly all of them.
        const CScopedSetting noLines("UseXLines", "false");
        EXPECT_EQ(Read(page), Expected);
        EXPECT_GT(page.CountRecognizedCharacters(), 100);
        EXPECT_NE(page.Words().at(0).Best().characters.at(1).userPatternId, 0) << "no pattern has that id";
    }
}

TEST_F(TextLayer, NothingIsLearnedWithoutAKeyOrKeptForLong)
{
    CLayeredPage page(Text);
    Learn(page);
    // Six empty pages pass through the session, after which the page has to be recognized again,
    // at least in large part.
    for (int count = 0; count < 6; ++count)
        session->RecognizePage({});
    Read(page);
    EXPECT_GT(page.CountRecognizedCharacters(), 50);

    page.layer.documentKey = "";
    Learn(page);
    EXPECT_GT(page.CountRecognizedCharacters(), 100);
}

TEST_F(TextLayer, ADocumentIsNotMisledByAnotherWithTheSameFontIds)
{
    CLayeredPage first(Text);
    Learn(first);

    CLayeredPage second(Text);
    // The same fonts and runs under another key. Below, o and a change places in the layer while
    // the image still prints the original text, so anything carried over from the first document
    // would show up as a wrong letter.
    second.layer = { "other", first.layer.fonts, first.layer.runs };
    for (CLayerRun& run : second.layer.runs)
        for (CLayerCharacter& character : run.characters)
            character.glyph = character.code = character.code == u'o'   ? u'a'
                                               : character.code == u'a' ? u'o'
                                                                        : character.code;
    Learn(second);
}

TEST_F(TextLayer, WhatOneLanguageMakesOfAGlyphDoesNotMisleadAnother)
{
    CLayeredPage page(U"le café était fermé cet été\nle café était fermé cet été");
    // English settles on a plain e for the accented glyph. French must then read the accents in
    // the same session, although the glyph has been met three times.
    for (int count = 0; count < 3; ++count)
        EXPECT_THAT(Read(page), testing::StartsWith("le cafe"));
    // The fixture releases only its own parameters, so a test that registers more must release
    // them itself.
    const int french = session->RegisterParams(ParamsFor("French"));
    EXPECT_EQ(page.Read(*session, french), "le café était fermé cet été\nle café était fermé cet été\n");
    session->ReleaseParams(french);
}

TEST_F(TextLayer, WordsFromRightToLeftAreMarkedHoweverWellTheLayerIsKnown)
{
    // Both stand as they are seen, and the mark tells the host to turn the word.
    CLayeredPage page(U"םלוע םולש\nםלוע םולש", "DejaVuSans.ttf");
    const int hebrew = session->RegisterParams(ParamsFor("Hebrew"));
    // The words are given in reading order, while the page prints their letters as seen from left
    // to right, so each printed word is one of these backwards.
    const CUserWord words[] = { { u"שלום" }, { u"עולם" } };
    session->AddUserWords(hebrew, words);
    for (int count = 0; count < 3; ++count) {
        EXPECT_EQ(page.Read(*session, hebrew), "םלוע םולש\nםלוע םולש\n");
        EXPECT_TRUE(page.Words().front().Best().flags.Has(TextWordFlag::RightToLeft));
    }
    session->ReleaseParams(hebrew);
}

TEST_F(TextLayer, ATrustedFontTellsLookAlikesApart)
{
    const char* const face = "LiberationSans-Regular.ttf";
    // The lesson prints an l and an o but no I, 1, O or 0. Those cannot be known by their shapes,
    // so the trust gained by the font's codes has to extend to glyphs not met before.
    CLayeredPage lesson(Text, face);
    Learn(lesson);
    CLayeredPage page(U"the key is Il1O0 or lIl0O", face);
    EXPECT_EQ(Read(page), "the key is Il1O0 or lIl0O\n");
}

TEST_F(TextLayer, TheCodesOfALigatureKeepTheirOrder)
{
    CLayeredPage page(U"the ﬁrst ﬁsh\nthe ﬁrst ﬁsh");
    for (CLayerRun& run : page.layer.runs) {
        // Spaces count too, so the ligatures stand at 4 and 9. The later one goes first, because
        // an insertion at 5 would move it to 10.
        for (const int index : { 9, 4 }) {
            CLayerCharacter& f = run.characters[index];
            f.code = u'f';
            f.isLigaturePart = true;
            // The copy keeps the glyph, place and ligature mark of the f, and only its code
            // changes. The insertion may move the whole vector, so f must not be used after it.
            run.characters.insert(run.characters.begin() + index + 1, CLayerCharacter(f))->code = u'i';
        }
    }
    for (int count = 0; count < 3; ++count)
        EXPECT_EQ(Read(page), "the first fish\nthe first fish\n");
    EXPECT_EQ(page.CountRecognizedCharacters(), 0);
}

TEST_F(TextLayer, GrayTextIsReadAcrossDarkerAndLighterBands)
{
    CLayeredPage page(Text);
    // Bands of 70 pixels alternate between 220 and 30. Text of 128 is darker than one and lighter
    // than the next, so no single threshold parts it from both.
    const auto bands = [](int x) { return x / 70 % 2 == 0 ? 220 : 30; };
    page.Paint(128, bands);
    EXPECT_EQ(Read(page), Expected);

    CLayeredPage withHighMarks(U"He said \"no\" to it.");
    withHighMarks.Paint(128, bands);
    EXPECT_EQ(Read(withHighMarks), "He said \"no\" to it.\n");
}

TEST_F(TextLayer, TheCodesOfAFontThatLiesDoNotDecideBetweenWords)
{
    // Each code moves up by one, but x becomes s, and spaces stay. So "the" is coded as uif and
    // "next" as ofsu, and the right words can only come from the image.
    const auto spoilCodes = [](CLayeredPage& page) {
        for (CLayerRun& run : page.layer.runs)
            for (CLayerCharacter& character : run.characters)
                if (character.code != u' ')
                    character.code = character.code == u'x' ? u's' : static_cast<char16_t>(character.code + 1);
    };
    for (const char32_t* text : { U"the young judge will quickly pack", U"the text is next to the text" }) {
        CLayeredPage page(text);
        spoilCodes(page);
        for (int count = 0; count < 3; ++count)
            EXPECT_EQ(Read(page), std::string(text, text + std::u32string_view(text).size()) + "\n");
    }
}

TEST_F(TextLayer, AColourThatTheLayerDoesNotTellIsMeasured)
{
    CLayeredPage page(Text);
    page.Paint(60, [](int) { return 220; });
    // The run no longer tells its colour, so the 60 expected below has to be found in the image.
    page.layer.runs[0].fillColor = std::nullopt;
    EXPECT_EQ(Read(page), Expected);
    const CTextCharacter letter = page.Words().front().Best().characters.front();
    // An assertion that ends the test, since the lines after it dereference these values.
    ASSERT_TRUE(letter.layerPosition && letter.textColor && letter.backgroundColor);
    EXPECT_NEAR(letter.textColor->color & 0xFF, 60, 20);
    EXPECT_NEAR(letter.backgroundColor->color & 0xFF, 220, 20);
}

TEST_F(TextLayer, ABlockFindsItsGlyphsWhereverItLiesOnThePage)
{
    CLayeredPage page(Text);
    const int height = page.image.GetHeight();
    // Turns a point of the upright block onto the page: x runs down from 300, and y runs leftward
    // from 500 plus the height. The bottom left corner thus lands on 500, 300, the placement given
    // to the block.
    const auto toPage = [&](int x, int y) { return CPoint{ 500 + height - y, 300 + x }; };
    page.block.placement = { { 500, 300 }, TextDirection::Down };
    for (CLayerRun& run : page.layer.runs) {
        run.direction = TextDirection::Down;
        // The binding names every member of the character in order, so a member added to the type
        // must be added here as well.
        for (auto& [glyph, code, origin, box, isPart, isUnmapped] : run.characters) {
            origin = toPage(origin.x, origin.y);
            box = { toPage(box.left, box.top).x, toPage(box.left, box.top).y, toPage(box.right, box.bottom).x,
                    toPage(box.right, box.bottom).y };
        }
    }
    Learn(page);
    EXPECT_EQ(page.CountRecognizedCharacters(), 0);
}

TEST_F(TextLayer, TextThatCannotBeSeenIsNotTaken)
{
    CLayeredPage lesson(Text);
    Learn(lesson);

    // Each way hides the known run by other means: its render mode, a picture laid over it, or a
    // font marked as image only.
    const std::function<void(CTextLayer&)> ways[] = {
        [](CTextLayer& layer) { layer.runs[0].renderMode = TextRenderMode::Invisible; },
        [](CTextLayer& layer) {
            layer.pictures.push_back({ { 0, 0, 2000, 200 }, 1 });
        },
        [](CTextLayer& layer) { layer.fonts[0].isImageOnly = true; },
    };
    for (const auto& hide : ways) {
        CLayeredPage page(U"Something else is seen here");
        // The run is one the session has already learned, but the image shows other words. Were it
        // taken, the first line of the lesson would be read instead.
        page.layer.runs = { lesson.layer.runs[0] };
        hide(page.layer);
        EXPECT_EQ(Read(page), "Something else is seen here\n");
    }
}

TEST_F(TextLayer, APageIsReadWithoutALayerThatMakesNoSense)
{
    struct CTips : IRecognizerCallback {
        bool OnProgress(RecognitionStage, int, int, const CRect&) override { return true; }
        void OnTip(Tip tip, const std::string&, int) override { given.push_back(tip); }
        std::vector<Tip> given;
    } tips;
    CLayeredPage page(Text);
    // The runs now refer to fonts that are gone. The page must still be read from its image, and
    // the host must be told by a tip.
    page.layer.fonts.clear();
    EXPECT_EQ(page.Read(*session, paramsId, &tips), Expected);
    EXPECT_THAT(tips.given, testing::Contains(Tip::TextLayerUnusable));
}

TEST_F(TextLayer, NoLayerRaisesAnError)
{
    // The default seed gives the same sequence on every run, so a failing round can be repeated.
    std::mt19937 random;
    const auto choose = [&](int least, int most) { return least + static_cast<int>(random() % (most - least + 1)); };
    for (const char* face : { "PTF55F.ttf", "PTF56F.ttf" }) {
        CLayeredPage page(U"the fifth hill, 10 . . . . . 7\nfill the mill", face);
        // Each round starts again from this copy, otherwise the damage would pile up.
        const CTextLayer sound = page.layer;
        for (int round = 0; round < 40; ++round) {
            const CScopedSetting relay("RelayOnXText", round % 2 == 0 ? "true" : "false");
            page.layer = sound;
            // Five rounds in a row share a key, so a spoiled layer also meets what the session
            // kept from the rounds before it.
            page.layer.documentKey = std::to_string(round / 5);
            page.Paint(round % 3 * 90, [&](int x) { return x < round * 10 % 600 ? 255 : 230; });
            // The integer division gives 1 only when the round leaves 3 on division by 4, as 3, 7
            // and 11 do. In the other rounds the codes are not shifted.
            page.ShiftCodes(round % 4 / 3 * choose(1, 94));
            SpoilLayer(page.layer, choose);
            EXPECT_NO_THROW(Read(page)) << face << round;
        }
    }
}

} // namespace
} // namespace Kestrel
