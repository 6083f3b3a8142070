// The measures that D-features take in a window of a character image. Each gives 0 to 30.
#pragma once

#include "Images/Rle/RLEImage.h"

#include <optional>

namespace Kestrel {

// At least two scan lines, rows or columns, of which the part [from, to) is looked at.
struct CScanWindow {
    const CRLERun* lines = nullptr;
    int count = 0;
    int from = 0;
    int to = 0;

    int Length() const { return to - from; }
    static CScanWindow OfRows(const CRLEImage& image, const CRect& window);
    static CScanWindow OfColumns(const CRLEImage& transposedImage, const CRect& window);
};

// The end of the scan lines from which the outline is seen: left or top, and right or bottom.
enum class ProfileEnd { Near, Far };
// Pattern files store these values.
enum class WindowSide : uint8_t { Left, Top, Right, Bottom };

int MeasureDensity(const CScanWindow& window);
// The longest stretch of scan lines without black.
int MeasureEmptyBand(const CScanWindow& window);
// The most black on one scan line, against the length that the window's own proportions give a line.
int MeasureLongestRun(const CScanWindow& window, int unitsAlong, int unitsAcross);
// High when the black lies near the first lines.
int MeasureCentreOfMass(const CScanWindow& window);

int MeasureConcavity(const CScanWindow& window, ProfileEnd end);
int MeasureConvexity(const CScanWindow& window, ProfileEnd end);
// 15 for an outline that runs straight across the lines.
int MeasureSlope(const CScanWindow& window, ProfileEnd end);
// From 15 up.
int MeasureMaxStep(const CScanWindow& window, ProfileEnd end);
// The steps of the outline at which the outermost runs of neighbouring lines do not touch.
int MeasureBreaks(const CScanWindow& window, ProfileEnd end);

// How strongly row and column of the black pixels go together. Nothing for a window without black.
std::optional<int> MeasureSkew(const CRLEImage& image, const CRect& window);
// How deep a black region that enters from one side reaches while it is closed on both flanks.
int MeasureBay(CRLEImage image, WindowSide side);
// The white that is enclosed, or becomes so as the black grows.
int MeasureHoles(const CRLEImage& image, const CRect& window);

} // namespace Kestrel
