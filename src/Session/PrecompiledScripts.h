// The scripts of data/scripts as native code. The build writes the definition.
#pragma once

#include "Script/Runtime/NativeCode.h"

namespace Kestrel::Qel {

const CAssemblyNativeCode& GetPrecompiledScripts();

} // namespace Kestrel::Qel
