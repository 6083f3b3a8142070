#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

CFunctionGroup GetConstructFunctions()
{
    return {};
}

} // namespace Kestrel::Qel
