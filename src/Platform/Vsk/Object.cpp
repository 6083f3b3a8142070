/*
 * Keeps a map from class name to creating function, through which objects are made by name; an
 * unknown name gives null.
 */
#include <Kestrel/Object.h>

#include <map>

namespace Vsk {
namespace {

auto& Classes()
{
    // Built at the first call, so that static initializers in other files can register before this
    // one is initialized.
    static std::map<std::string, CreateObjectFunction, std::less<>> classes;
    return classes;
}

} // namespace

void IObject::Destroy() const
{
    delete this;
}

void RegisterCreateObjectFunction(std::string_view className, CreateObjectFunction create)
{
    const bool isNew = Classes().emplace(className, create).second;
    VSK_ASSERT(isNew);
}

void UnregisterCreateObjectFunction(std::string_view className)
{
    Classes().erase(std::string(className));
}

bool IsRegisteredClassName(std::string_view className)
{
    return Classes().contains(className);
}

CPtr<IObject> DoCreateObject(std::string_view className)
{
    const auto found = Classes().find(className);
    return found == Classes().end() ? nullptr : found->second();
}

} // namespace Vsk
