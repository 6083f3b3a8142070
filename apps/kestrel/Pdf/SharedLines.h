// Whether two strings of a page share a line. Where they stand does not tell: the cells of a row and the lines of two
// columns look alike. The order in which they were painted does, since programs paint a table by its rows and a column
// by its lines.
#pragma once

#include "Pdf/LayerLines.h"

namespace Kestrel {

// Strings that touch are one line, unless they belong to two columns or cells. The line may have been drawn in several
// goes: font by font, or twice for a shadow.
void JoinTouching(std::vector<CLayerLine>& strings, std::span<const CRect> rulings);

// Far apart, strings are one line if they were painted one after the other, as the cells of a row are.
void JoinRows(std::vector<CLayerLine>& strings, std::span<const CRect> rulings);

// Numbers, prices and labels mean nothing without the text beside them, whenever they were painted. Browsers paint what
// floats beside a text before all of it, and what is placed by its coordinates after it.
void JoinStrayParts(std::vector<CLayerLine>& lines);

} // namespace Kestrel
