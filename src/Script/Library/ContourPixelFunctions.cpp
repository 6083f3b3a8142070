#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

CFunctionGroup GetContourPixelFunctions()
{
    return {};
}

} // namespace Kestrel::Qel
