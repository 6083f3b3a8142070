// The national character sets, which say what characters a language is written with.
#pragma once

#include <Kestrel/UnicodeSet.h>

namespace Languages {

// By a name such as "GB2312". An unknown one is an internal error.
Vsk::CUnicodeSet GetRepertoire(const char* charset);

} // namespace Languages
