/*
 * Builds a Markdown list of the library's functions, one paragraph for each type that has any.
 * ListFunctions gathers the distinct uses that FormatUse writes, then breaks them into lines.
 */
#include "Scripts/FunctionList.h"

#include "Scripts/ExpressionParser.h"

#include <cctype>

namespace Kestrel::Qel {

namespace {

constexpr size_t LineWidth = 120;

// As a script would write it, with types in place of values.
std::string FormatUse(const CFunction& function)
{
    std::string name(function.name);
    const auto operand = [&](int index) { return std::string(GetTypeName(function.operands[index])); };
    if (function.operands.empty())
        return name;
    // Needs a name that is not empty, which ListFunctions makes sure of. A name that starts with
    // no letter is an operator, written before its one operand or between two.
    if (std::isalpha(name.front()))
        return FormatSignature(name, function.operands);
    return function.operands.size() == 1 ? name + operand(0) : operand(0) + ' ' + name + ' ' + operand(1);
}

} // namespace

std::string ListFunctions(const CFunctionSet& functions)
{
    std::string text;
    for (int type = 0; type < TypeCount; ++type) {
        std::vector<std::string> entries;
        for (const CFunction* function : functions.GetTable(static_cast<Type>(type))) {
            if (function->name.empty() || function->name == DiscardName)
                continue;
            const std::string entry = '`' + FormatUse(*function) + (function->form == Form::Conversion ? "`†" : "`");
            // Functions that look alike in a script are listed once.
            if (std::ranges::count(entries, entry) == 0)
                entries.push_back(entry);
        }
        if (entries.empty())
            continue;

        std::string line = "\n**" + std::string(GetTypeName(static_cast<Type>(type))) + "**:";
        for (const std::string& entry : entries) {
            // Leaves room for the space: 100 and 19 make 119, which fits and fills 120.
            const bool fits = line.size() + entry.size() < LineWidth;
            if (!fits)
                text += std::exchange(line, {}) + '\n';
            line += (fits ? " " : "") + entry;
        }
        text += line + '\n';
    }
    return text;
}

} // namespace Kestrel::Qel
