#include "Lines/Binarization/LineLevels.h"

#include "Graphemes/Languages/ActiveParams.h"

namespace Kestrel {

namespace {

// How far the thin and the bold level go beyond the light and the dark thresholds.
constexpr int LevelStep = 10;
// The hairlines of ideographs are far fainter than their stems.
constexpr int IdeographHairlineOffset = -55;

} // namespace

CLineLevels BinarizeLine(CGrayImage image, const CLineImageInfo& line, BinarizationMode mode, bool maySharpen)
{
    const CLanguageSwitches& languages = CurrentParams().languages;
    const bool isFull = mode == BinarizationMode::Full;
    const auto [gray, range, rows] = FindLineThresholds(std::move(image), line, mode, maySharpen);
    const int step = isFull || languages.cjk ? LevelStep : 0;
    const CRLEImage bold = languages.cjk
                               ? BinarizeByTwoThresholds(rows.dark, rows.normal, gray, IdeographHairlineOffset)
                               : BinarizeByThresholds(rows.dark, gray, -step);
    const CRLEImage thin = IntersectRLEImages(BinarizeByThresholds(rows.light, gray, step), bold);
    const CRLEImage main = IntersectRLEImages(BinarizeByThresholds(rows.normal, gray, languages.cjk ? -step : 0), bold);

    CLineLevels levels{
        { UniteRLEImages(main, thin), thin, bold, bold }, { rows.normal, rows.light, rows.dark, rows.dark }, gray, range
    };
    // Tone marks are small and faint, and the simple analysis keeps more of them.
    if (isFull && languages.vietnamese) {
        const CBinarization second = FindLineThresholds(gray, line, BinarizationMode::Simple, maySharpen);
        levels.images[SecondPassLevel] = BinarizeByThresholds(second.thresholds.normal, second.image);
        levels.thresholds[SecondPassLevel] = second.thresholds.normal;
        levels.binarizedImage = second.image;
    }
    return levels;
}

} // namespace Kestrel
