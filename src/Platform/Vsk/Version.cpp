/*
 * Gives the product's name and version from its constants, and joins version numbers with dots:
 * 12, 0, 3 becomes 12.0.3.
 */
#include <Kestrel/Version.h>

namespace Kestrel {

std::string GetModuleProductName()
{
    return KESTREL_PRODUCT_NAME;
}

CProductVersion GetModuleProductVersion()
{
    return { KESTREL_PRODUCT_VERSION };
}

std::string FormatVersion(const CProductVersion& version)
{
    std::string text;
    for (const int number : version)
        text += (text.empty() ? "" : ".") + std::to_string(number);
    return text;
}

} // namespace Kestrel
