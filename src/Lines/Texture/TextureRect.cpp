#include "Lines/Texture/TextureRect.h"

#include "Lines/Texture/Grains.h"

#include <numeric>

namespace Kestrel {

namespace {

constexpr int LongestScreenRun = 3;

// The evidence of texture along one axis.
class CTextureProfile {
public:
    CTextureProfile(int first, int last) : changes_(first, last) {}

    // Counts twice inside the stretch, and once for its own length on either side.
    void Add(int start, int end, int weight)
    {
        const int length = end - start;
        changes_.AddClamped(start - length, weight);
        changes_.AddClamped(start, weight);
        changes_.AddClamped(end, -weight);
        changes_.AddClamped(end + length, -weight);
    }

    void AddShortRunsOfRows(const CRLEImage& image)
    {
        for (const CRLERow& row : image.Rows()) {
            const auto count = std::count_if(row.begin(), row.end(), [&](CRLERun run) {
                return run.Length() <= LongestScreenRun && run.end < image.Width();
            });
            Add(changes_.Minimum() + row.y, changes_.Minimum() + row.y + 1, static_cast<int>(count));
        }
    }

    // Text has short runs too, so the profile of a screen has a floor of noise.
    std::pair<int, int> FindSpan(int margin, bool hasNoise) const
    {
        CHistogram profile = changes_;
        std::partial_sum(profile.Counters().begin(), profile.Counters().end(), profile.Counters().begin());
        const int first = profile.Minimum();
        const int last = profile.Maximum();
        const int total = profile.Total();
        if (total / 8 == 0)
            return { first, last };

        const int noise = hasNoise ? total / (6 * (last - first)) : 0;
        const int low = first + CountOutlying(profile, first, 1, margin, noise);
        const int high = last - CountOutlying(profile, last, -1, margin, noise);
        const int start = profile.FindFirstAbove(low, high, noise);
        return { start, profile.FindLastAbove(high, start, noise) };
    }

private:
    // The positions from one end up to the last wide gap before which lies less than an eighth of the evidence.
    static int CountOutlying(const CHistogram& profile, int end, int inwards, int margin, int noise)
    {
        const auto at = [&](int depth) { return profile.At(end + inwards * depth); };
        const int maxOutlyingMass = profile.Total() / 8;
        int depth = 0;
        int mass = 0;
        const auto skipWhile = [&](bool isDense) {
            for (; depth <= margin && (at(depth) > noise) == isDense; ++depth)
                mass += at(depth);
        };

        skipWhile(false);
        mass = 0;
        int outlying = depth;
        while (depth < margin) {
            skipWhile(true);
            const int gapStart = depth;
            skipWhile(false);
            // At the low end, the position that ends a gap counts with what lies on either side.
            if (inwards > 0)
                mass += at(depth);
            if (mass >= maxOutlyingMass)
                break;
            if (depth - gapStart >= margin / 8)
                outlying = depth;
        }
        return outlying;
    }

    CHistogram changes_;
};

} // namespace

CRect FitTextureRect(const CIndexedImage& image, const CLineObject& region, int margin)
{
    CTextureProfile columns(region.rect.left, region.rect.right);
    CTextureProfile rows(region.rect.top, region.rect.bottom);
    const bool isScreen = IsScreen(region.kind);
    if (isScreen) {
        const CRLEImage part = image.Crop(region.rect);
        rows.AddShortRunsOfRows(part);
        columns.AddShortRunsOfRows(part.Transpose());
    } else {
        for (const CConnectedArea& area : FindAreasInRect(image, region.rect, ConnectivityOf(region.kind))) {
            if (GrainLimitsOf(region).Admits(area)) {
                columns.Add(area.rect.left, area.rect.right, 1);
                rows.Add(area.rect.top, area.rect.bottom, 1);
            }
        }
    }
    const auto [left, right] = columns.FindSpan(margin, isScreen);
    const auto [top, bottom] = rows.FindSpan(margin, isScreen);
    return { left, top, right, bottom };
}

} // namespace Kestrel
