#include "Layout/Picture/Rulings.h"

#include "Layout/Median.h"

#include <algorithm>
#include <optional>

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

// The letters on the rules that a blob mostly consists of. None if it does not.
std::optional<std::vector<CBlob>> PartFromRules(const CBlob& blob, int letterSize, bool isAmongIdeographs)
{
    const int maxRaggedEdge = std::max(2, letterSize / 10);
    const CPix rules = SelectRules(blob, letterSize, isAmongIdeographs);
    if (!rules)
        return std::nullopt;
    const bool isUpright = blob.Height() > blob.Width();
    const CPix rest = Own(pixSubtract(nullptr, blob.pixels.get(), rules.get()));
    const bool isLone = IsLoneRule(blob, letterSize, isAmongIdeographs);
    if (isLone && !isUpright && HangsFromRule(rest, rules))
        return std::nullopt;
    if (isLone)
        Paint(rest, FindCrossings(rules, rest, isUpright), 0, 0);
    std::vector<CBlob> letters = FindBlobs(rest);
    std::erase_if(letters, [&](const CBlob& part) {
        const int breadth = isUpright ? part.Width() : part.Height();
        const bool isRoundCorner = !isLone && std::min(part.box.left, blob.Width() - part.box.right) < letterSize / 4
                                   && std::min(part.box.top, blob.Height() - part.box.bottom) < letterSize / 4;
        return isRoundCorner || std::min(part.Width(), part.Height()) <= maxRaggedEdge
               || (isLone && 3 * breadth <= letterSize);
    });
    return letters;
}

// Of Arabic, whose letters are joined.
bool IsLongWord(const CBlob& blob, int letterSize)
{
    return blob.Width() > 5 * letterSize && 4 * blob.Height() > letterSize && blob.Height() < 2 * letterSize;
}

// The letters of an underlined Arabic word. The library looks for no underlines there, because the stroke that joins
// the letters is much like one. None if the word is not underlined.
std::optional<std::vector<CBlob>> PartFromUnderline(const CBlob& word, int letterSize)
{
    const CPix line = Open(word.pixels, 4 * letterSize, 1);
    const int thick = letterSize / 8 + 1;
    // The long strokes of a headline are thick and end with their letters.
    if (5 * MakeBlob(line, {}).scanBox.Width() < 4 * word.Width() || CountInk(line) <= 0.2 * word.ink
        || CountInk(Own(pixErodeBrick(nullptr, line.get(), thick, thick))) >= 0.01 * word.ink)
        return std::nullopt;
    const CPix rest = Own(pixSubtract(nullptr, word.pixels.get(), line.get()));
    Paint(rest, FindCrossings(line, rest, false), 0, 0);
    std::vector<CBlob> letters = FindBlobs(rest);
    // The smallest parts are what is left of the dots that the line ran through, which tell the letters apart.
    std::erase_if(letters, [](const CBlob& part) { return std::min(part.Width(), part.Height()) <= 1; });
    return letters;
}

// A dot, a dash or a crossing. What may be an l, a 1 or the bar of a timetable is none: a column may have one in every
// row.
bool MayBePieceOfRule(const CBlob& blob, int letterSize)
{
    const auto [shorter, longer] = std::minmax({ blob.Width(), blob.Height() });
    const bool isStem =
        4 * blob.Height() >= 3 * letterSize && blob.Height() < 3 * letterSize && blob.Width() < letterSize;
    return !isStem && longer < 6 * letterSize
           && (shorter <= letterSize / 4 + 1 || 4 * longer < 3 * letterSize
               || (longer > letterSize && blob.Fill() < 0.15));
}

// Leaders and dashes have letters before or behind them on their line, and the stems of a column of letters close by.
bool StandsInText(const CRect& rule, bool isUpright, std::span<const CRect> letters, int letterSize)
{
    const int reach = isUpright ? letterSize / 8 : 2 * letterSize;
    const CRect before(rule.left - reach, rule.top, isUpright ? rule.right : rule.left, rule.bottom);
    const CRect after(isUpright ? rule.left : rule.right, rule.top, rule.right + reach, rule.bottom);
    return std::ranges::any_of(
        letters, [&](const CRect& letter) { return letter.Intersects(before) || letter.Intersects(after); });
}

// What is thin and straight in the picture, once the gaps are closed.
CPix FindStraightRules(const CPix& ink, int gap, std::span<const CRect> letters, int letterSize)
{
    const CPix found = Own(pixCreateTemplate(ink.get()));
    // A table may have only two rows.
    const auto isLong = [&](int length, bool isUpright) { return length > (isUpright ? 4 : 6) * letterSize; };
    for (const bool isUpright : { false, true }) {
        const auto brick = [&](int length) { return isUpright ? std::pair(1, length) : std::pair(length, 1); };
        const auto [gapWidth, gapHeight] = brick(isUpright ? gap / 2 + 1 : gap);
        const CPix closed = gap > 1 ? Own(pixCloseCompBrickDwa(nullptr, ink.get(), gapWidth, gapHeight)) : ink;
        const auto [width, height] = brick(2 * letterSize);
        for (const CBlob& rule : FindBlobs(Open(closed, width, height))) {
            const auto [thickness, length] = std::minmax({ rule.Width(), rule.Height() });
            if (isLong(length, isUpright) && thickness <= letterSize / 4 + 1 + length / 50
                && !StandsInText(rule.box, isUpright, letters, letterSize))
                Paint(found, rule.pixels, rule.box.left, rule.box.top);
        }
    }
    return found;
}

// Beside heavy print, the gray rules of a table may be too pale, and fall into pieces.
bool IsPieceOfRule(const CRect& box, const CRules& rules, int letterSize)
{
    const auto continues = [&](const CRect& rule) {
        return 2 * rule.Width() < letterSize && box.left >= rule.left - 1 && box.right <= rule.right + 1
               && Overlap(box.top, box.bottom, rule.top, rule.bottom) > -4 * letterSize;
    };
    const auto isAround = [&](const CRect& frame) { return frame.Contains(box); };
    return std::ranges::any_of(rules.frames, isAround) && std::ranges::any_of(rules.upright, continues);
}

} // namespace

bool BlackenPaleRules(const CPix& even, const CPix& plain, const CPix& bilevel, std::span<const CBlob> blobs)
{
    constexpr int LetterSize = 16; // rules are told by their length alone, so a guess will do
    constexpr int MinContrast = 30;
    constexpr double MinPaleShare = 0.05;
    const auto isPartOfRule = [](const CBlob& blob) {
        const auto [shorter, longer] = std::minmax({ blob.Width(), blob.Height() });
        return longer > 3 * LetterSize && (shorter <= LetterSize / 4 + 1 || blob.Fill() < 0.25);
    };
    if (std::ranges::none_of(blobs, isPartOfRule))
        return false;
    const int lightest = std::max(FindShade(plain, nullptr, 0.8, 16) - MinContrast, 0);
    const CPix dark = Own(pixReduceRankBinary2(Binarize(plain, lightest).get(), 1, nullptr));
    const CPix rules = FindStraightRules(dark, 1, {}, LetterSize / 2);
    // By itself, a long pale stroke may be the edge of a page, and a small grid a part of a picture.
    for (const CBlob& grid : FindBlobs(rules)) {
        const auto [shorter, longer] = std::minmax({ grid.Width(), grid.Height() });
        if (shorter < LetterSize || longer < 10 * LetterSize)
            Erase(rules, grid.pixels, grid.box.left, grid.box.top);
    }
    const CPix print = Own(pixReduceRankBinary2(bilevel.get(), 1, nullptr));
    const CPix black = Own(pixDilateBrick(nullptr, print.get(), 3, 3));
    if (CountInk(Own(pixSubtract(nullptr, rules.get(), black.get()))) <= MinPaleShare * CountInk(rules))
        return false;
    pixSetMasked(even.get(), Own(pixExpandBinaryPower2(rules.get(), 2)).get(), 0);
    return true;
}

std::vector<CBlob> TakeOutBrokenRules(std::vector<CBlob>& blobs, const CRect& page, int letterSize)
{
    constexpr int MinPieces = 4;
    // At half the size, which is as good and takes a quarter of the time.
    const auto halve = [](const CRect& box) {
        return CRect(box.left / 2, box.top / 2, box.right / 2 + 1, box.bottom / 2 + 1);
    };
    const CPix ink = Own(pixCreate(page.right, page.bottom, 1));
    std::vector<CRect> pieces;
    std::vector<CRect> letters;
    for (const CBlob& blob : blobs)
        if (MayBePieceOfRule(blob, letterSize)) {
            Paint(ink, blob.pixels, blob.scanBox.left, blob.scanBox.top);
            pieces.push_back(halve(blob.scanBox));
        } else if (blob.Height() < 3 * letterSize) {
            letters.push_back(halve(blob.scanBox));
        }
    if (std::ssize(pieces) < MinPieces || page.Width() < 2)
        return {};
    const CPix coarse = Own(pixReduceRankBinary2(ink.get(), 1, nullptr));
    const CPix found = FindStraightRules(coarse, letterSize / 2, letters, letterSize / 2);
    for (const CBlob& rule : FindBlobs(found)) {
        const auto isPart = [&](const CRect& piece) { return piece.Intersects(rule.box); };
        if (std::ranges::count_if(pieces, isPart) < MinPieces) // the underlines of a few words
            Erase(found, rule.pixels, rule.box.left, rule.box.top);
    }
    if (CountInk(found) == 0)
        return {};
    const CPix rules = Own(pixExpandBinaryPower2(found.get(), 2));
    std::erase_if(blobs, [&](const CBlob& blob) {
        if (!MayBePieceOfRule(blob, letterSize))
            return false;
        const CPix rest = Own(pixCopy(nullptr, blob.pixels.get()));
        Erase(rest, rules, -blob.scanBox.left, -blob.scanBox.top);
        return 2 * CountInk(rest) < blob.ink;
    });
    return FindBlobs(rules);
}

CRules FindRules(std::span<const CBlob> blobs, std::span<const CBlob> brokenRules, double slope, int letterSize)
{
    CRules rules;
    for (const CBlob& rule : brokenRules)
        if (rule.Width() < letterSize)
            rules.cuts.push_back(rule.box);
    const auto add = [&](const CBlob& blob) {
        if (blob.Width() < 8 * letterSize || (blob.Height() > letterSize && blob.Fill() > 0.2))
            return;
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
    };
    std::ranges::for_each(blobs, add);
    std::ranges::for_each(brokenRules, add);
    return rules;
}

void DissolveRulings(std::vector<CBlob>& blobs, int letterSize, Lettering lettering)
{
    const bool isAmongIdeographs = lettering == Lettering::Ideographic;
    std::vector<CBlob> freed;
    std::vector<CRect> boxes;
    std::erase_if(blobs, [&](const CBlob& blob) {
        const bool mayBeLetter = lettering == Lettering::Square && blob.Height() < 2 * letterSize;
        if (!isAmongIdeographs && !mayBeLetter && IsFrame(blob, letterSize)) {
            if (std::max(blob.Width(), blob.Height()) < 3 * letterSize)
                boxes.push_back(blob.scanBox);
            return true;
        }
        std::optional<std::vector<CBlob>> letters = lettering == Lettering::Joined && IsLongWord(blob, letterSize)
                                                        ? PartFromUnderline(blob, letterSize)
                                                        : PartFromRules(blob, letterSize, isAmongIdeographs);
        if (!letters)
            return false;
        for (CBlob& letter : *letters) {
            letter.box = letter.scanBox = letter.box.Shifted(blob.scanBox.left, blob.scanBox.top);
            freed.push_back(std::move(letter));
        }
        return true;
    });
    RemoveTickedBoxes(blobs, boxes);
    blobs.insert(blobs.end(), freed.begin(), freed.end());
}

void RemovePiecesOfRules(std::vector<CBlob>& blobs, const CRules& rules, int letterSize)
{
    std::erase_if(
        blobs, [&](const CBlob& blob) { return IsPieceOfRule(blob.box, rules, letterSize); });
}

} // namespace Kestrel
