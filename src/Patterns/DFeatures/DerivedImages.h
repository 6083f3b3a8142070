// The windows of D-features on a cell, and the parts of the cell that some of them have read as cells of their own.
#pragma once

#include "Images/Cell/ImageInspectors.h"
#include "Patterns/DFeatures/DFeature.h"

namespace Kestrel {

// A feature's window in pixels of the inspected image; nothing when it is too small to measure.
std::optional<CRect> MapWindow(const IImageInspector& inspector, const CRecognizerImage& cell, const CRect& window);

// What lies in the feature's window or, for the kinds that look for a root, the root that is cut out there. Null when
// there is no ink. It is made once, and lives as long as the cell.
const CRecognizerImage* GetDerivedImage(const IImageInspector& inspector, const CRecognizerImage& cell,
                                        const CDFeature& feature);

} // namespace Kestrel
