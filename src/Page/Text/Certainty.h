// Decides which characters deserve a second look from a person: those that were read with little certainty, and those
// beside a doubtful space.
#pragma once

#include "Page/Text/WordPiece.h"

namespace Kestrel {

// Whether a word touches a leader, with no space between them.
struct CWordJoints {
    bool runsFromPrevious = false;
    bool runsIntoNext = false;
};

// One answer for each letter of the piece.
std::vector<bool> FindSuspiciousLetters(const CWordPiece& piece, CWordJoints joints);

} // namespace Kestrel
