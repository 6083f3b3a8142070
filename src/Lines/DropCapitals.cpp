/*
 * Reads the initials marked in a page block and keeps those that are recognized well enough, along
 * with large inverted panels. Each candidate is clipped to the page, binarized if needed, trimmed,
 * set upright and given to the classifiers with both normal and bold patterns. An accepted one is
 * stored under its line's number on the page, and its area is added to the region that the block's
 * image must leave out. The line number comes from a running count, so blocks have to be passed in
 * page order. Later the capitals of a line are looked up by that number and scaled into the line's
 * coordinates.
 */
#include "Lines/DropCapitals.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"
#include "Images/Reading/ImageReader.h"
#include "Lines/Binarization/GlobalThreshold.h"
#include "Lines/SeparatorCover.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/Raster/RasterPatterns.h"
#include "Recognizers/CellRequest.h"

#include <cmath>
#include <numbers>

namespace Kestrel {

namespace {

constexpr int MinClassifierConfidence = 30;
constexpr int MinLetterQuality = 40;
constexpr int MinOtherQuality = 43;

// The host may mark a little more than the page has.
CRegion ClipToPage(const CRegion& area, const IPageImageSource& image)
{
    CRegion clipped;
    for (const CRect& rect : area.GetRectangles())
        clipped.AddRect(rect & CRect(0, 0, image.GetWidth(), image.GetHeight()));
    return clipped;
}

// Without a bilevel image when a gray one shows no ink.
CDropCapital ReadCandidate(const CPageBlock& block, const CRegion& area)
{
    const CImageBand band = ReadWholeImage(*block.image, area, ChooseImageMode(*block.image, CurrentParams().params));
    if (const auto* bilevel = std::get_if<CRLEImage>(&band))
        return { .image = *bilevel };
    CDropCapital capital;
    if (const auto* color = std::get_if<CColorImage>(&band))
        capital.colorImage = *color;
    // The reference is to the member just assigned, so the pixels binarized below are the ones the
    // capital keeps.
    const CGrayImage& gray = capital.grayImage =
        capital.colorImage ? ToGray(capital.colorImage) : std::get<CGrayImage>(band);
    const auto mode = block.flags.Has(BlockFlag::CleanPaper) ? BinarizationMode::Simple : BinarizationMode::Full;
    // Without a threshold the image stays null, and PrepareCandidate gives the candidate up.
    if (const std::optional<int> threshold = FindGlobalThreshold(gray, mode)) {
        capital.threshold = *threshold;
        capital.image = ByteRasterToRLEImage(gray.Pixels(), gray.Width(), gray.Height(), *threshold);
    }
    return capital;
}

// None unless the area holds one piece of ink that fills most of it.
std::optional<CDropCapital> PrepareCandidate(const CPageBlock& block, const CBlockDropCap& dropCap)
{
    const CRect area = dropCap.area.GetRect();
    CDropCapital capital = ReadCandidate(block, dropCap.area);
    CRLEImage& image = capital.image;
    if (!image)
        return std::nullopt;
    // This has to come before trimming, which needs the letter in black and its surroundings in
    // white.
    if (dropCap.isInverted)
        image = image.Invert();
    const CTrimOffset offset = image.TrimMargins();
    if (!image)
        return std::nullopt;
    // The ink must take about two thirds of the area both ways: in an area 90 wide, ink 60 wide
    // passes (30 <= 30) and ink 58 wide does not (32 > 29).
    const bool fillsArea =
        area.Width() - image.Width() <= image.Width() / 2 && area.Height() - image.Height() <= image.Height() / 2;
    if (!fillsArea && !dropCap.hasWideMargins)
        return std::nullopt;
    // The margins are gone by now, so an empty row lies between two pieces of ink, one above the
    // other.
    for (const CRLERow& row : image.Rows())
        if (row.empty())
            return std::nullopt;
    // The trimmed margins are added back to keep the position on the page. The gray and color
    // images are not trimmed along with the image.
    capital.rect = image.Rect().Shifted(area.left + offset.left, area.top + offset.top);
    return capital;
}

// An initial has no line to stand on, so the classifiers judge its shape alone.
CRecResult RecognizeWith(const CRecognizerStores& stores, const CRecognizerImage& cell)
{
    CRecResult result;
    stores.raster->Recognize(result, cell, ScriptPosition::Normal, false);
    const CRect& rect = cell.Rect();
    // Shapes three times as long as wide, or the reverse, are left to the raster patterns alone:
    // 30 by 90 already is, since 90 < 90 fails. For the others, the stick graphemes are removed
    // from the answers of both classifiers, as they share one result.
    if (rect.Width() < 3 * rect.Height() && rect.Height() < 3 * rect.Width()) {
        stores.omnifont->RecognizeFeatures(result, cell, ScriptPosition::Normal, false);
        // What is so wide is no stick, but it may be an I with serifs.
        result.RemoveGraphemes("| 1 l l1 [ ] ! !1 l2 i, vav nunf ar_l"_grids);
    }
    result.MergeAndPrune(MinVariantConfidence);
    result.KeepGraphemes(CurrentParams().alphabet);

    const CRasterCompareCode code = stores.raster->MakeCompareCode(cell);
    // Backwards, because removing a variant moves the later ones. Variants without a raster answer
    // get one first, so that either classifier can save a variant by reaching the minimum.
    for (int index = result.GetCount() - 1; index >= 0; --index) {
        CRecVariant& variant = result[index];
        if (!variant.Has(VariantFlag::Raster))
            stores.raster->CompleteRasterAnswer(variant, cell, code);
        if (std::max(variant.raster.confidence, variant.omnifont.confidence) < MinClassifierConfidence)
            result.RemoveAt(index);
    }
    return result;
}

CMetricImage SetUpright(const CPageBlock& block, const CDropCapital& capital)
{
    constexpr double HarmlessShift = 3;
    CMetricImage image = CreateStandaloneMetricImage(capital.image, capital.rect, block.flags.Has(BlockFlag::Vertical));
    const double tangent = std::tan(block.image->GetSlant() * std::numbers::pi / 180);
    Vsk::Check(std::abs(tangent) < 1, ERR_KS_BAD_PAGE, "it is slanted by 45 degrees or more");
    // A slant that moves the top against the bottom by no more than 3 pixels is left in. At 2
    // degrees the tangent is about 0.035: 80 rows shift by 2.8 and stay as they are, 100 rows
    // shift by 3.5 and are sheared.
    if (std::abs(image.Height() * tangent) <= HarmlessShift)
        return image;
    const Vsk::rational slope = Vsk::ApproximateRational(tangent, 1e-6);
    // The numerator is negated to shear against the page's slant.
    return ShearMetricImage(image, -slope.Numerator(), slope.Denominator());
}

CRecResult RecognizeCandidate(const CPageBlock& block, const CDropCapital& capital)
{
    const CRecognizerImage cell(SetUpright(block, capital), GraphemeImageMode::DropCapital);

    const CRecognizerStores normal = CRecognizerStores::ForTextType({});
    const CRecognizerStores bold = CRecognizerStores::ForTextType(TextType::Bold);
    CRecResult result = RecognizeWith(normal, cell);
    const CRecResult boldResult = RecognizeWith(bold, cell);
    // Must be decided before the two results are merged. On equal quality the normal patterns win,
    // and the winner's omnifont completes the merged answers.
    const bool isBold = !boldResult.empty() && (result.empty() || boldResult.front().quality > result.front().quality);
    result.insert(result.end(), boldResult.begin(), boldResult.end());
    result.MergeAndPrune(MinVariantConfidence);
    (isBold ? bold : normal).omnifont->CompleteAnswers(result, cell);
    return result;
}

bool IsConfidentCapital(const CCompactRecResult& result)
{
    if (result.empty())
        return false;
    // A quality of 41 is enough if the best grapheme can stand for a letter, but not otherwise.
    const bool isLetter = std::ranges::any_of(GetGlobalTranslationTable().GetTranslations(result.front().grid),
                                              [](const CTranslation& translation) {
                                                  return translation.IsProper() && translation.ServesCase(false)
                                                         && translation.LiesIn(LettersSets::Letters());
                                              });
    return result.front().quality >= (isLetter ? MinLetterQuality : MinOtherQuality);
}

// Where the languages run both ways, the capital's half of the page tells; nothing does when it lies across the middle.
std::optional<bool> StartsLinesAtRight(const CRect& capital, int pageWidth)
{
    const CTextLanguage& text = CurrentParams().params.textLanguage;
    // Counts the languages that run against the main direction. If there are none, the main
    // direction holds for the whole page.
    if (std::ranges::count(text.languages, !text.isRightToLeft, &CRecognitionLanguage::isRightToLeft) == 0)
        return text.isRightToLeft;
    const int middle = pageWidth / 2;
    // On a page 1000 wide, a capital that ends at 480 gives false, one that starts at 520 gives
    // true, and one from 450 to 560 gives no answer.
    return capital.right < middle || capital.left > middle ? std::optional(capital.left > middle) : std::nullopt;
}

// The capital with the margin beside it, down to the bottom of the last line that it stands beside.
void AddCapitalArea(const CPageBlock& block, const CBlockDropCap& dropCap, CRegion& region)
{
    const CRect capital = dropCap.area.GetRect();
    const auto lines = std::span(block.lines).subspan(dropCap.line);
    const auto last = std::ranges::find_if(lines, [&](const CBlockLine& line) { return line.bottom > capital.bottom; });
    // The line that reaches below the capital counts as beside it if its middle does not lie lower
    // than the capital's bottom. With the bottom at 200, a line from 180 to 210 extends the area
    // to 210, while one from 195 to 225 leaves it at 200.
    const bool standsBeside = last != lines.end() && last->top + last->bottom <= 2 * capital.bottom;
    const int bottom = standsBeside ? last->bottom : capital.bottom;
    const int pageWidth = block.image->GetWidth();
    const std::optional<bool> isAtRight = StartsLinesAtRight(capital, pageWidth);
    // An unknown side equals neither true nor false, so the rectangles then keep both their left
    // and right edges.
    for (const CRect& rect : dropCap.area.GetRectangles())
        region.AddRect(
            { isAtRight == false ? 0 : rect.left, rect.top, isAtRight == true ? pageWidth : rect.right, bottom + 1 });
}

} // namespace

void CDropCapFinder::FindDropCaps(const CPageBlock& block)
{
    const int firstLine = std::exchange(lineCount_, lineCount_ + static_cast<int>(block.lines.size()));
    if (CurrentParams().Has(ParamsFlag::UserPatternsOnly))
        return;
    for (CBlockDropCap dropCap : block.dropCaps) {
        dropCap.area = ClipToPage(dropCap.area, *block.image);
        // The checked access also guards AddCapitalArea, which takes a subspan from the same index
        // without a check.
        const CBlockLine& line = block.lines.at(dropCap.line);
        if (dropCap.area.IsEmpty() || IsLineCoveredBySeparator(block, dropCap.line))
            continue;
        std::optional<CDropCapital> capital = PrepareCandidate(block, dropCap);
        if (!capital)
            continue;
        capital->lineIndex = firstLine + dropCap.line;
        RecognizeCandidate(block, *capital).CopyTo(capital->result);
        // A large black panel must stay out of the lines even if its letter cannot be read.
        const bool isPanel = dropCap.isInverted && dropCap.area.GetRect().Height() >= 4 * (line.bottom - line.top);
        if (IsConfidentCapital(capital->result) || isPanel) {
            capitals_.push_back(std::move(*capital));
            // Several capitals of one block add to one region. The key is the block's address, so
            // GetBlockRegion must be given the same object.
            AddCapitalArea(block, dropCap, regions_[&block]);
        }
    }
}

CRegion CDropCapFinder::GetBlockRegion(const CPageBlock& block) const
{
    const auto region = regions_.find(&block);
    return region != regions_.end() ? region->second : CRegion();
}

bool CDropCapFinder::HasDropCapOnLine(int lineIndex) const
{
    return std::ranges::count(capitals_, lineIndex, &CDropCapital::lineIndex) > 0;
}

std::vector<int> CDropCapFinder::GetLineDropCapitals(const CLineParams& line) const
{
    // Nothing would be left of a lower one at the scale of the line.
    const int minHeight = 1 << std::max(0, -line.scaleShift);
    std::vector<int> indices;
    // Line numbers start from 1 here, while the stored indices start from 0.
    for (int index = 0; index < std::ssize(capitals_); ++index)
        if (capitals_[index].lineIndex == line.lineNumber - 1 && capitals_[index].image.Height() >= minHeight)
            indices.push_back(index);
    std::ranges::stable_sort(indices, {}, [&](int index) { return capitals_[index].rect.left; });
    return indices;
}

CMetricImage CDropCapFinder::GetImageForLine(int index, const CLineParams& line) const
{
    const CDropCapital& capital = capitals_.at(index);
    const int shift = line.scaleShift;
    // Multiplies and divides instead of shifting, as page coordinates may be negative. At a shift
    // of -2, 103 becomes 25.
    const auto scale = [&](int value) { return shift >= 0 ? value * (1 << shift) : value / (1 << -shift); };
    const CRLEImage image = capital.image.ScaleByPowerOfTwo(shift);
    // The line's origin is already in scaled coordinates and is therefore subtracted after
    // scaling.
    const CRect rect = image.Rect().Shifted(scale(capital.rect.left) - line.left, scale(capital.rect.top) - line.top);
    CMetricImage cell = CreateStandaloneMetricImage(image, rect, line.flags.Has(LineFlag::VerticalCjk));
    // A scale below 1 has a floor of 0, hence the lower bound.
    cell.scaleFactor = std::max(1, line.scale.Floor());
    return cell;
}

} // namespace Kestrel
