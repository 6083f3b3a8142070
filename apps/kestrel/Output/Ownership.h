// Tells the files that the program has written from those of others, which it must not replace without a word.
#pragma once

#include "Output/OutputFiles.h"

namespace Kestrel {

// Marks a file that has just been written. Where the file system keeps no marks, all files are taken for others'.
void MarkAsOwn(const COutputFile& file);

// Whether something stands there that would not come again: the work of others, a text that was changed by hand, or
// that of other inputs.
bool WouldBeLost(const COutputFile& file);

} // namespace Kestrel
