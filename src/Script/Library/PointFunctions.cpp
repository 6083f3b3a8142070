#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

CFunctionGroup GetPointFunctions()
{
    return {};
}

} // namespace Kestrel::Qel
