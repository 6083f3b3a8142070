// Frames, the grids of tables, and streaks down the page.
#pragma once

#include "Layout/Ink/Blob.h"

namespace Kestrel {

// Where rules lie, in coordinates that make them level.
struct CRules {
    std::vector<CRect> level;   // in a grid or alone
    std::vector<CRect> upright; // between the cells of a table
    std::vector<CRect> frames;  // around a text or a table
    std::vector<CRect> cuts;    // the upright ones of dots or dashes, such as those before the stub of a ticket
};

CRules FindRules(std::span<const CBlob> blobs, double slope, int letterSize);

// Replaces each by the letters that touch it. The new blobs are not levelled. Ideographs fill their line, so many
// of them touch a rule, and a single rule counts as well.
void DissolveRulings(std::vector<CBlob>& blobs, int letterSize, bool isAmongIdeographs);

// Drops rules of dots or dashes, and those that faded print has broken up. Leaders and dashes within a line stay.
void RemoveBrokenRules(std::vector<CBlob>& blobs, CRules& rules, int letterSize);

} // namespace Kestrel
