// Frames, the grids of tables, and streaks down the page. The functions are called in their order: pale rules become
// black, and so whole; dotted, dashed and torn ones are taken out; where all lie is noted; letters are freed of the
// whole ones; and the pieces that are left are dropped.
#pragma once

#include "Layout/Ink/Blob.h"
#include "Layout/PageScript.h"

namespace Kestrel {

// Where rules lie, in coordinates that make them level.
struct CRules {
    std::vector<CRect> level;   // in a grid or alone
    std::vector<CRect> upright; // between the cells of a table
    std::vector<CRect> frames;  // around a text or a table
    std::vector<CRect> cuts;    // the upright ones of dots or dashes, such as those before the stub of a ticket
};

// Beside black print, a gray rule passes for print of the other side, and all but falls away when the picture is evened
// out. Blackens such rules in the evened picture, if the first blobs show parts of any. Returns whether there were
// some.
bool BlackenPaleRules(const CPix& even, const CPix& plain, const CPix& bilevel, std::span<const CBlob> blobs);

// Takes out the dots, the dashes and the crossings of broken rules, and returns the rules as if they were whole. They
// are not levelled. Leaders, dashes within a line and the bars of a timetable stay.
std::vector<CBlob> TakeOutBrokenRules(std::vector<CBlob>& blobs, const CRect& page, int letterSize);

CRules FindRules(std::span<const CBlob> blobs, std::span<const CBlob> brokenRules, double slope, int letterSize);

// Replaces each by the letters that touch it. The new blobs are not levelled. A rule outside a grid counts only if it
// has run through words, and these get back the ink where they cross it. Ideographs fill their line, so many of them
// touch a rule, and any counts. Some letters of Hebrew are boxes.
void DissolveRulings(std::vector<CBlob>& blobs, int letterSize, Lettering lettering);

// Drops what is left between the parts of a grid whose rules have fallen into pieces.
void RemovePiecesOfRules(std::vector<CBlob>& blobs, const CRules& rules, int letterSize);

} // namespace Kestrel
