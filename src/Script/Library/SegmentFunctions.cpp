#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

CFunctionGroup GetSegmentFunctions()
{
    return {};
}

} // namespace Kestrel::Qel
