#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

CFunctionGroup GetVerdictFunctions()
{
    return {};
}

} // namespace Kestrel::Qel
