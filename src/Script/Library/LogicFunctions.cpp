#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

CFunctionGroup GetLogicFunctions()
{
    return {};
}

} // namespace Kestrel::Qel
