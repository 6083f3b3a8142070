#include "Lines/Filter/FuriganaDetector.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Images/Rle/RLEMorphology.h"
#include "Platform/Vsk/Arithmetic.h"

#include <algorithm>

namespace Kestrel {

namespace {

constexpr int MinImageSide = 12;

} // namespace

bool CFuriganaDetector::Detect()
{
    if (image_.IsNull() || std::min(image_.Width(), image_.Height()) < MinImageSide)
        return false;
    const std::vector<CHistogram> strips = CountRowsOfStrips();
    GroupStrips(strips, Side::Top);
    GroupStrips(strips, Side::Bottom);
    for (CGroup& group : groups_)
        RefineGroupEnds(group);
    return !groups_.empty();
}

// A strip is as wide as a character.
std::vector<CHistogram> CFuriganaDetector::CountRowsOfStrips() const
{
    const int h = line_.xHeight;
    std::vector<CHistogram> strips(Vsk::CeilDivide(image_.Width(), h), CHistogram(0, image_.Height()));
    for (const CRLERow& row : image_.Rows()) {
        for (const CRLERun run : row)
            for (int strip = run.start / h; strip * h < run.end; ++strip)
                strips[strip][row.y] += std::min<int>(run.end, (strip + 1) * h) - std::max<int>(run.start, strip * h);
    }
    return strips;
}

// A band has ink in the outer half of the room beside the characters, and an empty row parts it from them.
std::optional<CFuriganaDetector::CBand> CFuriganaDetector::FindBand(const CHistogram& rows, int strip, Side side) const
{
    const int height = image_.Height();
    CRect band(strip * line_.xHeight, 0, std::min((strip + 1) * line_.xHeight, image_.Width()), height);
    const bool isTop = side == Side::Top;
    const int edge = isTop ? line_.baseLine - line_.xHeight : line_.baseLine;
    if (edge <= 0 || edge >= height)
        return std::nullopt;

    const int halfway = (edge + (isTop ? 0 : height)) / 2;
    const int peak = isTop ? rows.FindMaxInRange(0, halfway) : rows.FindMaxInRange(halfway, height);
    const int textPeak = rows.FindMaxInRange(0, isTop ? height : halfway);
    const int faint = band.Width() / 8;
    if (rows[peak] == 0 || rows[textPeak] <= faint)
        return std::nullopt;

    for (int y = isTop ? edge - 1 : edge; isTop ? y >= peak : y < peak; y += isTop ? -1 : 1) {
        if (rows[y] == 0) {
            (isTop ? band.bottom : band.top) = y;
            return CBand{ band, rows[peak] > faint };
        }
    }
    return std::nullopt;
}

// The strips may cut through a thin kana such as い, which then hardly marks any; beside marked ones it counts too.
void CFuriganaDetector::GroupStrips(std::span<const CHistogram> strips, Side side)
{
    CGroup group;
    int markedCount = 0;
    for (int strip = 0; strip <= std::ssize(strips); ++strip) {
        if (const auto band = strip < std::ssize(strips) ? FindBand(strips[strip], strip, side) : std::nullopt) {
            group.push_back(band->rect);
            markedCount += band->isMarked;
            continue;
        }
        CGroup ended = std::exchange(group, {});
        if (std::exchange(markedCount, 0) >= MinMarkedStrips())
            groups_.push_back(std::move(ended));
    }
}

// The less the text is in such a script, the longer a band must be.
int CFuriganaDetector::MinMarkedStrips() const
{
    const CActiveParams& active = CurrentParams();
    if (CjkLanguages().Has(active.params.textLanguage.languages.front().id) || line_.flags.Has(LineFlag::VerticalCjk))
        return 1;
    return active.languages.cjk ? 2 : 3;
}

// The strips know nothing of the kana, so the ends of a group may cut through one.
void CFuriganaDetector::RefineGroupEnds(CGroup& group) const
{
    CRect& first = group.front();
    CRect& last = group.back();
    last.right = std::max(FindEmptyColumn(last.right, 1, last), last.left + 1);
    first.left = std::min(FindEmptyColumn(first.left, -1, first), first.right - 1);
}

// Outwards from x, past the kana of the group; else inwards, to the last whole one; x itself when there is no white.
int CFuriganaDetector::FindEmptyColumn(int x, int outwards, const CRect& band) const
{
    const int h = line_.xHeight;
    for (const int direction : { outwards, -outwards }) {
        const int white = direction == outwards ? h / 5 + 1 : 1;
        for (int distance = 0; distance <= (direction == outwards ? h : h / 2); ++distance) {
            const int column = x + direction * distance;
            const auto [left, right] = std::minmax({ column, column + direction * white });
            const CRect slice = CRect(left, band.top, right, band.bottom) & image_.Rect();
            if (slice.IsEmpty() || image_.GetBlackPixelCount(slice) == 0)
                return std::clamp(column, 0, image_.Width());
        }
    }
    return x;
}

CRLEImage CFuriganaDetector::BuildResult() const
{
    VSK_ASSERT(!groups_.empty());
    const CRLEImage blank = CRLEImage::Blank(image_.Width(), image_.Height());
    CRLEImage result = image_;
    for (const CGroup& group : groups_) {
        for (const CRect& band : group)
            if (!band.IsEmpty())
                result = PasteRect(blank, result, band);
    }
    return result;
}

} // namespace Kestrel
