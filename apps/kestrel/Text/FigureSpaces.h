// Spaces beside the figure 1, as in telephone numbers and dates. In most of today's faces it is as broad as the other
// figures, most of that white, so the library cannot trust the gaps around it and goes by the words.
#pragma once

#include <Kestrel/PageBlock.h>

#include <span>

namespace Kestrel {

// Measures how the page sets its figures, and parts or joins the words beside a 1 accordingly.
void SettleFigureSpaces(std::span<CPageBlock> blocks);

} // namespace Kestrel
