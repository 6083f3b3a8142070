/*
 * Turns a bilevel, gray or colour line into binarized levels and serves them filtered. Gray and
 * colour input is upscaled if need be, reduced to gray and binarized, in that order. Every
 * constructor filters the main level at once, because the filters of the other levels and the test
 * for detached specks consult the filter object that this leaves in levelFilter_. The other
 * results are computed on first demand and then kept.
 */
#include "Lines/TopLevelLineImage.h"

#include "Images/Gray/GrayFilters.h"
#include "Images/Rle/StrokeThickness.h"
#include "Lines/Binarization/ExtendedContrast.h"
#include "Lines/Filter/DetachedSpecks.h"
#include "Lines/Filter/LineImageFilter.h"
#include "Platform/Vsk/Current.h"

#include <numeric>

namespace Kestrel {

namespace {

// A gray or colour image of resolution 249 may be doubled, one of 250 is not.
constexpr int FineResolution = 250;

} // namespace

CTopLevelLineImage::CTopLevelLineImage(const CRLEImage& image, CLineImageInfo info, int resolution,
                                       CPoint scanResolution)
    : info_(std::move(info)), resolution_(resolution), scanResolution_(scanResolution)
{
    VSK_ASSERT(image);
    // As the images are equal, GetLevelImage serves the other levels from the filtered main one.
    levels_.images.fill(image);
    FilterLevel(MainLevel);
}

CTopLevelLineImage::CTopLevelLineImage(CGrayImage image, CLineImageInfo info, CPoint scanResolution)
    : info_(std::move(info)), scanResolution_(scanResolution)
{
    // Sets isUpscaled_ and doubles info_ where needed, and Binarize reads both.
    grayImage_ = UpscaleIfCoarse(std::move(image));
    Binarize(grayImage_, ModeOfSource());
}

CTopLevelLineImage::CTopLevelLineImage(CColorImage image, CLineImageInfo info, CPoint scanResolution)
    : info_(std::move(info)), scanResolution_(scanResolution)
{
    // Comes before the conversion, so that the gray image is made from the doubled pixels.
    colorImage_ = UpscaleIfCoarse(std::move(image));
    grayImage_ = ToGray(colorImage_);
    Binarize(grayImage_, ModeOfSource());
}

// The gray and colour images stay those of the source; only the levels come from the enhanced one.
// The optional extendedContrast_ is filled with a null pointer, so this image never builds an
// enhanced one of its own.
CTopLevelLineImage::CTopLevelLineImage(const CTopLevelLineImage& source, const CEnhancedImage& enhanced)
    : info_(source.info_),
      layer_(source.layer_),
      scanResolution_(source.scanResolution_),
      isUpscaled_(source.isUpscaled_),
      colorImage_(source.colorImage_),
      grayImage_(source.grayImage_),
      extendedContrast_(nullptr)
{
    Binarize(enhanced.image, BinarizationMode::Full);
    // Has to follow Binarize, which replaces levels_ together with its range.
    levels_.range = source.levels_.range.Narrowed(enhanced.range).Narrowed(levels_.range);
}

// Defined here because the header only declares CLineImageFilter, and unique_ptr needs the
// complete type to delete it.
CTopLevelLineImage::~CTopLevelLineImage() = default;

// Supplies the default value of layer_ while the members are being initialized, so info_ must stay
// declared before layer_.
Vsk::CPtr<ILineLayer> CTopLevelLineImage::SelectGlyphs(const CLineImageInfo& info)
{
    IBlockLayer* const block = Vsk::FindCurrent<IBlockLayer>();
    return block ? block->SelectGlyphs(info) : nullptr;
}

template <class Image>
Image CTopLevelLineImage::UpscaleIfCoarse(Image image)
{
    VSK_ASSERT(image);
    // The doubled sides must still fit an RLE image. The glyphs of a layer were selected with the
    // undoubled line record, so a line under a block layer keeps its scale.
    isUpscaled_ = image.Resolution() < FineResolution && 2 * std::max(image.Width(), image.Height()) <= MaxRLEImageSide
                  && !Vsk::FindCurrent<IBlockLayer>();
    if (!isUpscaled_)
        return image;
    info_.Double();
    return Upscale2x(image);
}

BinarizationMode CTopLevelLineImage::ModeOfSource() const
{
    return info_.textType.Has(TextType::CleanPaper) ? BinarizationMode::Simple : BinarizationMode::Full;
}

void CTopLevelLineImage::Binarize(CGrayImage image, BinarizationMode mode)
{
    resolution_ = image.Resolution();
    if (std::ranges::count(info_.objects, TextureKind::Specks, &CLineObject::kind) > 0)
        OpenGrayRank4(image);
    // The layer goes first. Without one, or when it returns nothing, the line is binarized from
    // its pixels.
    std::optional<CLineLevels> levels = layer_ ? layer_->Binarize(image, info_) : std::nullopt;
    levels_ = levels ? std::move(*levels)
                     : BinarizeLine(std::move(image), info_, mode, isUpscaled_ && scanResolution_.x != 0);
    FilterLevel(MainLevel);
}

int CTopLevelLineImage::GetMeanThreshold(const CRect& rect, int level) const
{
    VSK_ASSERT(grayImage_);
    const Thresholds& thresholds = levels_.thresholds.at(level);
    // Thresholds are stored by column, so the top and bottom of the rectangle play no part.
    // Columns [-5, 10) average over 0 to 9.
    const int left = std::max(rect.left, 0);
    const int right = std::min(rect.right, grayImage_.Width());
    return left < right ? std::accumulate(thresholds.begin() + left, thresholds.begin() + right, 0) / (right - left)
                        : 255;
}

int CTopLevelLineImage::GetColumnContrast(int left, int right) const
{
    const CRect columns(left, 0, right, 1);
    // The gray image is checked first because GetMeanThreshold asserts it.
    return grayImage_ ? GetMeanThreshold(columns, ThinLevel) - GetMeanThreshold(columns, BoldLevel) : 0;
}

const Vsk::CPtr<CTopLevelLineImage>& CTopLevelLineImage::GetExtendedContrastImage()
{
    // The outer optional tells whether the question has been settled; a null pointer inside it is
    // the answer that no such image is needed.
    if (!extendedContrast_) {
        const CGrayImage& image = levels_.binarizedImage;
        const bool isNeeded = info_.textType.Has(TextType::CleanPaper) && image && NeedsExtendedContrast(image);
        extendedContrast_ = isNeeded ? new CTopLevelLineImage(*this, ExtendContrast(image)) : nullptr;
    }
    return *extendedContrast_;
}

const CRLEImage& CTopLevelLineImage::GetLevelImage(int level)
{
    CRLEImage& filtered = filteredImages_.at(level);
    if (filtered)
        return filtered;
    const CRLEImage& image = levels_.images[level];
    // Levels with the same pixels share one filtered result. The second pass also borrows that of
    // the bold level when it has no image of its own.
    if (image && image == levels_.images[MainLevel])
        filtered = GetLevelImage(MainLevel);
    else if (level == SecondPassLevel && (!image || image == levels_.images[BoldLevel]))
        filtered = GetLevelImage(BoldLevel);
    else
        FilterLevel(level);
    return filtered;
}

const CFilterChoice& CTopLevelLineImage::GetFilterChoice(int level)
{
    std::optional<CFilterChoice>& choice = filterChoices_.at(level);
    if (!choice)
        choice = ChooseFilter(GetLevelImage(level), std::max(info_.XHeight(), 1));
    return *choice;
}

void CTopLevelLineImage::FilterLevel(int level)
{
    const int companion = level == ThinLevel ? MainLevel : BoldLevel;
    // The main level is filtered while levelFilter_ is still null, and so has to allow for false
    // gray. Later levels do so only if the main filter removed some.
    const CLineFilterOptions options{ .hasGray = !grayImage_.IsNull(),
                                      .mayBeFalseGray = !levelFilter_ || levelFilter_->HasRemovedFalseGray(),
                                      .companion = levels_.images[companion] };
    auto filter = std::make_unique<CLineImageFilter>(levels_.images[level], info_, resolution_, options);
    filteredImages_[level] = filter->Image();
    if (level == MainLevel) {
        // The main level may be filtered only once. The filter of another level is dropped at the
        // end, when its image has been stored.
        VSK_ASSERT(!levelFilter_);
        levelFilter_ = std::move(filter);
    }
}

bool CTopLevelLineImage::IsDetachedSmallObjectGroup(int first, int last)
{
    // Dot-matrix letters are made of specks, and a form field may hold nothing but a mark.
    if (info_.textType.HasAny({ TextType::Printer, TextType::RuledText }))
        return false;
    if (!strokeThickness_)
        strokeThickness_ = EstimateStrokeThickness(GetLevelImage(MainLevel)).thickness;
    return AreDetachedSpecks(*levelFilter_, *strokeThickness_, first, last);
}

} // namespace Kestrel
