// Plain names for the classes of shapes by what they say about the end of a letter. `NamedGridSets.h` tells what each
// means; its own names speak of upright and italic print, where the user patterns ("Cached") and the general
// classifiers ("Read") are meant.
#pragma once

#include "Graphemes/Shapes/NamedGridSets.h"

namespace Kestrel::Shapes {

inline constexpr auto& CachedWhole = UprightSplitClass1;
inline constexpr auto& CachedOpen = UprightSplitClass2;
inline constexpr auto& CachedWide = UprightSplitClass3;
inline constexpr auto& CachedTwoStems = UprightSplitClass4;
inline constexpr auto& CachedLetters = UprightSplitClasses;

inline constexpr auto& ReadWhole = ItalicSplitClass1;
inline constexpr auto& ReadOpen = ItalicSplitClass2;
inline constexpr auto& ReadWide = ItalicSplitClass3;
inline constexpr auto& ReadTwoStems = ItalicSplitClass4;
inline constexpr auto& ReadLetters = ItalicSplitClasses;

} // namespace Kestrel::Shapes
