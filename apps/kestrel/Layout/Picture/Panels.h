// Colored panels: the headings of tables and the bands of slides and leaflets.
#pragma once

#include "Layout/Ink/Blob.h"

namespace Kestrel {

// The pieces of ink that are solid but for their print, and the panels that the rules of a table join to larger ones.
std::vector<CBlob> FindPanels(std::span<const CBlob> pieces, const CPix& bilevel);

// The first and the last black row of a column.
std::pair<int, int> FindEdges(const CPix& bilevel, int x);

// That of the panel itself: on a page that lies at an angle its box is higher.
int MeasureLevelHeight(const CBlob& panel);

// Whether a panel, given with its print, has straight or round sides. Words that run together with their underline
// enclose white too, but their ascenders stick out.
bool HasEvenRim(const CBlob& area);

// Whether a panel, given with its print, holds a word or a number that is too short to tell by how it lines up. The
// hole of a letter is not in its middle, or solid.
bool IsBadge(std::span<const CBlob> print, const CBlob& panel);

// The picture with the print on such panels, light or dark, as black on white.
CPix FlattenPanels(const CPix& gray);

} // namespace Kestrel
