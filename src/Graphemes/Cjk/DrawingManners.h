// The typeface styles in which CJK characters are drawn. They form a tree, and two of them are aliases of their parent
// that a host never sees.
#pragma once

#include <Kestrel/Errors.h>

#include <bitset>
#include <optional>
#include <string_view>

namespace Kestrel::DrawingManners {

enum Manner : int { Unknown, Hei, Song, Yuan, LiShu, KaiShu, FangSong, Song2, Song3, Count };

using MannerSet = std::bitset<Count>;

// Nothing when no manner has the name.
std::optional<int> FindManner(std::string_view name);

// An index that is no manner is an internal error here, and so is the parent of the root.
std::string_view GetMannerName(int manner);
int GetParentManner(int manner);
bool IsAliasManner(int manner);
// The parent of an alias, or else the manner itself.
int GetVisibleManner(int manner);

// Adds the children of the members; returns whether any was new.
bool ExpandToDescendants(MannerSet& manners);

} // namespace Kestrel::DrawingManners
