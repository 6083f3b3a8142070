// The lines of a Chinese, Japanese or Korean page. Such a line is as high as an ideograph, and its base line runs under
// the ideographs, also where it holds only European letters.
#pragma once

#include "Layout/Lines/ScanLine.h"
#include "Layout/Picture/Scan.h"

namespace Kestrel {

// With their ink, for each column of text in reading order. A run of European lines counts as a column.
std::vector<std::vector<CScanLine>> FindIdeographLines(const CScan& scan, CPageScript script);

} // namespace Kestrel
