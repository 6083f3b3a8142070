// Print has three dashes, which differ only in their width: the hyphen, the en dash and the em dash.
#pragma once

#include "Text/TextParts.h"

#include <Kestrel/PageBlock.h>

#include <optional>
#include <span>

namespace Kestrel {

// The widths of the page's hyphens, in heights of the small letters.
struct CHyphens {
    double median = 0.48; // on a page without any
    // En dashes stand beside letters as well, as in "Monday–Friday", so the narrower ones are surer.
    std::optional<double> narrow;
};

CHyphens MeasureHyphens(std::span<CPageBlock> blocks);

void TellDashes(CWords& words, int xHeight, const CHyphens& hyphens);

} // namespace Kestrel
