// The white channels of a page, and those among them that part columns.
#pragma once

#include "Layout/Columns/RowSides.h"

namespace Kestrel {

// In letter sizes: a shorter line may be a cell.
constexpr int MinColumnWidth = 17;
// So many lines of running text stand beside a sidebar, or make way for what is set into them.
constexpr int MinRowsBesideInset = 4;

// Every white channel that has at least three chains flush with its right side.
std::vector<CGutter> FindChannels(const CChainList& chains, int letterSize);

// Those with a column on both sides, and the sides of the pictures that stand between columns.
std::vector<CGutter> FindGutters(const CChainList& chains, std::span<const CRect> pictures, int letterSize);

} // namespace Kestrel
