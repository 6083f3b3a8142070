// The settings that a host's training windows follow. They belong to the library, so that every host lists them.
#pragma once

#include "Platform/Vsk/Setup.h"

namespace Kestrel {

inline const Vsk::CCacheSetup<int> TrainingTrackerHandleSize("Kestrel\\Training", "TrainingTrackerHandleSize", 5);
inline const Vsk::CCacheSetup<int> TrainingTrackerColor("Kestrel\\Training", "TrainingTrackerColor", 0x00C000);
inline const Vsk::CCacheSetup<int> PatternImageBorderColor("Kestrel\\Training", "PatternImageBorderColor", 0xC0C0C0);
inline const Vsk::CCacheSetup<bool> PatternsIsReportView("Kestrel\\Training", "PatternsIsReportView", false);

} // namespace Kestrel
