#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

CFunctionGroup GetNumberFunctions()
{
    return {};
}

} // namespace Kestrel::Qel
