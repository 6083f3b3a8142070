/*
 * Chooses a light, a normal and a dark threshold for the columns of a gray line, strip by strip
 * over the text found in it. CBinarizer holds the image as it changes, together with the strips of
 * that image, which SetImage finds again when the image is replaced. The full path stretches the
 * levels, may sharpen, finds thresholds and, if the result is too black, thins the image and looks
 * for lighter ones. Texture is cleared last, because that needs the finished normal thresholds. An
 * object serves for a single call, which moves the result out.
 */
#include "Lines/Binarization/Binarizer.h"

#include "Images/Gray/GrayFilters.h"
#include "Lines/Binarization/TextStrips.h"
#include "Lines/Texture/GrayTexture.h"
#include "Platform/Vsk/Setup.h"

#include <utility>

namespace Kestrel {

namespace {

const Vsk::CCacheSetup<bool> UseGraySharpeningFilter("Kestrel\\Binarizer", "UseGraySharpeningFilter", false);

// Anything flatter is an empty line, whose noise must not be stretched into ink.
constexpr int MinStretchedSpan = 15;
constexpr int MaxSharpenedXHeight = 30;

// The light and the dark threshold are found at the very edges of the ink and of the paper, and retreat from there.
constexpr int LightRetreat = 8;
constexpr int DarkRetreat = 10;
constexpr int StrongContrast = 110;

constexpr int SharpeningRadius = 2;
constexpr int SharpeningDivisor = 8;
// The weights add up to 8, the same as the divisor, so a flat area keeps its level.
constexpr int Sharpening[] = {
    0,  -1, -1, -1, 0,  //
    -1, 1,  1,  1,  -1, //
    -1, 1,  12, 1,  -1, //
    -1, 1,  1,  1,  -1, //
    0,  -1, -1, -1, 0,
};

// Whether thinning took the text away together with the dirt: the line lost more contrast than its columns explain.
bool HasLostText(const CTextStrips& before, const CTextStrips& after)
{
    // Divided by `own`, `crossed` is the sum of two ratios, before to after, of the contrast and
    // of the column sum. Multiplying instead avoids a division by zero when thinning left nothing.
    // Contrast falling from 100 to 80 and the sum from 1000 to 700 give 1.25 + 1.43 = 2.68, above
    // 2, so the text counts as lost.
    const std::int64_t own = after.sumOfColumnContrasts * after.contrast;
    const std::int64_t crossed =
        after.sumOfColumnContrasts * before.contrast + before.sumOfColumnContrasts * after.contrast;
    const bool isWeaker = 11 * before.contrast > 10 * after.contrast || 3 * after.contrast <= 4 * after.minContrast;
    return (isWeaker && crossed >= 2 * own) || (after.contrast > StrongContrast && crossed >= 5 * own);
}

class CBinarizer {
public:
    CBinarizer(CGrayImage image, const CLineImageInfo& line, BinarizationMode mode)
        : line_(line), mode_(mode), result_{ {}, {}, CThresholdRows(image.Width()) }
    {
        VSK_ASSERT(image.Width() >= 1 && image.Resolution() >= 1);
        // The columns outside the extents are blanked before SetImage looks for strips, so that
        // marks there are not taken for text.
        FillColumnsWithBackground(image, 0, line.extentLeft);
        FillColumnsWithBackground(image, line.extentRight, image.Width());
        SetImage(std::move(image));
    }

    CBinarization Binarize(bool maySharpen) &&
    {
        if (mode_ == BinarizationMode::Full)
            StretchRange();
        if (maySharpen && UseGraySharpeningFilter.Get() && !line_.textType.Has(TextType::CleanPaper)
            && line_.XHeight() <= MaxSharpenedXHeight)
            result_.image = ConvolveGrayImage(result_.image, Sharpening, SharpeningRadius, SharpeningDivisor);

        if (IsTooBlack(FindThresholds())) {
            Thin();
            FindLighterThresholds();
        }
        WhitenTexture();
        return std::move(result_);
    }

    CBinarization BinarizeLighter() &&
    {
        FindLighterThresholds();
        WhitenTexture();
        return std::move(result_);
    }

private:
    void SetImage(CGrayImage image)
    {
        result_.image = std::move(image);
        text_ = FindTextStrips(result_.image, line_);
    }

    void StretchRange()
    {
        const CDynamicRangeCorrector corrector(result_.image, text_.strips);
        if (corrector.LevelSpan() >= MinStretchedSpan && corrector.IsNarrow() && corrector.IsPaperAndInk()) {
            // The range is recorded only when the image is really stretched. The strips were found
            // at the old levels, hence SetImage.
            result_.range = corrector.Range();
            SetImage(corrector.Correct());
        }
    }

    CDoubtfulColumns FindThresholds()
    {
        CThresholdRows& rows = result_.thresholds = CThresholdRows(result_.image.Width());
        CDoubtfulColumns doubtful;
        for (const CStrip strip : text_.strips) {
            BinarizeStrip(result_.image, strip, mode_, rows, doubtful);
            for (int x = strip.start; mode_ == BinarizationMode::Full && x < strip.end; ++x) {
                // Both thresholds retreat towards the normal one but not past it: with normal at
                // 40, light 45 becomes 40 and not 37, while dark 25 becomes 35.
                rows.light[x] = static_cast<std::uint8_t>(std::max<int>(rows.light[x] - LightRetreat, rows.normal[x]));
                rows.dark[x] = static_cast<std::uint8_t>(std::min<int>(rows.dark[x] + DarkRetreat, rows.normal[x]));
            }
        }
        return doubtful;
    }

    void FindLighterThresholds()
    {
        FindThresholds();
        // A higher threshold leaves less ink. Dark, normal and light at 35, 40 and 52 become 40,
        // 52 and 52; outside the full mode the thresholds are merely found again.
        if (CThresholdRows& rows = result_.thresholds; mode_ == BinarizationMode::Full)
            rows.dark = std::exchange(rows.normal, rows.light);
    }

    bool IsTooBlack(const CDoubtfulColumns& doubtful) const
    {
        int textWidth = 0;
        for (const CStrip strip : text_.strips)
            textWidth += strip.Width();
        // Of 300 text columns, 100 doubtful ones are enough. A line without strips must be
        // excluded first, as 0 >= 0 would make it too black.
        return textWidth > 0
               && (3 * (doubtful.overfilled + doubtful.noisy) >= textWidth
                   || doubtful.overfilled >= ScaleToGrayRowLength(result_.image.Resolution()));
    }

    void Thin()
    {
        // The copy allows the thinning to be undone. The thresholds are not touched here and still
        // stem from the image before thinning, so Binarize has to find them again afterwards.
        CGrayImage thick = result_.image;
        const CTextStrips thickText = std::move(text_);
        OpenGrayFiveRing(result_.image);
        OpenGrayHalfRing(result_.image);
        text_ = FindTextStrips(result_.image, line_);
        // The strips are found anew, as the image may have been sharpened since.
        if (HasLostText(thickText, text_))
            SetImage(std::move(thick));
    }

    void WhitenTexture()
    {
        CGrayImage& image = result_.image;
        const Thresholds& normal = result_.thresholds.normal;
        if (const std::optional<int> dotSize =
                FindGrayTextureDotSize(BinarizeByThresholds(normal, image), line_, image.Resolution()))
            image = RemoveGrayTexture(image, line_, normal, *dotSize);
    }

    const CLineImageInfo& line_;
    BinarizationMode mode_;
    CBinarization result_;
    CTextStrips text_;
};

} // namespace

CBinarization FindLineThresholds(CGrayImage image, const CLineImageInfo& line, BinarizationMode mode, bool maySharpen)
{
    return CBinarizer(std::move(image), line, mode).Binarize(maySharpen);
}

CBinarization FindLighterLineThresholds(CGrayImage image, const CLineImageInfo& line, BinarizationMode mode)
{
    return CBinarizer(std::move(image), line, mode).BinarizeLighter();
}

} // namespace Kestrel
