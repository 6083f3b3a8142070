#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

CFunctionGroup GetCoordinateFunctions()
{
    return {};
}

} // namespace Kestrel::Qel
