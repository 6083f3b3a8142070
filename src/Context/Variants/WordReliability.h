// Grades a finished reading by its letters' answers, its scores and the kind of word it was read as.
#pragma once

namespace Kestrel {

class CContextVariant;

enum class WordReliability { Garbage = 1, Doubtful = 2, Likely = 3, Reliable = 4 };

// Every letter must hold one character.
WordReliability ClassifyWordReliability(const CContextVariant& variant);

} // namespace Kestrel
