#include "Layout/Lines/LineInk.h"

#include <algorithm>
#include <map>

namespace Kestrel {

namespace {

// In x-heights. Any mark is wider than an i, and the recognizer does not cut beside that.
constexpr double NarrowestLetter = 0.7;

bool IsMark(const CBlob& blob, const CScanLine& line)
{
    return line.base.Under(blob) - blob.scanBox.bottom >= line.xHeight;
}

// The index of the letter that most of the mark stands over.
std::optional<size_t> FindLetter(const CBlob& mark, std::span<const CBlob> ink, double xHeight)
{
    std::optional<size_t> owner;
    double share = mark.Width() / 2.0;
    for (size_t index = 0; index < ink.size(); ++index) {
        const CRect& letter = ink[index].scanBox;
        const double overlap = Overlap(mark.scanBox.left, mark.scanBox.right, letter.left, letter.right);
        if (letter.top + 1 >= mark.scanBox.bottom && 2 * letter.Height() > xHeight && overlap > share) {
            owner = index;
            share = overlap;
        }
    }
    return owner;
}

} // namespace

void MoveMarksOverLetters(CScanLine& line)
{
    // The marks of a letter move together, as their places tell an acute from a hook.
    std::map<size_t, std::vector<CBlob*>> marks;
    for (CBlob& blob : line.ink)
        if (const auto letter = IsMark(blob, line) ? FindLetter(blob, line.ink, line.xHeight) : std::nullopt)
            marks[*letter].push_back(&blob);
    for (const auto& [index, group] : marks) {
        const CRect letter = line.ink[index].scanBox;
        CRect extent;
        for (const CBlob* mark : group)
            extent |= mark->scanBox;
        if (letter.Width() < std::max<double>(extent.Width(), NarrowestLetter * line.xHeight))
            continue;
        const int shift = std::clamp(0, letter.left - extent.left, letter.right - extent.right);
        for (CBlob* mark : group) {
            mark->scanBox = mark->scanBox.Shifted(shift, 0);
            mark->box = mark->box.Shifted(shift, 0);
        }
    }
}

} // namespace Kestrel
