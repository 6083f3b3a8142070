// What must be known of a Chinese, Japanese or Korean page before its lines can be looked for.
#pragma once

#include "Layout/Ink/Blob.h"

#include <optional>

namespace Kestrel {

// About the side of the commonest characters. None on a page without any.
std::optional<int> MeasureIdeographSize(std::span<const CBlob> blobs);

// Most pieces of ink then have their next one clearly nearer below them than beside them.
bool IsSetInColumns(std::span<const CBlob> blobs, int size);

// The running head and the folio of a page of columns are lines. These are their boxes; empty where there is none.
struct CMarginLines {
    CRect head;
    CRect foot;
};

CMarginLines FindMarginLines(std::span<const CBlob> blobs, int size);

} // namespace Kestrel
