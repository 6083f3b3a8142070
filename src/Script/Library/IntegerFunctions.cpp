#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

CFunctionGroup GetIntegerFunctions()
{
    return {};
}

} // namespace Kestrel::Qel
