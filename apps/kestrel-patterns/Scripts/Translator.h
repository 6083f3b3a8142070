// Writes the trees of an assembly as C++ that calls the bodies of the library's functions.
#pragma once

#include "Scripts/Tree.h"

namespace Kestrel::Qel {

// The trees are by module and procedure. The source defines a function of the accessor's name that answers its record.
std::string Translate(const CAssembly& assembly, std::span<const std::vector<CProcedureTree>> trees,
                      std::string_view accessor);

} // namespace Kestrel::Qel
