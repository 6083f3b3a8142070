// Reads expressions, and finds the function that each name and operator stands for by the types of its operands.
#pragma once

#include "Scripts/Declarations.h"
#include "Scripts/Tree.h"

namespace Kestrel::Qel {

struct CVisibleVariable {
    std::string_view name;
    Type type;
    int index;
};

// The names that a place in a module can see.
struct CScope {
    const CTreeBuilder& builder;
    const CDeclarations& declarations;
    const CModuleDeclaration& module;
    std::vector<CVisibleVariable> variables{};
    // Of constants that are defined by other constants.
    int constantDepth = 0;

    const CVisibleVariable* FindVariable(std::string_view name) const;
};

// The first takes the call of a procedure without a result too.
CNode ParseExpression(CTokenReader& reader, const CScope& scope);
CNode ParseValue(CTokenReader& reader, const CScope& scope);
CNode ParseValue(CTokenReader& reader, const CScope& scope, Type type);

// "Width(Rect)"
std::string FormatSignature(std::string_view name, std::span<const Type> operands);

} // namespace Kestrel::Qel
