// Holds the text of a PDF page against its picture.
#pragma once

#include "Pdf/PdfDocument.h"

namespace Kestrel {

// Gives the code of a space to the characters that have left no ink, be they hidden or of the colour of the paper, and
// to no others. Measures the height of the small letters on the rest.
void KeepVisibleText(CPdfPage& page);

} // namespace Kestrel
