// The name and the version of the library, as the files that it writes record them.
#pragma once

#include <array>
#include <string>

namespace Kestrel {

using CProductVersion = std::array<int, 4>;

std::string GetModuleProductName();
CProductVersion GetModuleProductVersion();
// Such as "1.2.0.0".
std::string FormatVersion(const CProductVersion& version);

} // namespace Kestrel
