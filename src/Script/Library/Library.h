// The groups of rows that make up the function library, one to a file. A group may hold rows of any tables.
#pragma once

#include "Script/Runtime/FunctionSet.h"

namespace Kestrel::Qel {

// The language itself, and plain values.
CFunctionGroup GetConstructFunctions();
CFunctionGroup GetLogicFunctions();
CFunctionGroup GetIntegerFunctions();
CFunctionGroup GetNumberFunctions();
CFunctionGroup GetAngleFunctions();
CFunctionGroup GetCoordinateFunctions();

// Geometry.
CFunctionGroup GetPointFunctions();
CFunctionGroup GetRectFunctions();
CFunctionGroup GetSegmentFunctions();
CFunctionGroup GetLineFunctions();

// The ink of a cell.
CFunctionGroup GetContourPixelFunctions();
CFunctionGroup GetContourPartFunctions();
CFunctionGroup GetContourMeasureFunctions();
CFunctionGroup GetImageFunctions();
CFunctionGroup GetStickFunctions();
CFunctionGroup GetArcFunctions();

// What the caller of a procedure hands in.
CFunctionGroup GetContextFunctions();
CFunctionGroup GetVerdictFunctions();

} // namespace Kestrel::Qel
