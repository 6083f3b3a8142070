// The white channels of a page, and those among them that part columns.
#pragma once

#include "Layout/Columns/RowSides.h"

#include <array>
#include <optional>

namespace Kestrel {

// In letter sizes: so far to both sides of a channel reaches a rule that ends it. The frame around a column only
// reaches into the gutter.
constexpr int RuleReach = 4;
// So many lines of running text stand beside a sidebar, or make way for what is set into them.
constexpr int MinRowsBesideInset = 4;

// Every white channel that has at least three chains flush with its right side.
std::vector<CChannel> FindChannels(const CChainList& chains, int letterSize);

// Those with a column on both sides.
std::vector<CChannel> FindGutters(const CChainList& chains, int letterSize);

// LongestGutter: the gutter at which a page, or a part of it, is divided next. It ends at headlines and notes that go
// over both columns, and on a whole page at its running head and foot.
std::optional<CChannel> FindLongestGutter(const CChainList& chains, int letterSize, bool isPage);

// The words on its two sides.
std::array<CChainList, 2> GetSides(const CChainList& chains, const CChannel& gutter);

// Whether the channel parts columns, and not the cells of a table. Two lists side by side have their figures at the
// same place, and are columns though their rows may be level. Where there are three, one side holds two, and nothing
// tells.
bool PartsColumns(const CChainList& chains, const CChannel& channel, int letterSize);

// The white between the two pages of an open book that OpenBook has left whole, as its picture shows no fold.
std::optional<CChannel> FindBinding(const CChainList& chains, int letterSize);

} // namespace Kestrel
