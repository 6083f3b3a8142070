/*
 * Intersects the images of two sticks and judges from the shared ink how they lie to each other.
 * The place of that ink along a stick gives the stick its coverage, near 1 when the contact is at
 * an end. Products of the coverages, or of what they lack to 1, score crossing, corner and T,
 * while pixel counts score overlap and separation. GetSticksRelation weighs these against each
 * other and names the winner.
 */
#include "Images/Strokes/StickRelations.h"

#include "Images/Cell/CellEditing.h"
#include "Images/Cell/ImageProjection.h"

namespace Kestrel {

namespace {

constexpr CFixedNumber Full(1);
constexpr CFixedNumber Half = CFixedNumber::FromRatio(1, 2);

int CountInk(const CRecognizerImage& image)
{
    return image.IsEmpty() ? 0 : image.GetImage().GetTotalBlackPixelCount();
}

Vsk::CPtr<const CRecognizerImage> GetSharedInk(const CImageStick& first, const CImageStick& second)
{
    return GetIntersection(first.GetImage(), second.GetImage());
}

struct CCoverages {
    CFixedNumber first;
    CFixedNumber second;
};

CCoverages GetCoverages(const CImageStick& first, const CImageStick& second)
{
    const Vsk::CPtr<const CRecognizerImage> shared = GetSharedInk(first, second);
    return { GetStickCoverage(first, *shared), GetStickCoverage(second, *shared) };
}

} // namespace

CFixedNumber GetStickCoverage(const CImageStick& stick, const CRecognizerImage& shared)
{
    return CFixedNumber::FromRaw(GetProjectionContainmentScore(NormalizeAngle(stick.angle), *stick.GetImage(), shared));
}

CFixedNumber GetSticksBothUncoveredScore(const CImageStick& first, const CImageStick& second)
{
    const CCoverages ends = GetCoverages(first, second);
    return (Full - ends.first) * (Full - ends.second);
}

CFixedNumber GetSticksBothCoveredScore(const CImageStick& first, const CImageStick& second)
{
    const CCoverages ends = GetCoverages(first, second);
    return ends.first * ends.second;
}

CFixedNumber GetFirstStickUncoveredScore(const CImageStick& first, const CImageStick& second)
{
    const CCoverages ends = GetCoverages(first, second);
    return (Full - ends.first) * ends.second;
}

CFixedNumber GetSticksPixelOverlap(const CImageStick& first, const CImageStick& second)
{
    const double shared = CountInk(*GetSharedInk(first, second));
    const int smaller = std::min(CountInk(*first.image), CountInk(*second.image));
    // The added ones keep two empty counts from dividing by zero. With 30 shared pixels and 39 in
    // the smaller stick, 31 / 40 * 2 - 1 gives 0.55.
    return std::clamp(CFixedNumber::FromDouble((shared + 1) / (smaller + 1)) * 2 - Full, CFixedNumber(), Full);
}

CFixedNumber GetSticksDisjointScore(const CImageStick& first, const CImageStick& second)
{
    return GetSharedInk(first, second)->IsEmpty() ? Full : CFixedNumber();
}

SticksRelation GetSticksRelation(const CImageStick& first, const CImageStick& second)
{
    const CFixedNumber apart = GetSticksDisjointScore(first, second);
    const CFixedNumber overlap = GetSticksPixelOverlap(first, second);
    const CCoverages ends = GetCoverages(first, second);
    // The larger factor is taken for each stick, so this is the greatest of the four products of
    // coverages and never under a quarter. Disjoint sticks have `apart` at 1, which no contact
    // exceeds, so they leave just below. Coverages 0.9 and 0.2 give 0.9 * 0.8 = 0.72, which beats
    // an overlap of 0.55 and ends as FirstEndsOnSecond.
    const CFixedNumber contact = std::max(ends.first, Full - ends.first) * std::max(ends.second, Full - ends.second);
    if (contact <= std::max(apart, overlap))
        return overlap > apart ? SticksRelation::Overlap : SticksRelation::Apart;
    if (ends.first > Half)
        return ends.second > Half ? SticksRelation::EndToEnd : SticksRelation::FirstEndsOnSecond;
    return ends.second > Half ? SticksRelation::SecondEndsOnFirst : SticksRelation::Cross;
}

} // namespace Kestrel
