// Colored panels: the headings of tables and the bands of slides and leaflets.
#pragma once

#include "Layout/Blob.h"

namespace Kestrel {

// The piece of ink if it is solid but for its print, or else the panels that the rules of a table join to it.
std::vector<CBlob> FindPanels(const CBlob& piece);

// That of the panel itself: on a page that lies at an angle its box is higher.
int MeasureLevelHeight(const CBlob& panel);

// Whether one or two figures stand on a panel, as on the badges of bus lines. Chance makes no text of so few.
bool IsBadge(std::span<const CBlob> print, const CRect& panel);

// The picture with the print on such panels, light or dark, as black on white. Black panels are left as they are.
CPix FlattenPanels(const CPix& gray);

} // namespace Kestrel
