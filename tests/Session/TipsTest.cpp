/*
 * Checks which tips a host is given when a page or its settings do not suit recognition. The
 * fixture is its own callback: TipsFor opens a new session, recognizes the page with the fixture
 * as host and hands back what OnTip gathered meanwhile. Pages are printed from text with a chosen
 * size, resolution or damage. A set drops repeats and sorts by the enum's value, so ElementsAre
 * lists tips in that order and not in the order of arrival.
 */
#include "Platform/Vsk/Files.h"
#include "Support/ScopedSetting.h"
#include "Support/Session/RenderedPage.h"
#include "Support/TemporaryFolder.h"

#include <gmock/gmock.h>

#include <set>

namespace Kestrel {
namespace {

using namespace testing;

constexpr std::u32string_view German = U"Als Gregor Samsa eines Morgens aus unruhigen Traeumen\n"
                                       U"erwachte, fand er sich in seinem Bett zu einem ungeheueren\n"
                                       U"Ungeziefer verwandelt. Er lag auf seinem panzerartig harten\n"
                                       U"Ruecken und sah, wenn er den Kopf ein wenig hob, seinen\n"
                                       U"gewoelbten, braunen, von bogenfoermigen Versteifungen\n"
                                       U"geteilten Bauch, auf dessen Hoehe sich die Bettdecke kaum\n"
                                       U"noch erhalten konnte.";

// A page that was white on black before the host turned it round.
class CInvertedImage : public IPageImageSource {
public:
    explicit CInvertedImage(const CPageImage& image) : image_(image) {}

    CImageCapabilities GetCapabilities() const override { return ImageCapability::Inverted; }
    int GetWidth() const override { return image_.GetWidth(); }
    int GetHeight() const override { return image_.GetHeight(); }
    int GetResolution() const override { return image_.GetResolution(); }
    // The pixels pass through unchanged; the Inverted flag alone tells the recognizer that black
    // and white have changed places.
    void ReadImage(const CRegion& region, ImageMode mode, IRecognizerImageCallback& callback) const override
    {
        image_.ReadImage(region, mode, callback);
    }

private:
    // Held by reference, so the wrapped image has to outlive this one.
    const CPageImage& image_;
};

class Tips : public Test, public IRecognizerCallback {
protected:
    std::set<Tip> TipsFor(CRenderedPage& page, const CRecognizerParams& params = ParamsFor("English"))
    {
        const auto session = OpenSession();
        page.Recognize(*session, session->RegisterParams(params), this);
        // The exchange empties the set, so a second call in the same test does not see the tips of
        // the first.
        return std::exchange(tips_, {});
    }

    const CTypeface face{ "PTF55F.ttf" };

private:
    std::set<Tip> tips_;

    bool OnProgress(RecognitionStage, int, int, const CRect&) override { return true; }
    void OnTip(Tip tip, const std::string&, int) override { tips_.insert(tip); }
};

TEST_F(Tips, PointAtTheResolutionAndAtTheWrongLanguage)
{
    CRenderedPage page(RenderText(face, German, { .pointSize = 10, .resolution = 200 }), 200);
    EXPECT_THAT(TipsFor(page), IsSupersetOf({ Tip::ResolutionTooLow, Tip::TextTooSmall, Tip::WrongLanguage }));

    CRenderedPage fax(U"word");
    // One direction is given 700 and the other 200, so a single page draws both tips, the low and
    // the high.
    fax.image.SetScanResolution({ 700, 200 });
    EXPECT_THAT(TipsFor(fax), ElementsAre(Tip::ResolutionTooLow, Tip::ResolutionTooHigh));

    // The same page gave two tips just above, so the empty set comes from the setting, which lasts
    // to the end of the test.
    const CScopedSetting setting("DisableRecognizerTips", "true");
    EXPECT_THAT(TipsFor(fax), IsEmpty());
}

TEST_F(Tips, PointAtUnfitParameters)
{
    CRenderedPage page(RenderText(face, U"one\ntwo\nthree\nfour\nfive", { .pointSize = 30 }));
    EXPECT_THAT(TipsFor(page), IsEmpty());
    // Same page, six languages in place of one: the single tip is owed to the list.
    EXPECT_THAT(TipsFor(page, ParamsFor("English,Finnish,Estonian,Latvian,Catalan,Romanian")),
                ElementsAre(Tip::TooManyLanguages));

    const CTemporaryFolder folder;
    CRecognizerParams params = ParamsFor("English");
    params.textStyle = TextStyle::Typewriter;
    params.userPatternsFile = folder / "empty.ptn";
    // The file has to exist but holds no patterns, which is what counts as untrained.
    Vsk::SaveFile(params.userPatternsFile, {});
    EXPECT_THAT(TipsFor(page, params), IsSupersetOf({ Tip::UserPatternsUntrained, Tip::WrongTextStyle }));
}

TEST_F(Tips, TellThatNoLanguageWasFoundAmongTooMany)
{
    CRecognizerParams params = ParamsFor("English,Finnish,Estonian,Latvian,Catalan,Romanian,Czech,Polish,Turkish");
    params.flags = ParamsFlag::DetectLanguages;
    CRenderedPage page(U"xqzt vbnk wrrp");
    EXPECT_THAT(TipsFor(page, params), ElementsAre(Tip::TooManyLanguagesToDetect, Tip::LanguageNotDetected));
}

TEST_F(Tips, TellDarkFromLightAndTheOtherWayRoundOnAnInvertedPage)
{
    std::u32string text = U"seven green trees";
    for (int line = 0; line < 11; ++line)
        text += U"\nwere seen\nnear home";
    CRenderedText barred = RenderText(face, U"Hidden");
    const CRLEImage bar = CRLEImage::Blank(400, barred.image.Height()).Invert();
    // Each image is padded by the width of the other, so both are equally wide and the union sets
    // the black bar to the right of the word.
    barred.image = UniteRLEImages(barred.image.Pad(0, 0, bar.Width(), 0), bar.Pad(barred.image.Width(), 0, 0, 0));

    const std::tuple<CRenderedText, Tip, Tip> cases[] = {
        { RenderText(face, text, { .tracking = -0.3F, .inkSpread = 2 }, TypicalScan(1)), Tip::TooDark, Tip::TooLight },
        { RenderText(face, text, {}, { .blur = 0.8F, .threshold = 0.75F, .grain = 0.3F, .blotches = 0.3F }),
          Tip::TooLight, Tip::TooDark },
        { barred, Tip::DarkBackground, Tip::LightBackground },
    };
    for (const auto& [print, tip, opposite] : cases) {
        CRenderedPage page(print);
        EXPECT_THAT(TipsFor(page), AllOf(Contains(tip), Not(Contains(opposite))));
        const CInvertedImage inverted(page.image);
        // The print is the same, only declared inverted, so the tip and its opposite have to
        // change places.
        page.block.image = &inverted;
        EXPECT_THAT(TipsFor(page), AllOf(Contains(opposite), Not(Contains(tip))));
    }
}

} // namespace
} // namespace Kestrel
