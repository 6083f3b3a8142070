#pragma once

#include "Script/Runtime/FunctionSet.h"

namespace Kestrel::Qel {

// What scripts can call, by the type of the result, as the Markdown at the end of docs/scripts.md.
std::string ListFunctions(const CFunctionSet& functions);

} // namespace Kestrel::Qel
