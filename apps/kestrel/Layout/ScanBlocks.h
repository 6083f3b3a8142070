// Finds the text blocks of a scan and their lines.
#pragma once

#include "Layout/Lines/ScanLine.h"
#include "Layout/PageScript.h"
#include "Layout/Picture/Scan.h"

namespace Kestrel {

using CScanBlock = std::vector<CScanLine>;

// In reading order.
std::vector<CScanBlock> FindBlocks(const CScan& scan, CPageScript script);

} // namespace Kestrel
