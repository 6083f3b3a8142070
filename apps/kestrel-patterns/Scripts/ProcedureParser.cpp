/*
 * Turns the body of a procedure into a list of statements and a table of its variables. Parse sets
 * up the parameters and the result, reads the body, and only then writes the declarations, since
 * the body is what adds the other variables. The Read methods take one statement each and return a
 * CStatements, and Chain joins those of a block so that nothing runs after a return. The scope
 * grows with each declaration and shrinks at the end of a block, while the table of variables only
 * grows.
 */
#include "Scripts/ProcedureParser.h"

#include <Kestrel/Utf8.h>

namespace Kestrel::Qel {

namespace {

// Byte code can neither jump nor leave a procedure. So statements that hold a choice, a return or a verdict become a
// Boolean that tells whether they have ended the procedure, and what follows them depends on it.
struct CStatements {
    CNode node;
    // True if every way through holds a return, so that the end of the procedure cannot be reached
    // without one.
    bool alwaysEnd = false;

    bool MayEnd() const { return node.GetType() == TypeOf<Boolean>; }
};

class CProcedureParser {
public:
    CProcedureParser(const CProcedureDeclaration& procedure, CScope scope)
        : procedure_(procedure), scope_(std::move(scope)), reader_(procedure.body)
    {
    }

    // Numbers the variables in a fixed order: parameters from 0, then the result if there is one,
    // then the rest as they are declared. With two parameters the result is variable 2.
    CProcedureTree Parse()
    {
        for (size_t i = 0; i < procedure_.parameters.size(); ++i)
            AddVisibleVariable(procedure_.parameterNames[i], procedure_.parameters[i]);
        // The parentheses keep a script from naming it, and it is not put in the scope.
        if (procedure_.result != TypeOf<Statement>)
            AddVariable("(result)", procedure_.result);

        CStatements body = ReadStatement();
        // A procedure that gives a verdict may run off its end, since its result starts as
        // NoVerdict and is joined along the way.
        if (procedure_.result != TypeOf<Statement> && !GivesVerdict() && !body.alwaysEnd)
            procedure_.name.Fail("expected 'return' on every way through '" + std::string(procedure_.name.text) + '\'');

        // A declaration must not be skipped, so all of them come first.
        for (size_t i = result_; i < tree_.variables.size(); ++i)
            tree_.statements.push_back(builder_.Declare(tree_.variables[i]));
        if (GivesVerdict())
            tree_.statements.push_back(builder_.Assign(result_, builder_.Apply("NoVerdict")));
        tree_.statements.push_back(builder_.AsStatement(std::move(body.node)));
        // The list is never empty here, as the body has just been added.
        tree_.statements.front().line = procedure_.name.line;
        return std::move(tree_);
    }

private:
    const CProcedureDeclaration& procedure_;
    CScope scope_;
    CTokenReader reader_;
    // Members are initialized in the order they are declared, so this must stay after scope_, and
    // result_ after procedure_.
    const CTreeBuilder& builder_ = scope_.builder;
    const int result_ = static_cast<int>(procedure_.parameters.size());
    CProcedureTree tree_;

    bool GivesVerdict() const { return procedure_.result == TypeOf<Verdict>; }

    int AddVariable(std::string_view name, Type type)
    {
        tree_.variables.push_back(type);
        tree_.variableNames.push_back(Vsk::FromUtf8(name));
        return static_cast<int>(tree_.variables.size()) - 1;
    }

    // Hiding an outer variable or a parameter is a mistake. Blocks beside each other may reuse a
    // name, and each then gets an index of its own.
    int AddVisibleVariable(const CToken& name, Type type)
    {
        if (scope_.FindVariable(name.text))
            name.FailExpected("a name that no variable has yet");
        return scope_.variables.emplace_back(CVisibleVariable{ name.text, type, AddVariable(name.text, type) }).index;
    }

    CStatements Nothing() const { return { builder_.Apply(DiscardName) }; }

    // Gives statements that cannot end the procedure a Boolean too: they run, and the answer is
    // false.
    CNode HaveEnded(CStatements statements) const
    {
        if (statements.MayEnd())
            return std::move(statements.node);
        return builder_.Sequence(std::move(statements.node), builder_.Truth(false));
    }

    // By halves, so that a long list is not a deep one.
    CStatements Chain(std::span<CStatements> list) const
    {
        // Eight statements nest three deep this way, not seven.
        if (list.size() <= 1)
            return list.empty() ? Nothing() : std::move(list.front());
        CStatements first = Chain(list.first(list.size() / 2));
        CStatements second = Chain(list.subspan(list.size() / 2));
        const bool alwaysEnd = first.alwaysEnd || second.alwaysEnd;
        if (!first.MayEnd())
            return { builder_.Sequence(std::move(first.node), std::move(second.node)), alwaysEnd };
        // If the first half has ended the procedure, the second is skipped. So "if (a) return; b =
        // 1;" becomes (a ? true : false) ? true : (b = 1, false).
        return { builder_.Choose(std::move(first.node), builder_.Truth(true), HaveEnded(std::move(second))),
                 alwaysEnd };
    }

    CStatements ReadStatement()
    {
        if (reader_.TakeIf("{"))
            return ReadBlock();
        // Noted before reading, which moves on to later lines. A block gets no line, as its
        // statements have their own.
        const int line = reader_.Peek().line;
        CStatements statement = reader_.TakeIf("if") ? ReadIf() : ReadSimpleStatement();
        statement.node.line = line;
        return statement;
    }

    CStatements ReadBlock()
    {
        const size_t outerVariables = scope_.variables.size();
        std::vector<CStatements> list;
        // A missing brace does not loop forever: at the end of the file ReadStatement fails for
        // want of an expression.
        while (!reader_.TakeIf("}"))
            list.push_back(ReadStatement());
        // Takes the block's names out of sight. Their places in the table stay, since the nodes
        // refer to them by index.
        scope_.variables.resize(outerVariables);
        return Chain(list);
    }

    CStatements ReadIf()
    {
        reader_.Expect("(");
        CNode condition = ParseValue(reader_, scope_, TypeOf<Boolean>);
        reader_.Expect(")");
        CStatements whenTrue = ReadStatement();
        CStatements whenFalse = reader_.TakeIf("else") ? ReadStatement() : CStatements{ builder_.Truth(false) };

        // Without an else there is a way past the return, so the choice does not always end.
        const bool alwaysEnd = whenTrue.alwaysEnd && whenFalse.alwaysEnd;
        return { builder_.Choose(std::move(condition), HaveEnded(std::move(whenTrue)), HaveEnded(std::move(whenFalse))),
                 alwaysEnd };
    }

    CStatements ReadSimpleStatement()
    {
        const CToken& first = reader_.Peek();
        const CToken& second = reader_.PeekSecond();
        CStatements statement;
        if (reader_.TakeIf("return"))
            statement = ReadReturn();
        else if (first.text == "let" || (first.kind == CToken::Kind::Name && second.kind == CToken::Kind::Name))
            statement = ReadDeclaration();
        else if (second.text == "=")
            statement = ReadAssignment();
        else
            statement = ReadAction();
        reader_.Expect(";");
        return statement;
    }

    CStatements ReadReturn()
    {
        // A bare return keeps the verdicts joined so far, while one with a value replaces them.
        if (procedure_.result == TypeOf<Statement> || (GivesVerdict() && reader_.Peek().text == ";"))
            return { builder_.Truth(true), true };
        CNode assignment = builder_.Assign(result_, ParseValue(reader_, scope_, procedure_.result));
        return { builder_.Sequence(std::move(assignment), builder_.Truth(true)), true };
    }

    CStatements ReadDeclaration()
    {
        const CToken& keyword = reader_.Take();
        const std::optional<Type> type = FindValueType(keyword.text);
        if (!type && keyword.text != "let")
            keyword.FailExpected("a type or 'let'");
        const CToken& name = reader_.ExpectName();
        if (type && reader_.Peek().text == ";") {
            AddVisibleVariable(name, *type);
            return Nothing();
        }
        reader_.Expect("=");
        CNode value = type ? ParseValue(reader_, scope_, *type) : ParseValue(reader_, scope_);
        // The name is added after its value is read, so a variable cannot be used in its own
        // definition.
        const int index = AddVisibleVariable(name, value.GetType());
        return { builder_.Assign(index, std::move(value)) };
    }

    CStatements ReadAssignment()
    {
        const CToken& name = reader_.Take();
        const CVisibleVariable* variable = scope_.FindVariable(name.text);
        if (!variable)
            name.FailExpected("a variable");
        reader_.Expect("=");
        return { builder_.Assign(variable->index, ParseValue(reader_, scope_, variable->type)) };
    }

    CStatements ReadAction()
    {
        CNode value = ParseExpression(reader_, scope_);
        // A verdict that stands alone is not dropped but joined to the result, if the procedure
        // gives one.
        if (GivesVerdict() && value.GetType() == TypeOf<Verdict>)
            return { builder_.JoinVerdict(result_, std::move(value)) };
        return { builder_.AsStatement(std::move(value)) };
    }
};

} // namespace

CProcedureTree ParseProcedure(const CProcedureDeclaration& procedure, CScope scope)
{
    return CProcedureParser(procedure, std::move(scope)).Parse();
}

} // namespace Kestrel::Qel
