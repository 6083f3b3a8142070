/*
 * Places European letters in a line that is measured by its ideographs. A guess takes base line
 * and x-height as fixed shares of the ideographs; measuring corrects a given guess from the boxes
 * of letters and returns it unchanged where they show too little. The view of a cell applies the
 * guess alone, to a copy of the cell's metric image that is cached with the cell. Rows count
 * downwards, so a larger bottom lies lower.
 */
#include "Cjk/Unified/EuropeanView.h"

#include "Platform/Vsk/Arithmetic.h"

#include <algorithm>
#include <iterator>

namespace Kestrel {

namespace {

// In percent of the height of an ideograph.
constexpr int BaseLineRise = 10;
constexpr int XHeightPercent = 55;
// In percent of the height of a capital.
constexpr int SmallPerCapital = 71;

// The middle of the values that lie closest together; of two such groups, the lower.
int FindCommonest(std::vector<int> values, int spread)
{
    // The values must not be empty, as the middle is read without a check. With 10, 11, 12, 20, 21
    // and a spread of 1 three pairs tie, the first is kept, and the result is 11.
    std::ranges::sort(values);
    std::span<const int> best;
    for (auto first = values.begin(); first != values.end(); ++first)
        if (const auto end = std::upper_bound(first, values.end(), *first + spread); end - first > std::ssize(best))
            best = { first, end };
    return best[best.size() / 2];
}

struct CEuropeanView {
    Vsk::CPtr<CRecognizerImage> image;
};

} // namespace

CEuropeanMetrics GuessEuropeanMetrics(int ideographBottom, int ideographHeight)
{
    return { ideographBottom - Vsk::RoundDivide(BaseLineRise * ideographHeight, 100),
             std::max(1, Vsk::RoundDivide(XHeightPercent * ideographHeight, 100)) };
}

CEuropeanMetrics MeasureEuropeanMetrics(std::span<const CRect> boxes, CEuropeanMetrics guess)
{
    const int tolerance = std::max(1, guess.xHeight / 12);
    // Brackets are taller than any letter.
    const auto isLetter = [&](const CRect& box) {
        // For an x-height of 20 a box must be at least 12 high, and from a height of 32 on also
        // wider than 10.
        return 5 * box.Height() >= 3 * guess.xHeight
               && (5 * box.Height() < 8 * guess.xHeight || 2 * box.Width() > guess.xHeight);
    };
    std::vector<CRect> letters;
    std::ranges::copy_if(boxes, std::back_inserter(letters), isLetter);
    std::vector<int> bottoms;
    for (const CRect& box : letters)
        bottoms.push_back(box.bottom);
    if (bottoms.empty())
        return guess;
    // With a guessed base line of 100 and an x-height of 20, bottoms 101, 106, 106 give 106, more
    // than 4 rows too low, so 101 is taken. Were all three 106, the guess of 100 would stand.
    int baseLine = FindCommonest(bottoms, tolerance);
    // A few letters may all hang.
    if (bottoms.size() < 5 && baseLine > guess.baseLine + guess.xHeight / 5)
        baseLine = std::max(std::ranges::min(bottoms), guess.baseLine) > guess.baseLine + guess.xHeight / 5
                       ? guess.baseLine
                       : std::ranges::min(bottoms);

    std::vector<int> heights;
    // Heights run from the base line up, so a tail below it adds nothing.
    for (const CRect& box : letters)
        if (box.bottom >= baseLine - tolerance && 5 * (baseLine - box.top) >= 3 * guess.xHeight)
            heights.push_back(baseLine - box.top);
    if (heights.empty())
        return guess;
    const int tallest = std::ranges::max(heights);
    std::vector<int> small = heights;
    // Heights 20, 20, 28, 28 show both sizes: 20 is under 84 percent of 28 and becomes the
    // x-height.
    std::erase_if(small, [&](int height) { return 100 * height > 84 * tallest; });
    if (!small.empty() && 10 * small.size() >= heights.size())
        return { baseLine, FindCommonest(small, tolerance) };
    const int usual = FindCommonest(heights, tolerance);
    // With one size only, 28 against a guess of 20 exceeds 114 percent, so these are capitals and
    // the x-height is 71 percent of 28, or 20.
    const bool areCapitals = 100 * usual > 114 * guess.xHeight;
    return { baseLine, areCapitals ? Vsk::RoundDivide(SmallPerCapital * usual, 100) : usual };
}

const CRecognizerImage& GetEuropeanView(const CRecognizerImage& cell)
{
    const auto build = [&] {
        CMetricImage image = cell.GetMetricImage();
        const CEuropeanMetrics metrics = GuessEuropeanMetrics(image.baseLineOffset, image.xHeight);
        // A letter that stands upright in a column has no neighbour to share a base line with.
        image.baseLineOffset = image.lineGeometry.isVerticalLine ? image.Height() : metrics.baseLine;
        image.xHeight = metrics.xHeight;
        return CEuropeanView{ Vsk::MakeObject<CRecognizerImage>(std::move(image)) };
    };
    return *cell.Cached<CEuropeanView>(build).image;
}

} // namespace Kestrel
