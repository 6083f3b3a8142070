#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

CFunctionGroup GetArcFunctions()
{
    return {};
}

} // namespace Kestrel::Qel
