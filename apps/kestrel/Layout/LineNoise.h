// The strokes of drawings, logos and stamps that were read as words of a line, or as a line.
#pragma once

#include <Kestrel/RecognizedText.h>

namespace Kestrel {

// Drops what reads like no text at either end of the line. If the line does not look like text by its ink, the rest has
// to read like some.
void DropNoise(CRecognizerTextLine& line, bool looksLikeText);

} // namespace Kestrel
