#include "Lines/Filter/LineImageFilter.h"

#include "Lines/Filter/EdgeSmoothing.h"
#include "Lines/Filter/RuleRemoval.h"

namespace Kestrel {

CLineImageFilter::CLineImageFilter(CRLEImage image, CLineImageInfo info, int resolution, bool hasGray)
    : info_(std::move(info)), image_(std::move(image))
{
    VSK_ASSERT(image_.Height() == info_.bottom - info_.top);
    MakeRelative();
    image_ = RemoveVerticalSeparators(image_, info_);
    image_ = RemoveIntrusions(image_, info_);
    image_ = analysis_.emplace(info_, image_, resolution).CreateFilteredImage();
    if (hasGray) {
        image_ = SmoothEdges(image_, info_.XHeight());
    }
}

void CLineImageFilter::MakeRelative()
{
    const int top = std::exchange(info_.top, 0);
    info_.blockTop += top;
    info_.baseLine -= top;
    info_.meanLine -= top;
    info_.bottom -= top;
    if (info_.previousLine) {
        info_.previousLine->row -= top;
        info_.top = std::max(info_.previousLine->row, 0);
    }
    if (info_.nextLine) {
        info_.nextLine->row -= top;
        info_.bottom = std::min(info_.bottom, info_.nextLine->row);
    }
}

} // namespace Kestrel
