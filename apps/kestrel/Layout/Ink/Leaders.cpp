#include "Layout/Ink/Leaders.h"

#include "Layout/Ink/Chain.h"

namespace Kestrel {

std::vector<CBlob> FindLeaders(std::span<const CBlob> blobs, int letterSize)
{
    constexpr int MinDots = 5; // an ellipsis has fewer
    constexpr double MaxDotGap = 10;
    constexpr int MinReach = 6;
    CBlobList dots;
    CBlobList letters;
    for (const CBlob& blob : blobs)
        if (5 * std::max(blob.Width(), blob.Height()) <= 2 * letterSize)
            dots.push_back(&blob);
        else if (2 * blob.Height() > letterSize)
            letters.push_back(&blob);
    const auto leftOf = [](const CBlob* letter) { return letter->box.left; };
    std::ranges::sort(letters, {}, leftOf);

    std::vector<CBlob> leaders;
    for (const CChain& dotted : LinkLetters(std::move(dots), MaxDotGap)) {
        if (dotted.Count() < MinDots)
            continue;
        CBlob leader;
        for (const CBlob* dot : dotted.letters) {
            leader.box |= dot->box;
            leader.scanBox |= dot->scanBox;
        }
        // As high as a letter, so that it links with those beside it. Where letters stand over it, it is a dotted rule.
        leader.box.top = leader.box.bottom - 3 * letterSize / 2;
        const auto isOnRow = [&](const CBlob* letter) {
            return 2 * Overlap(letter->box.top, letter->box.bottom, leader.box.top, leader.box.bottom) > letterSize;
        };
        // The longer the row of dots, the further it leads. The halftone of a picture has short ones.
        const int end = leader.box.right + std::max(MinReach * letterSize, leader.box.Width());
        const auto reach = std::ranges::upper_bound(letters, end, {}, leftOf);
        const auto number =
            std::find_if(std::ranges::lower_bound(letters, leader.box.left, {}, leftOf), reach, isOnRow);
        if (number == reach || (*number)->box.left < leader.box.right)
            continue;
        leader.box.left -= letterSize;
        leader.box.right = (*number)->box.left;
        leader.pixels = Own(pixCreate(leader.Width(), leader.Height(), 1));
        leaders.push_back(std::move(leader));
    }
    return leaders;
}

} // namespace Kestrel
