// The alternatives that the host gets for a character, and their confidences.
#pragma once

#include "Page/Text/WordPiece.h"

namespace Kestrel {

// Fills the variants of the letter's record, with the chosen one and its confidence.
void FillCharacterVariants(const CWordPiece& piece, int letterIndex, CTextCharacter& record);

} // namespace Kestrel
