#include "Lines/TopLevelLineImage.h"

#include "Images/Rle/StrokeThickness.h"
#include "Lines/Filter/DetachedSpecks.h"
#include "Lines/Filter/LineImageFilter.h"

namespace Kestrel {

CTopLevelLineImage::CTopLevelLineImage(const CRLEImage& image, CLineImageInfo info, int resolution,
                                       CPoint scanResolution)
    : info_(std::move(info)), resolution_(resolution), scanResolution_(scanResolution)
{
    VSK_ASSERT(image);
    levelImages_.fill(image);
    FilterLevel(MainLevel);
}

CTopLevelLineImage::~CTopLevelLineImage() = default;

const CRLEImage& CTopLevelLineImage::GetLevelImage(int level)
{
    CRLEImage& filtered = filteredImages_.at(level);
    if (filtered) {
        return filtered;
    }
    const CRLEImage& image = levelImages_[level];
    if (image && image == levelImages_[MainLevel]) {
        filtered = GetLevelImage(MainLevel);
    } else if (level == SecondPassLevel && (!image || image == levelImages_[BoldLevel])) {
        filtered = GetLevelImage(BoldLevel);
    } else {
        FilterLevel(level);
    }
    return filtered;
}

void CTopLevelLineImage::FilterLevel(int level)
{
    auto filter = std::make_unique<CLineImageFilter>(levelImages_[level], info_, resolution_);
    filteredImages_[level] = filter->Image();
    if (level == MainLevel) {
        VSK_ASSERT(!levelFilter_);
        levelFilter_ = std::move(filter);
    }
}

bool CTopLevelLineImage::IsDetachedSmallObjectGroup(int first, int last)
{
    // Dot-matrix letters are made of specks, and a form field may hold nothing but a mark.
    if (info_.textType.HasAny({ TextType::Printer, TextType::RuledText })) {
        return false;
    }
    if (!strokeThickness_) {
        strokeThickness_ = EstimateStrokeThickness(GetLevelImage(MainLevel)).thickness;
    }
    return AreDetachedSpecks(*levelFilter_, *strokeThickness_, first, last);
}

} // namespace Kestrel
