// Tells the files that the program has written from those of others, which it must not replace without a word.
#pragma once

#include <string>

namespace Kestrel {

// Marks a file that has just been written. Where the file system keeps no marks, all files are taken for others'.
void MarkAsOwn(const std::string& path);

// Whether a file stands there that others have written, or changed since.
bool IsOthersWork(const std::string& path);

} // namespace Kestrel
