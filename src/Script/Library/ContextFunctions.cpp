#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

CFunctionGroup GetContextFunctions()
{
    return {};
}

} // namespace Kestrel::Qel
