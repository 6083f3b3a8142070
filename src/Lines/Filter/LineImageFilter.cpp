/*
 * Runs a line image through a fixed chain of cleaning steps inside the constructor, each step
 * taking the image that the one before it left. The line info travels along: its top and bottom
 * are narrowed first, and the separator step may strike entries from it before the areas are
 * analysed. Texture and false gray are handled with a way back to an uncleaned image, so that a
 * step which wipes out the print does not win.
 */
#include "Lines/Filter/LineImageFilter.h"

#include "Lines/Filter/EdgeSmoothing.h"
#include "Lines/Filter/RuleRemoval.h"
#include "Lines/Texture/FalseGray.h"
#include "Lines/Texture/TextureExtractor.h"

namespace Kestrel {

namespace {

bool HasBlack(const CRLEImage& image)
{
    return image && image.GetRunCount() > 0;
}

double BlackPerCell(const CRLEImage& image)
{
    return static_cast<double>(image.GetTotalBlackPixelCount()) / image.GetDataLength();
}

} // namespace

CLineImageFilter::CLineImageFilter(CRLEImage image, CLineImageInfo info, int resolution,
                                   const CLineFilterOptions& options)
    : info_(std::move(info)), image_(std::move(image))
{
    // This has to come before LeaveRoomToNeighbours, which may lower info_.bottom while the image
    // keeps its height.
    VSK_ASSERT(image_.Height() == info_.bottom);
    LeaveRoomToNeighbours();
    if (HasBlack(image_))
        image_ = WithoutTexture(resolution, options);
    if (options.mayBeFalseGray)
        CleanFalseGray(resolution);
    image_ = RemoveVerticalSeparators(image_, info_);
    image_ = RemoveIntrusions(image_, info_);
    // The accessors dereference analysis_, so it is filled here on every path.
    image_ = analysis_.emplace(info_, image_, resolution).CreateFilteredImage();
    if (options.hasGray)
        image_ = SmoothEdges(image_, info_.XHeight());
}

CRLEImage CLineImageFilter::WithoutTexture(int resolution, const CLineFilterOptions& options) const
{
    const CRLEImage& other = HasBlack(options.companion) ? options.companion : image_;
    VSK_ASSERT(other.Rect() == image_.Rect());
    // With 1.6 black pixels per cell here, the companion must have more than 2.4 to be used
    // instead. Without a companion, other is image_ itself and the test fails.
    const bool isShattered = BlackPerCell(image_) < 2 && 2 * BlackPerCell(other) > 3 * BlackPerCell(image_);
    const CRLEImage& source = isShattered ? other : image_;

    std::vector<CLineObject> regions = FindTextureRegions(source, resolution);
    // What the host has marked describes its own bilevel image.
    if (!options.hasGray)
        regions.insert(regions.end(), info_.objects.begin(), info_.objects.end());
    if (regions.empty())
        return image_;
    const CRect body(0, info_.meanLine, source.Width(), info_.baseLine);
    CRLEImage cleaned = RestoreSparseTexture(RemoveTexture(source, regions, resolution), regions, body);
    // Less than a tenth of the black left means that the text went with the texture: of 95 pixels
    // at least 10 must remain. Otherwise the binarization that was not tried is returned
    // uncleaned.
    if (cleaned.GetTotalBlackPixelCount() >= Vsk::CeilDivide(source.GetTotalBlackPixelCount(), 10))
        return cleaned;
    return isShattered ? image_ : other;
}

void CLineImageFilter::CleanFalseGray(int resolution)
{
    const auto extent =
        info_.textType.Has(TextType::RuledText) ? FalseGrayExtent::PartOfLine : FalseGrayExtent::WholeLine;
    if (CRLEImage cleaned = RemoveFalseGray(image_, resolution, info_.XHeight(), extent); HasBlack(cleaned)) {
        image_ = std::move(cleaned);
        hasRemovedFalseGray_ = true;
    }
}

void CLineImageFilter::LeaveRoomToNeighbours()
{
    if (info_.previousLine)
        info_.top = std::max(info_.previousLine->row, 0);
    if (info_.nextLine)
        info_.bottom = std::min(info_.bottom, info_.nextLine->row);
}

} // namespace Kestrel
