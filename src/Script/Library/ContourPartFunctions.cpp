#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

CFunctionGroup GetContourPartFunctions()
{
    return {};
}

} // namespace Kestrel::Qel
