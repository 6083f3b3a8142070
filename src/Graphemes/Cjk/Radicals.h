// The Kangxi radical under which each ideograph is filed.
#pragma once

#include "Graphemes/Graphemes.h"

namespace Kestrel {

struct CIdeographRadical {
    std::uint8_t radical = 0; // 1 to 214
    std::uint8_t furtherStrokes = 0;
};

// Nothing for a grapheme that is no ideograph.
std::optional<CIdeographRadical> FindRadical(GridId ideograph);
// 亻 and 人 are forms of the radical of 休.
bool IsFormOfRadical(GridId form, GridId ideograph);

} // namespace Kestrel
