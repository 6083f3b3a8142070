/*
 * Mixes the proposals of two fake classifiers into one ranked result and compares it as text, each
 * grapheme name followed by its quality. The fakes vote 55 minus the distance, which keeps the
 * input scores easy to follow.
 */
#include "Recognizers/RecVariantsMixer.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

// Knows every grapheme: those that it proposes at evenly growing distances, and the rest at 60.
class CFakeSource final : public IMixerSource {
public:
    CFakeSource(VariantFlag classifier, std::string_view names, int distanceStep) : classifier_(classifier)
    {
        // The size is read before the insertion, so the first name gets distance 0, the second one
        // step, and so on.
        for (const GridId grid : MakeGridArray(names))
            candidates_.push_back({ distanceStep * static_cast<int>(candidates_.size()), CPatId(grid, 1) });
    }

    bool IsRaster() const override { return classifier_ == VariantFlag::GeneralRaster; }
    CClassifierPlacement GetPlacement() const override { return CClassifierPlacement(classifier_); }
    std::span<const CCandidate> GetCandidates() const override { return candidates_; }
    CPercentPair GetVoteValue(const CCandidate& candidate) const override
    {
        return { static_cast<int8_t>(55 - candidate.distance), static_cast<uint8_t>(candidate.distance) };
    }
    std::optional<CCandidate> FindBestPattern(GridId grid) const override { return CCandidate{ 60, CPatId(grid, 2) }; }

private:
    VariantFlag classifier_;
    std::vector<CCandidate> candidates_;
};

std::string Mix(CRecResult result, const CFakeSource& universal, const CFakeSource& raster)
{
    const IMixerSource* const sources[] = { &universal, &raster };
    MixVariants(result, sources, 4);
    std::string text;
    for (const CRecVariant& variant : result) {
        // A variant that is not rotated must end with the flags of both sources, even one that
        // neither proposed, such as n in the first test.
        EXPECT_EQ(variant.flags.HasAll({ VariantFlag::Cjk, VariantFlag::GeneralRaster }),
                  !variant.Has(VariantFlag::Rotated));
        text += (text.empty() ? "" : " ") + GetGridNameUtf8(variant.grid) + std::to_string(variant.quality);
    }
    return text;
}

TEST(VariantsMixer, CombinesTheScoresAndLeavesUnvotedVariantsTheirQuality)
{
    // The first source votes 55 for a and 49 for b, the second 55 for b, 40 for d and 25 for a.
    // The rotated a is not merged with the upright one and keeps its 20.
    const CRecResult before{ CRecVariant("n"_grid, 50), CRecVariant("a"_grid, 20, VariantFlag::Rotated) };
    EXPECT_EQ(Mix(before, { VariantFlag::Cjk, "a b", 6 }, { VariantFlag::GeneralRaster, "b d a", 15 }),
              "a52 b51 n50 d40 a20");
}

TEST(VariantsMixer, KeepsFewerVariantsTheFasterTheScoresFall)
{
    const auto mixWithStep = [](int step) {
        return Mix({}, { VariantFlag::Cjk, "a b d e f g h k", step }, { VariantFlag::GeneralRaster, "a", 0 });
    };
    // The raster source proposes only a, so the scores fall by one step each: steps of 1, 7 and 11
    // leave six, four and three variants.
    EXPECT_EQ(mixWithStep(1), "a55 b54 d53 e52 f51 g50");
    EXPECT_EQ(mixWithStep(7), "a55 b48 d41 e34");
    EXPECT_EQ(mixWithStep(11), "a55 b44 d33");
}

} // namespace
} // namespace Kestrel
