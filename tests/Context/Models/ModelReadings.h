// What one kind of word model makes of a written word, before any reading is compared with another.
#pragma once

#include "Context/Models/Model.h"
#include "Support/Context/WrittenLine.h"

#include <string>

namespace Kestrel {

// Of the first word of the line.
CVariantList CollectReadings(const CWrittenLine& line, ModelClass modelClass);

// The distinct readings, sorted, with blanks between them. The word proper stands in ‹›, unless it is all there is; the
// alternatives of an ambiguous letter stand in []. In the notation, the cells after a ^ are superscripts.
std::string DescribeReadings(CContextStage& stage, ModelClass modelClass, std::string notation,
                             TextTypes textType = {});

} // namespace Kestrel
