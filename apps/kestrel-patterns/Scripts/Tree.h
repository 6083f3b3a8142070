// A procedure as a tree of library functions: what the parser makes, and what byte code and C++ are written from.
#pragma once

#include "Script/Runtime/Assembly.h"

#include <map>
#include <variant>

namespace Kestrel::Qel {

struct CCallee {
    int module = 0;
    int procedure = 0;
};

struct CNode {
    const CFunction* function = nullptr;
    std::vector<CNode> operands;
    // A literal, the index of a variable, or what is called.
    std::variant<std::monostate, int, double, String, CCallee> immediate;
    // Where a statement of the source begins; otherwise 0.
    int line = 0;

    Type GetType() const { return function->result; }
};

struct CProcedureTree {
    // In the order of the stack.
    std::vector<Type> variables;
    std::vector<String> variableNames;
    std::vector<CNode> statements;
};

// Fills in the code and the lines.
void Encode(const CProcedureTree& tree, CProcedure& procedure);

// Finds rows of the library by what they do, and makes nodes of them.
class CTreeBuilder {
public:
    explicit CTreeBuilder(const CFunctionSet& functions);

    // One for each list of operands.
    std::span<const CFunction* const> FindFunctions(std::string_view name) const;

    // Nothing when there is no way. A longer way costs more; of equally long ones, that to the earlier type less.
    std::optional<int> GetConversionCost(Type from, Type to) const;
    CNode Convert(CNode value, Type to) const;

    // The operands must have the very types of a function of that name.
    CNode Apply(std::string_view name, std::vector<CNode> operands = {}) const;
    CNode Truth(bool value) const { return Apply(value ? "true" : "false"); }
    template <class Value>
    CNode Literal(Type type, Value value) const
    {
        return { &Find(type, Form::Literal), {}, std::move(value) };
    }
    CNode Declare(Type type) const { return { &Find(TypeOf<Statement>, Form::Declaration, type) }; }
    CNode Variable(Type type, int index) const { return { &Find(type, Form::Variable), {}, index }; }
    CNode Assign(int index, CNode value) const;
    // Stores whether the verdict and the variable are both true, and yields the opposite.
    CNode JoinVerdict(int index, CNode verdict) const;
    CNode Call(Type result, CCallee callee, std::vector<CNode> arguments) const;
    CNode Choose(CNode condition, CNode whenTrue, CNode whenFalse) const;
    CNode Sequence(CNode statement, CNode value) const;
    CNode AsStatement(CNode value) const;

private:
    using CWay = std::vector<const CFunction*>;

    const CFunctionSet& functions_;
    std::map<std::string_view, std::vector<const CFunction*>> named_;
    // The shortest chain of conversions from the first type to the second.
    std::map<std::pair<Type, Type>, CWay> ways_;

    const CFunction& Find(Type result, Form form, Type variable = TypeOf<Statement>) const;
    void FindWays(std::span<const CFunction* const> conversions);
};

// Moves its arguments, as a list in braces would not.
template <class... Nodes>
std::vector<CNode> ListOf(Nodes... nodes)
{
    std::vector<CNode> list;
    (list.push_back(std::move(nodes)), ...);
    return list;
}

} // namespace Kestrel::Qel
