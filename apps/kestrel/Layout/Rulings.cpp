/*
 * Takes apart frames and table grids: a blob that consists mostly of long, thin strokes is
 * removed, and what is left of it without them comes back as separate blobs.
 */
#include "Layout/Rulings.h"

namespace Kestrel {

namespace {

// The strokes of the blob if it is mostly long, thin and straight ones; else null.
CPix FindRules(const CBlob& blob, int letterSize)
{
    const auto [shorter, longer] = std::minmax({ blob.Width(), blob.Height() });
    if (longer < 8 * letterSize || shorter < 3 * letterSize || blob.Fill() > 0.2)
        return nullptr;
    // Unbroken runs of 2 letters across or 2.5 down count as strokes: 40 and 50 pixels for letters
    // of 20.
    const CPix rules = Own(pixOpenBrick(nullptr, blob.pixels.get(), 2 * letterSize, 1));
    Paint(rules, Own(pixOpenBrick(nullptr, blob.pixels.get(), 1, 5 * letterSize / 2)), 0, 0);
    // For letters of 20 pixels, a square of 11 must fit almost nowhere in the strokes, which
    // excludes solid black.
    const int thick = letterSize / 2 + 1;
    const bool isRuling = CountInk(rules) > 0.7 * blob.ink
                          && CountInk(Own(pixErodeBrick(nullptr, rules.get(), thick, thick))) < 0.01 * blob.ink;
    return isRuling ? rules : nullptr;
}

} // namespace

void DissolveRulings(std::vector<CBlob>& blobs, int letterSize)
{
    constexpr int MaxRaggedEdge = 2;
    std::vector<CBlob> freed;
    std::erase_if(blobs, [&](const CBlob& blob) {
        const CPix rules = FindRules(blob, letterSize);
        if (!rules)
            return false;
        for (CBlob& part : FindBlobs(Own(pixSubtract(nullptr, blob.pixels.get(), rules.get())))) {
            // Slivers of up to 2 pixels are rough edges of the strokes and vanish with them.
            if (std::min(part.Width(), part.Height()) > MaxRaggedEdge) {
                part.box = part.scanBox = part.box.Shifted(blob.scanBox.left, blob.scanBox.top);
                freed.push_back(std::move(part));
            }
        }
        return true;
    });
    blobs.insert(blobs.end(), freed.begin(), freed.end());
}

} // namespace Kestrel
