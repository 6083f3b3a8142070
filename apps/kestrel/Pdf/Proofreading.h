// Corrects a recognized line by its text layer. The recognizer knows only the characters of its languages, and cannot
// tell I from l in every font; a font that has proved sound can.
#pragma once

#include "Pdf/CodeRecord.h"

namespace Kestrel {

// `runs` are those of the line from left to right, with its spaces.
void Proofread(CRecognizerTextLine& line, const CBlockLine& place, std::span<const CLayerRun> runs,
               const CTextLayer& layer, const CCodeRecord& codes);

} // namespace Kestrel
