#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

CFunctionGroup GetContourMeasureFunctions()
{
    return {};
}

} // namespace Kestrel::Qel
