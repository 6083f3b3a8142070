// Erases from the image of a line the printed rules that the host has found in its way.
#pragma once

#include "Images/LineImageInfo.h"
#include "Images/Rle/RLEImage.h"

namespace Kestrel {

// The rules that cross the line, and with them what lies outside its extent. The separators that were erased, or that
// turn out to be letters, leave the record.
CRLEImage RemoveVerticalSeparators(const CRLEImage& image, CLineImageInfo& line);

// The rows beyond the white that parts the text from a rule above or below it, and the rules that touch the text.
CRLEImage RemoveIntrusions(const CRLEImage& image, const CLineImageInfo& line);

} // namespace Kestrel
