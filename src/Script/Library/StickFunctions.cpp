#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

CFunctionGroup GetStickFunctions()
{
    return {};
}

} // namespace Kestrel::Qel
