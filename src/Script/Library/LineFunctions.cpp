#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

CFunctionGroup GetLineFunctions()
{
    return {};
}

} // namespace Kestrel::Qel
