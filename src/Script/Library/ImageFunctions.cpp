#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

CFunctionGroup GetImageFunctions()
{
    return {};
}

} // namespace Kestrel::Qel
