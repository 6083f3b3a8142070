// The marks on the scale of a variant's quality, which the confidences of the classifiers share.
#pragma once

namespace Kestrel::CellQuality {

// No fault at all, and the highest there is. A path costs what its cells lack of this.
inline constexpr int Perfect = 55;
// Believed even where the shape is one that two letters could make.
inline constexpr int Flawless = 54;
// Believed without other evidence.
inline constexpr int Sure = 50;
// Good enough to say where the letter ends.
inline constexpr int Good = 45;
// Below this the variant is marked as uncertain.
inline constexpr int Passable = 35;
// More likely a letter than not.
inline constexpr int Fair = 30;
// Below this the reading is no evidence of anything,
inline constexpr int Poor = 20;
// and below this it is a mere guess.
inline constexpr int Guess = 15;

} // namespace Kestrel::CellQuality
