// What the shape of a letter says about where it ends. The user patterns know the very font, so more letters are
// beyond doubt when they read them ("Cached") than when the general classifiers do ("Read").
#pragma once

#include "Graphemes/Shapes/NamedGridSets.h"

namespace Kestrel::Shapes {

// Neither a part of another letter nor two letters run together.
inline constexpr auto& CachedWhole = UprightSplitClass1;
inline constexpr auto& ReadWhole = ItalicSplitClass1;
// Open to the right: the letter may go on a little.
inline constexpr auto& CachedOpen = UprightSplitClass2;
inline constexpr auto& ReadOpen = ItalicSplitClass2;
// As wide as a letter gets, but perhaps two.
inline constexpr auto& CachedWide = UprightSplitClass3;
inline constexpr auto& ReadWide = ItalicSplitClass3;
// Two stems, to which a third may belong.
inline constexpr auto& CachedTwoStems = UprightSplitClass4;
inline constexpr auto& ReadTwoStems = ItalicSplitClass4;
// Any of the four.
inline constexpr auto& CachedLetters = UprightSplitClasses;
inline constexpr auto& ReadLetters = ItalicSplitClasses;

} // namespace Kestrel::Shapes
