/*
 * Files library rows by result type, with each row's code as its index. The tables point at the
 * caller's rows, which must outlive the set.
 */
#include "Script/Runtime/FunctionSet.h"

namespace Kestrel::Qel {

CFunctionSet::CFunctionSet(std::uint32_t id, std::span<const CFunctionGroup> groups) : id_(id)
{
    for (const CFunctionGroup group : groups) {
        for (const CFunction& function : group) {
            auto& table = tables_[static_cast<int>(function.result)];
            // Code 5 in a table of 3 grows it to 6; slots 3 and 4 stay null until claimed.
            if (function.code >= std::ssize(table))
                table.resize(function.code + 1);
            if (const CFunction* other = std::exchange(table[function.code], &function))
                throw Vsk::CInternalError(std::string(function.name) + " has the code of " + std::string(other->name));
        }
    }
}

const CFunction* CFunctionSet::Find(Type result, std::uint32_t code) const
{
    const auto table = GetTable(result);
    return code < table.size() ? table[code] : nullptr;
}

} // namespace Kestrel::Qel
