// Spaces on a line with ideographs. The library closes up what stands near one, even the words of a European name, and
// draws the figures of several cells together. The size is that of an ideograph.
#pragma once

#include "Output/TextParts.h"

namespace Kestrel {

void PartIdeographCells(CRecognizerTextLine& line, int size);

void SettleIdeographSpaces(CRecognizerTextLine& line, int size);

} // namespace Kestrel
