#include "Layout/Picture/Rulings.h"

#include "Layout/Median.h"

#include <algorithm>
#include <array>

namespace Kestrel {

namespace {

// The streak of a dirty scanner down the page, with what it touches of every line, or a rule with the words on it.
bool IsLoneRule(const CBlob& blob, int letterSize, bool isAmongIdeographs)
{
    const auto [shorter, longer] = std::minmax({ blob.Width(), blob.Height() });
    return !isAmongIdeographs && shorter > letterSize && longer >= 8 * shorter;
}

// A box to be ticked, or the frame around a narrow cell: its sides are straight and hold all its ink.
bool IsFrame(const CBlob& blob, int letterSize)
{
    constexpr double LeastHole = 0.45;
    const auto [shorter, longer] = std::minmax({ blob.Width(), blob.Height() });
    const bool isBox = 4 * shorter > 3 * letterSize && 7 * shorter > 6 * longer;
    if ((!isBox && shorter < 2 * letterSize) || blob.Fill() > 0.5)
        return false;
    const int corner = std::max(std::min(letterSize, shorter) / 8, 2);
    // Those of a round letter are white.
    for (const int left : { 0, blob.Width() - corner })
        for (const int top : { 0, blob.Height() - corner })
            if (CountInk(Clip(blob.pixels, { left, top, left + corner, top + corner })) == 0)
                return false;
    const int side = std::min(letterSize, shorter) / 3;
    const CRect inside(side, side, blob.Width() - side, blob.Height() - side);
    return CountInk(Clip(blob.pixels, inside)) < 0.05 * blob.ink
           && CountInk(Own(pixHolesByFilling(blob.pixels.get(), 4))) > LeastHole * blob.Width() * blob.Height();
}

// Whether the straight strokes of a piece form a box of this size, judged by its upper side.
bool HasTopOfBox(const CPix& pixels, int size)
{
    const CPix strokes = Open(pixels, 3 * size / 4, 1);
    Paint(strokes, Open(pixels, 1, 3 * size / 4), 0, 0);
    const CRect box = MakeBlob(strokes, {}).scanBox;
    if (6 * std::max(std::abs(box.Width() - size), std::abs(box.Height() - size)) > size)
        return false;
    const int depth = size / 8 + 1;
    const CPix side = Clip(pixels, { box.left, box.top, box.right, box.top + depth });
    pixDilateBrick(side.get(), side.get(), 1, 2 * depth);
    return 10 * CountInk(side) > 9 * depth * box.Width();
}

// The boxes that look like the empty ones but for the mark in them, which may reach beyond their sides.
void RemoveTickedBoxes(std::vector<CBlob>& blobs, std::span<const CRect> emptyBoxes)
{
    if (emptyBoxes.empty())
        return;
    const int size = Median(emptyBoxes, &CRect::Width);
    const auto isTickedBox = [&](const CBlob& blob) {
        const auto [shorter, longer] = std::minmax({ blob.Width(), blob.Height() });
        if (6 * shorter < 5 * size || longer > 2 * size)
            return false;
        CPix pixels = blob.pixels;
        int sides = 0;
        for (; sides < 4 && HasTopOfBox(pixels, size); ++sides)
            pixels = Own(pixRotate90(pixels.get(), 1));
        return sides == 4;
    };
    std::erase_if(blobs, isTickedBox);
}

// The strokes of the blob if it is mostly long, thin and straight ones; else null.
CPix SelectRules(const CBlob& blob, int letterSize, bool isAmongIdeographs)
{
    const auto [shorter, longer] = std::minmax({ blob.Width(), blob.Height() });
    const bool isLone = IsLoneRule(blob, letterSize, isAmongIdeographs);
    if (!isLone && (longer < 8 * letterSize || (shorter < 3 * letterSize && !isAmongIdeographs) || blob.Fill() > 0.2))
        return nullptr;
    const CPix rules = Open(blob.pixels, (isAmongIdeographs ? 6 : 2) * letterSize, 1);
    Paint(rules, Open(blob.pixels, 1, 5 * letterSize / 2), 0, 0);
    const int thick = letterSize / 2 + 1;
    const bool isRuling = CountInk(rules) > (isAmongIdeographs || isLone ? 0.2 : 0.7) * blob.ink
                          && CountInk(Own(pixErodeBrick(nullptr, rules.get(), thick, thick))) < 0.01 * blob.ink;
    return isRuling ? rules : nullptr;
}

// The ink of a lone rule that belongs to letters on both sides of it.
CPix FindCrossings(const CPix& rule, const CPix& letters, bool isUpright)
{
    const int reach = CountInk(rule) / std::max(WidthOf(rule), HeightOf(rule)) + 2;
    const CPix bridged = Own(pixCloseSafeBrick(nullptr, letters.get(), isUpright ? reach : 1, isUpright ? 1 : reach));
    return Own(pixAnd(nullptr, bridged.get(), rule.get()));
}

// Letters that merely hang from a rule have kept their line, and lose more by being cut off.
bool HangsFromRule(const CPix& letters, const CPix& rule)
{
    const int pastRaggedEdge = 2 * CountInk(rule) / WidthOf(rule) + 2;
    const auto countBeside = [&](int shift) {
        const CPix moved = Own(pixTranslate(nullptr, rule.get(), 0, shift, L_BRING_IN_WHITE));
        return CountInk(Own(pixAnd(nullptr, moved.get(), letters.get())));
    };
    return countBeside(pastRaggedEdge) > 2 * countBeside(-pastRaggedEdge);
}

// The thin blobs that follow one another in a straight row, in coordinates that make the row level.
struct CDashRow {
    std::vector<size_t> blobs;
    CRect box;
    int inkLength = 0;
};

std::vector<CDashRow> FindDashRows(std::span<const CRect> boxes, int maxThickness, int maxGap, int letterSize)
{
    constexpr size_t MinDashes = 4;
    constexpr int MinLength = 6; // letter sizes
    std::vector<size_t> dashes;
    for (size_t index = 0; index < boxes.size(); ++index)
        if (boxes[index].Height() <= maxThickness + boxes[index].Width() / 50)
            dashes.push_back(index);
    std::ranges::stable_sort(dashes, {}, [&](size_t index) { return boxes[index].left; });

    std::vector<CDashRow> rows;
    std::vector<size_t> open;
    for (const size_t index : dashes) {
        const CRect& dash = boxes[index];
        std::erase_if(open, [&](size_t row) { return dash.left - rows[row].box.right > maxGap; });
        auto next = std::ranges::find_if(open, [&](size_t row) {
            const CRect& last = boxes[rows[row].blobs.back()];
            return Overlap(dash.top, dash.bottom, last.top, last.bottom) >= 0;
        });
        if (next == open.end()) {
            next = open.insert(next, rows.size());
            rows.emplace_back();
        }
        CDashRow& row = rows[*next];
        row.blobs.push_back(index);
        row.box |= dash;
        row.inkLength += dash.Width();
    }
    std::erase_if(rows, [&](const CDashRow& row) {
        return row.blobs.size() < MinDashes || row.box.Width() <= MinLength * letterSize
               || row.inkLength <= 0.35 * row.box.Width();
    });
    return rows;
}

// Leaders and dashes have letters before or behind them on their line, and the stems of a column of letters close by.
bool StandsInText(const CDashRow& row, bool isUpright, std::span<const CRect> boxes, int letterSize)
{
    const int first = boxes[row.blobs.front()].top;
    const int last = boxes[row.blobs.back()].top;
    const CRect before(row.box.left - 2 * letterSize, first, row.box.left, first + 1);
    const CRect after(row.box.right, last, row.box.right + 2 * letterSize, last + 1);
    const CRect around = row.box.Inflated(0, letterSize / 3);
    return std::ranges::any_of(boxes, [&](const CRect& box) {
        return box.Height() > 0.6 * letterSize && box.Height() < 2 * letterSize && box.Width() > 0.2 * letterSize
               && (isUpright ? box.Intersects(around) : box.Intersects(before) || box.Intersects(after));
    });
}

// Beside heavy print, the gray rules of a table may be too pale, and fall into pieces.
bool IsPieceOfRule(const CRect& box, const CRules& rules, int letterSize)
{
    const auto continues = [&](const CRect& rule) {
        return 2 * rule.Width() < letterSize && box.left >= rule.left - 1 && box.right <= rule.right + 1
               && Overlap(box.top, box.bottom, rule.top, rule.bottom) > -4 * letterSize;
    };
    const auto isAbove = [&](const CRect& rule) { return rule.bottom <= box.top + 1 && rule.left <= box.left; };
    const auto isBelow = [&](const CRect& rule) { return rule.top >= box.bottom - 1 && rule.right >= box.right; };
    return std::ranges::any_of(rules.upright, continues) && std::ranges::any_of(rules.level, isAbove)
           && std::ranges::any_of(rules.level, isBelow);
}

} // namespace

CRules FindRules(std::span<const CBlob> blobs, double slope, int letterSize)
{
    CRules rules;
    for (const CBlob& blob : blobs) {
        if (blob.Width() < 8 * letterSize || (blob.Height() > letterSize && blob.Fill() > 0.2))
            continue;
        // Returns how many there are.
        const auto addStrokes = [&](int width, int height, std::vector<CRect>& boxes) {
            std::vector<CBlob> strokes = FindBlobs(Open(blob.pixels, width, height));
            for (CBlob& stroke : strokes)
                boxes.push_back(Level(stroke.box.Shifted(blob.scanBox.left, blob.scanBox.top), slope));
            return strokes.size();
        };
        const size_t level = addStrokes(2 * letterSize, 1, rules.level);
        const size_t upright = addStrokes(1, 5 * letterSize / 2, rules.upright);
        if (level >= 2 && upright >= 2)
            rules.frames.push_back(blob.box);
    }
    return rules;
}

void RemoveBrokenRules(std::vector<CBlob>& blobs, CRules& rules, int letterSize)
{
    std::array<std::vector<CRect>, 2> boxes; // the upright rows are laid level
    for (const CBlob& blob : blobs) {
        boxes[0].push_back(blob.box);
        boxes[1].emplace_back(blob.box.top, blob.box.left, blob.box.bottom, blob.box.right);
    }
    const std::array rows{ FindDashRows(boxes[0], letterSize / 4 + 1, letterSize, letterSize),
                           FindDashRows(boxes[1], letterSize / 3 + 1, 3 * letterSize / 4, letterSize) };
    std::vector<bool> isRule(blobs.size());
    for (size_t index = 0; index < blobs.size(); ++index) {
        const auto touchesRow = [&](int direction) {
            const CRect reach = boxes[direction][index].Inflated(letterSize / 2, 0);
            return reach.Width() < 5 * letterSize / 2 && std::ranges::any_of(rows[direction], [&](const CDashRow& row) {
                       return row.box.Intersects(reach);
                   });
        };
        // The corner of a dashed frame.
        isRule[index] = (touchesRow(0) && touchesRow(1)) || IsPieceOfRule(blobs[index].box, rules, letterSize);
        if (isRule[index])
            boxes[0][index] = boxes[1][index] = {};
    }
    for (const bool isUpright : { false, true }) {
        for (const CDashRow& row : rows[isUpright]) {
            if (StandsInText(row, isUpright, boxes[isUpright], letterSize))
                continue;
            for (const size_t index : row.blobs)
                isRule[index] = true;
            if (isUpright)
                rules.cuts.emplace_back(row.box.top, row.box.left, row.box.bottom, row.box.right);
        }
    }
    std::erase_if(blobs, [&](const CBlob& blob) { return isRule[&blob - blobs.data()]; });
}

void DissolveRulings(std::vector<CBlob>& blobs, int letterSize, bool isAmongIdeographs)
{
    const int maxRaggedEdge = std::max(2, letterSize / 10);
    std::vector<CBlob> freed;
    std::vector<CRect> boxes;
    std::erase_if(blobs, [&](const CBlob& blob) {
        if (!isAmongIdeographs && IsFrame(blob, letterSize)) {
            if (std::max(blob.Width(), blob.Height()) < 3 * letterSize)
                boxes.push_back(blob.scanBox);
            return true;
        }
        const CPix rules = SelectRules(blob, letterSize, isAmongIdeographs);
        if (!rules)
            return false;
        const bool isUpright = blob.Height() > blob.Width();
        const CPix rest = Own(pixSubtract(nullptr, blob.pixels.get(), rules.get()));
        const bool isLone = IsLoneRule(blob, letterSize, isAmongIdeographs);
        if (isLone && !isUpright && HangsFromRule(rest, rules))
            return false;
        if (isLone)
            Paint(rest, FindCrossings(rules, rest, isUpright), 0, 0);
        for (CBlob& part : FindBlobs(rest)) {
            const int breadth = isUpright ? part.Width() : part.Height();
            const bool isRoundCorner = !isLone
                                       && std::min(part.box.left, blob.Width() - part.box.right) < letterSize / 4
                                       && std::min(part.box.top, blob.Height() - part.box.bottom) < letterSize / 4;
            if (!isRoundCorner && std::min(part.Width(), part.Height()) > maxRaggedEdge
                && (!isLone || 3 * breadth > letterSize)) {
                part.box = part.scanBox = part.box.Shifted(blob.scanBox.left, blob.scanBox.top);
                freed.push_back(std::move(part));
            }
        }
        return true;
    });
    RemoveTickedBoxes(blobs, boxes);
    blobs.insert(blobs.end(), freed.begin(), freed.end());
}

} // namespace Kestrel
