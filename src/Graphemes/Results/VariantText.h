// A variant as one line for logs: its grapheme, the patterns that won, and every quality that it carries, such as
// "a/o3(80, o70:120)". The text is UTF-8 and for people; nothing parses it.
#pragma once

#include "Graphemes/Results/RecVariant.h"

#include <string>

namespace Kestrel {

std::string GetDescription(const CRecVariant& variant);
std::string GetPatternIdsText(const CRecVariant& variant);
std::string GetQualitiesText(const CRecVariant& variant);
std::string GetStructuralText(std::uint8_t probableGroups, GridId grid, StructuralVerdict verdict);

} // namespace Kestrel
