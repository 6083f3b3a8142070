/*
 * Keeps a set of whole contours and stretches of contours, and answers questions about it by
 * asking each member and combining the answers. Adding a stretch merges it with the members it
 * meets, and turns them into a whole contour once they close the loop; removing one cuts members
 * into what is left on either side. Whole contours and stretches live in two lists, and a contour
 * in the first has no stretches in the second. Measures run through ForEachMember, which refuses
 * an empty set, and searches through FindBestAnswer on top of it.
 */
#include "Images/Contours/MultipleContourParts.h"

#include <algorithm>

namespace Kestrel {

namespace {

// Keeps the order of the range, which later decides between equally good answers.
template <class Contours>
CMultipleContourParts CollectContours(const Contours& contours)
{
    CMultipleContourParts set;
    for (const CContour& contour : contours)
        set.AddContour(contour);
    return set;
}

// Whether a member, both of whose ends lie in the part, leaves it at its end and comes back in at its start.
bool GoesAroundOutside(const CSingleContourPart& member, const CSingleContourPart& part)
{
    // Such a member either lies within the part or covers the rest of the loop as well. On a loop
    // of 10 pixels with the part 2 to 6, a member from 5 round to 3 contains pixel 2 and goes
    // around, while one from 3 to 5 does not. A member that starts on pixel 2 contains it too,
    // hence the second test.
    return member.ContainsPoint(part.GetStartPixel()) && part.GetStartPixel() != member.GetStartPixel();
}

} // namespace

void CMultipleContourParts::Clear()
{
    parts_.clear();
    contours_.clear();
}

void CMultipleContourParts::CheckSameImage(const CSingleContourPart& part) const
{
    const CContourImage& image = part.GetContourImage();
    // An empty set takes a part from any image, and is tested first because GetContourImage would
    // refuse it.
    CheckInterpreterArgument(!IsValid() || &image == &GetContourImage(), "The part lies on another image.");
}

bool CMultipleContourParts::HasWhole(const CContourReference& contour) const
{
    return std::ranges::any_of(
        contours_, [&](const auto& whole) { return whole.GetContour() == contour; });
}

void CMultipleContourParts::AddSinglePart(CSingleContourPart part)
{
    CheckSameImage(part);
    // The whole contour already covers the part.
    if (HasWhole(part.GetContour()))
        return;
    // Goes backwards so that erasing a member does not shift those still to be visited. The part
    // grows on the way and is stored only at the end.
    for (auto index = std::ssize(parts_) - 1; index >= 0; --index) {
        const CSingleContourPart& member = parts_[index];
        if (!member.Intersects(part))
            continue;
        const bool coversStart = part.ContainsPoint(member.GetStartPixel());
        const bool coversEnd = part.ContainsPoint(member.GetEndPixel());
        // They meet, yet the part holds neither end of the member, so the part lies inside it and
        // adds nothing.
        if (!coversStart && !coversEnd)
            return;
        if (!coversEnd) {
            // The part 2 to 6 and the member 5 to 8 become 2 to 8.
            part = CSingleContourPart(part.GetStartPixel(), member.GetEndPixel());
        } else if (!coversStart) {
            // The part 2 to 6 and the member 0 to 3 become 0 to 6.
            part = CSingleContourPart(member.GetStartPixel(), part.GetEndPixel());
        } else if (GoesAroundOutside(member, part)) {
            // Together the two close the loop. AddContour also drops the stretches of this contour
            // that are still in the list, so there is nothing left to merge.
            AddContour(*part.GetContour());
            return;
        }
        // What the member had is now in the part, either through the merge or because it lay
        // within it.
        parts_.erase(parts_.begin() + index);
    }
    parts_.push_back(std::move(part));
}

void CMultipleContourParts::RemoveSinglePart(CSingleContourPart part)
{
    CheckSameImage(part);
    const CContourPixel cutStart = part.GetStartPixel();
    const CContourPixel cutEnd = part.GetEndPixel();
    if (HasWhole(part.GetContour())) {
        RemoveContour(*part.GetContour());
        // What remains of a closed loop is one stretch, from the end of the cut forward to its
        // start.
        parts_.emplace_back(cutEnd, cutStart);
        return;
    }
    // Going backwards, the loop never visits the pieces appended below, and erasing shifts only
    // members that are already done.
    for (auto index = std::ssize(parts_) - 1; index >= 0; --index) {
        if (!parts_[index].Intersects(part))
            continue;
        // A copy, because the pieces are made from it after the member has gone.
        const CSingleContourPart member = parts_[index];
        parts_.erase(parts_.begin() + index);
        const bool keepsStart = !part.ContainsPoint(member.GetStartPixel());
        const bool keepsEnd = !part.ContainsPoint(member.GetEndPixel());
        // Cutting 4 to 6 out of the member 2 to 8 leaves 2 to 4 and 6 to 8.
        if (keepsStart)
            parts_.emplace_back(member.GetStartPixel(), cutStart);
        if (keepsEnd)
            parts_.emplace_back(cutEnd, member.GetEndPixel());
        // The cut lay inside this one member, so no other is affected.
        if (keepsStart && keepsEnd)
            return;
        // The cut holds both ends but not the middle: on a loop of 10 pixels, cutting 2 to 6 out
        // of a member from 5 round to 3 leaves 6 round to 2.
        if (!keepsStart && !keepsEnd && GoesAroundOutside(member, part))
            parts_.emplace_back(cutEnd, cutStart);
    }
}

void CMultipleContourParts::AddContour(const CContour& contour)
{
    // Made first: the members that go may hold the last references to the image.
    CConnectedContour whole(contour);
    // Takes out the stretches of the contour and also an earlier entry of the whole, so it is
    // never listed twice; adding it again moves it to the end.
    RemoveContour(contour);
    contours_.push_back(std::move(whole));
}

// The predicate judges the contour and not the member, so a whole contour and its stretches go by
// the same rule. The others keep their order.
template <class Predicate>
void CMultipleContourParts::RemoveMembersIf(Predicate isOnUnwantedContour)
{
    const auto isUnwanted = [&](const CPartOfOneContour& member) { return isOnUnwantedContour(*member.GetContour()); };
    std::erase_if(contours_, isUnwanted);
    std::erase_if(parts_, isUnwanted);
}

void CMultipleContourParts::RemoveContour(const CContour& contour)
{
    // Compares addresses: a contour of the same shape elsewhere is a different one.
    RemoveMembersIf([unwanted = &contour](const CContour& candidate) { return &candidate == unwanted; });
}

// Takes its own copy, so a set can be added to itself without changing the lists that the loops go
// over. With the whole contours in first, stretches on them are dropped at once.
void CMultipleContourParts::AddParts(CMultipleContourParts other)
{
    for (const CConnectedContour& whole : other.contours_)
        AddContour(*whole.GetContour());
    for (const CSingleContourPart& part : other.parts_)
        AddSinglePart(part);
}

// The copy matters here too: removing a set from itself would otherwise erase members from the
// lists being read.
void CMultipleContourParts::RemoveParts(CMultipleContourParts other)
{
    for (const CConnectedContour& whole : other.contours_)
        RemoveContour(*whole.GetContour());
    for (const CSingleContourPart& part : other.parts_)
        RemoveSinglePart(part);
}

void CMultipleContourParts::KeepTopLevelContours()
{
    RemoveMembersIf([](const CContour& contour) { return contour.GetParent() != nullptr; });
}

void CMultipleContourParts::KeepNestedContours()
{
    RemoveMembersIf([](const CContour& contour) { return contour.GetParent() == nullptr; });
}

bool CMultipleContourParts::ContainsPoint(const CContourPixel& pixel) const
{
    const auto contains = [&](const CPartOfOneContour& member) { return member.ContainsPoint(pixel); };
    return std::ranges::any_of(contours_, contains) || std::ranges::any_of(parts_, contains);
}

const CContourImage& CMultipleContourParts::GetContourImage() const
{
    CheckInterpreterArgument(IsValid(), "The set is empty.");
    // Any member will do, since they share one image.
    return contours_.empty() ? parts_.front().GetContourImage() : contours_.front().GetContourImage();
}

// Visits whole contours before stretches. The visitor is copied for each list, so it must gather
// its result through references, and it must accept both member types.
template <class Visitor>
void CMultipleContourParts::ForEachMember(Visitor visit) const
{
    CheckInterpreterArgument(IsValid(), "The set is empty.");
    std::ranges::for_each(contours_, visit);
    std::ranges::for_each(parts_, visit);
}

CImageRect CMultipleContourParts::GetRect() const
{
    CImageRect rect = CImageRect::Undefined();
    ForEachMember([&](const auto& member) { rect = rect.Union(member.GetRect()); });
    return rect;
}

int CMultipleContourParts::GetLength() const
{
    int length = 0;
    ForEachMember([&](const auto& member) { length += member.GetLength(); });
    return length;
}

CFixedNumber CMultipleContourParts::GetExtent(int angle) const
{
    const CImagePoint farthest = GetExtremePixel(angle).GetPoint();
    // The second pixel is the extreme one in the opposite direction. With extremes at (0, 0) and
    // (30, 40), the angle 0 gives 50 and not 30.
    return CFixedNumber(GetVectorLength(GetExtremePixel(NormalizeAngle(angle) + 180).GetPoint(), farthest));
}

CFixedNumber CMultipleContourParts::GetDistance(CImagePoint point) const
{
    // The largest value there is, so that the first member can replace it.
    CFixedNumber least = CFixedNumber::FromRaw(INT32_MAX);
    ForEachMember([&](const auto& member) { least = std::min(least, member.GetDistance(point)); });
    return least;
}

CFixedNumber CMultipleContourParts::GetStrokeWidth() const
{
    // A plain mean in which each member counts once, whatever its length: two stretches of width 2
    // and a contour of width 5 give 3. The sum has 64 bits so that many members cannot overflow
    // it, and the visit has refused an empty set before the division.
    int64_t sum = 0;
    ForEachMember([&](const auto& member) { sum += member.GetStrokeWidth().Raw(); });
    return CFixedNumber::FromRaw(sum / GetCount());
}

// The lowest cost wins. Members without an answer are passed over, and only a strictly lower cost
// replaces the best so far, so the earlier member wins a tie. If none answers, the result is the
// undefined pixel.
template <class Question, class Cost>
CContourPixel CMultipleContourParts::FindBestAnswer(Question ask, Cost getCost) const
{
    CContourPixel best;
    ForEachMember([&](const auto& member) {
        const CContourPixel answer = ask(member);
        if (answer.IsDefined() && (!best.IsDefined() || getCost(answer.GetPoint()) < getCost(best.GetPoint())))
            best = answer;
    });
    return best;
}

template <class Question>
CContourPixel CMultipleContourParts::FindClosestAnswer(CImagePoint point, Question ask) const
{
    return FindBestAnswer(
        ask, [point](CImagePoint answer) { return GetSquaredDistance(point, answer); });
}

CContourPixel CMultipleContourParts::GetExtremePixelInRect(int angle, const CImageRect& rect) const
{
    // The cost is negated because the search looks for the least: pixels at 7 and 12 along the
    // heading cost -7 and -12, and the second wins.
    return FindBestAnswer([&](const auto& member) { return member.GetExtremePixelInRect(angle, rect); },
                          [heading = CHeading(angle)](CImagePoint answer) { return -heading.Along(answer); });
}

CContourPixel CMultipleContourParts::GetClosestPixel(CImagePoint point) const
{
    return FindClosestAnswer(
        point, [&](const auto& member) { return member.GetClosestPixel(point); });
}

CContourPixel CMultipleContourParts::GetClosestPixelInSector(CImagePoint point, int fromAngle, int toAngle) const
{
    return FindClosestAnswer(
        point, [&](const auto& member) { return member.GetClosestPixelInSector(point, fromAngle, toAngle); });
}

CContourPixel CMultipleContourParts::GetClosestPixelInDirection(CImagePoint point, int angle) const
{
    return FindClosestAnswer(
        point, [&](const auto& member) { return member.GetClosestPixelInDirection(point, angle); });
}

CContourPixel CMultipleContourParts::GetRayHit(CImagePoint point, int angle) const
{
    // Each member reports its own hit, and the one nearest to the point counts.
    return FindClosestAnswer(
        point, [&](const auto& member) { return member.GetRayHit(point, angle); });
}

CMultipleContourParts GetTopLevelContours(const CContourImage& image)
{
    return CollectContours(image.GetTopLevelContours());
}

CMultipleContourParts GetAllContours(const CContourImage& image)
{
    return CollectContours(image.GetContours());
}

CMultipleContourParts GetInnerContours(const CContour& contour)
{
    return CollectContours(contour.GetChildren());
}

CMultipleContourParts GetNestedContours(const CContour& contour)
{
    return CollectContours(contour.GetDescendants());
}

} // namespace Kestrel
