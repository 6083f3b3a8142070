#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

CFunctionGroup GetRectFunctions()
{
    return {};
}

} // namespace Kestrel::Qel
