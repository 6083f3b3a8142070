// The records of the characters of a word, with their places, styles and marks.
#pragma once

#include "Page/Text/Certainty.h"

namespace Kestrel {

std::vector<CTextCharacter> GetWordCharacters(const CWordPiece& piece, CWordJoints joints);

} // namespace Kestrel
