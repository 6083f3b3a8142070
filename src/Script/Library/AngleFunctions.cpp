#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

CFunctionGroup GetAngleFunctions()
{
    return {};
}

} // namespace Kestrel::Qel
