/*
 * Turns the tokens of an expression into a typed tree in one pass, by recursive descent.
 * ReadExpression takes the conditional, ReadBinary the operators level by level, ReadUnary the
 * signs and dots, ReadPrimary literals, parentheses and names. Operators and calls end in Resolve,
 * which picks a candidate by the types of the operands already read and converts them, so a node
 * has its type as soon as it is built. A parser keeps only references to the reader and the scope,
 * which lets arguments and constants start a parser of their own. Mistakes leave as exceptions
 * from CToken::Fail.
 */
#include "Scripts/ExpressionParser.h"

#include <Kestrel/Utf8.h>

#include <charconv>
#include <climits>

namespace Kestrel::Qel {

namespace {

// A constant is read anew at each use, so one defined by itself would recurse without end. Sixteen
// may be nested; a further one is reported as a mistake.
constexpr int MaxConstantDepth = 16;

// From the loosest to the tightest. All bind to the left.
constexpr std::array<std::string_view, 4> BinaryOperators[] = {
    { "||" }, { "&&" }, { "==", "!=" }, { "<", ">", "<=", ">=" }, { "+", "-" }, { "*", "/" },
};

using CModules = std::vector<const CModuleDeclaration*>;

// A function of the library, or a procedure.
struct CCandidate {
    // Null for a procedure, which callee names instead.
    const CFunction* function = nullptr;
    CCallee callee;
    Type result;
    // Points into the declaration or the library's function, which must outlive the candidate.
    std::span<const Type> operands;
    // Among candidates that fit equally well, the module's own come first and those of the library last.
    int distance = 0;
};

// Wording for messages: the type Statement, that of a call without a result, reads as "no value"
// there.
std::string Named(Type type)
{
    return type == TypeOf<Statement> ? "no value" : std::string(GetTypeName(type));
}

// Parsers over the same reader take turns: an inner one leaves it just after what it has read, and
// the outer one goes on from there.
class CExpressionParser {
public:
    CExpressionParser(CTokenReader& reader, const CScope& scope) : reader_(reader), scope_(scope) {}

    // What follows the colon is read by recursion, so a ? b : c ? d : e groups as a ? b : (c ? d :
    // e).
    CNode ReadExpression()
    {
        const CToken& start = reader_.Peek();
        CNode value = ReadBinary(0);
        if (!reader_.TakeIf("?"))
            return value;
        CNode condition = Convert(std::move(value), TypeOf<Boolean>, start);
        CNode whenTrue = ParseValue(reader_, scope_);
        reader_.Expect(":");
        const CToken& second = reader_.Peek();
        CNode whenFalse = ReadExpression();
        // Both branches need one type. The second's is taken if the first converts to it.
        // Otherwise the second has to convert to the first's, and Convert reports it at the
        // second's place if it cannot.
        const bool widens = builder_.GetConversionCost(whenTrue.GetType(), whenFalse.GetType()).has_value();
        const Type type = widens ? whenFalse.GetType() : whenTrue.GetType();
        return builder_.Choose(std::move(condition), Convert(std::move(whenTrue), type, second),
                               Convert(std::move(whenFalse), type, second));
    }

    // Asks for the cost before it converts, so that a mismatch is told at a place in the script.
    CNode Convert(CNode value, Type type, const CToken& place) const
    {
        if (!builder_.GetConversionCost(value.GetType(), type))
            place.Fail("expected " + Named(type) + ", found " + Named(value.GetType()));
        return builder_.Convert(std::move(value), type);
    }

private:
    CTokenReader& reader_;
    const CScope& scope_;
    const CTreeBuilder& builder_ = scope_.builder;

    // Reads operands one level tighter, then loops over its own signs. So 1 - 2 - 3 is (1 - 2) -
    // 3, and in 1 + 2 * 3 the product is read whole as the right operand of the sum.
    CNode ReadBinary(size_t level)
    {
        if (level == std::size(BinaryOperators))
            return ReadUnary();
        CNode value = ReadBinary(level + 1);
        // The rows are padded with empty strings, and the End token has an empty text. Without the
        // check of the kind, the end of the file would count as an operator.
        while (reader_.Peek().kind == CToken::Kind::Sign
               && std::ranges::count(BinaryOperators[level], reader_.Peek().text)) {
            const CToken& sign = reader_.Take();
            value = Apply(sign, ListOf(std::move(value), ReadBinary(level + 1)));
        }
        return value;
    }

    // A sign applies to the value with all its dots: -a.F is -(a.F). Binary operators are looser,
    // so -a * b is (-a) * b.
    CNode ReadUnary()
    {
        const CToken& sign = reader_.Peek();
        if (reader_.TakeIf("-") || reader_.TakeIf("!"))
            return Apply(sign, ListOf(ReadUnary()));
        CNode value = ReadPrimary();
        // The value before the dot becomes the first argument: a.F(b) is F(a, b), and a.F.G is
        // G(F(a)).
        while (reader_.TakeIf("."))
            value = ReadCall(ListOf(std::move(value)));
        return value;
    }

    CNode ReadPrimary()
    {
        const CToken& token = reader_.Peek();
        if (token.kind == CToken::Kind::Number)
            return ReadNumber();
        if (token.kind == CToken::Kind::Text)
            return ReadText();
        if (reader_.TakeIf("(")) {
            CNode value = ReadExpression();
            reader_.Expect(")");
            return value;
        }
        if (token.kind != CToken::Kind::Name)
            token.FailExpected("an expression");
        // A variable hides constants and functions of the same name, except before a parenthesis,
        // where the name can only be a call.
        const CVisibleVariable* variable = scope_.FindVariable(token.text);
        if (!variable || reader_.PeekSecond().text == "(")
            return ReadCall({});
        reader_.Take();
        return builder_.Variable(variable->type, variable->index);
    }

    CNode ReadNumber()
    {
        const CToken& token = reader_.Take();
        // The token holds its unit too: "1.5px" splits into "1.5" and "px". Without a unit nothing
        // is found and the whole text is digits.
        const std::string_view digits = token.text.substr(0, token.text.find_first_not_of("0123456789."));
        // The type of the initial value decides how the digits are read: a dot gives a double, no
        // dot an int. An int above 2147483647 is out of range and is reported.
        const auto read = [&](Type type, auto value) {
            if (std::from_chars(digits.begin(), digits.end(), value).ec != std::errc())
                token.FailExpected("a smaller number");
            return builder_.Literal(type, value);
        };
        CNode value = digits.find('.') != digits.npos ? read(TypeOf<Number>, 0.0) : read(TypeOf<Integer>, 0);

        const std::string_view unit = token.text.substr(digits.size());
        // 12px is not a literal of its own but the product UnitLength * 12.
        if (unit == "px")
            return builder_.Apply("*", ListOf(builder_.Apply("UnitLength"), std::move(value)));
        // Only whole degrees pass. 1.5deg falls through to the message below.
        if (unit == "deg" && value.GetType() == TypeOf<Integer>)
            return builder_.Convert(std::move(value), TypeOf<Angle>);
        if (!unit.empty())
            token.FailExpected("a plain number, one with 'px' or a whole one with 'deg'");
        return value;
    }

    CNode ReadText()
    {
        const std::string_view quoted = reader_.Take().text;
        std::string text;
        // Skips both quotes. A backslash is dropped and the character after it kept as it stands,
        // so \" gives a quote and \n the letter n.
        for (size_t i = 1; i + 1 < quoted.size(); ++i)
            text += quoted[i += quoted[i] == '\\'];
        return builder_.Literal(TypeOf<String>, Vsk::FromUtf8(text));
    }

    // A name with whatever stands in parentheses after it. A value before a dot is in the arguments already.
    CNode ReadCall(std::vector<CNode> arguments)
    {
        // The own module comes first, then the used ones in their order. FindConstant takes the
        // first match, so an own constant wins over a used one.
        CModules modules{ &scope_.module };
        const bool isQualified = reader_.PeekSecond().text == "::";
        if (isQualified) {
            modules = { &scope_.declarations.GetModule(reader_.Take()) };
            reader_.Take();
        } else {
            for (const CToken& used : scope_.module.usedModules)
                modules.push_back(&scope_.declarations.GetModule(used));
        }

        const CToken& name = reader_.ExpectName();
        if (reader_.TakeIf("(")) {
            // Added after the value before the dot, if there is one.
            ReadArguments(arguments);
        } else if (arguments.empty()) {
            // A bare name is tried as a constant first, then as a function without operands.
            // Name() and a.Name pass the constants by.
            if (std::optional<CNode> constant = FindConstant(name, modules))
                return std::move(*constant);
        }
        return Resolve(name, FindCandidates(name, modules, !isQualified), std::move(arguments));
    }

    void ReadArguments(std::vector<CNode>& arguments)
    {
        if (reader_.TakeIf(")"))
            return;
        do
            arguments.push_back(ParseValue(reader_, scope_));
        while (reader_.TakeIf(","));
        reader_.Expect(")");
    }

    // Returns nothing if no module has the name, so that the caller can look for a function.
    std::optional<CNode> FindConstant(const CToken& name, const CModules& modules) const
    {
        for (const CModuleDeclaration* module : modules) {
            for (const CConstantDeclaration& constant : module->constants) {
                if (constant.name.text != name.text)
                    continue;
                if (scope_.constantDepth == MaxConstantDepth)
                    name.FailExpected("a constant that is not defined by itself");
                // The value is parsed where it was declared: in the scope of its own module,
                // without the variables of the place that uses it. The semicolon must follow
                // directly, or the value has something left over.
                CTokenReader reader(constant.value);
                CNode value =
                    ParseValue(reader, { builder_, scope_.declarations, *module, {}, scope_.constantDepth + 1 });
                reader.Expect(";");
                return value;
            }
        }
        return std::nullopt;
    }

    // Gathers by name alone; whether the operands fit is for ChooseBest to see. A name qualified
    // with a module leaves the library out.
    std::vector<CCandidate> FindCandidates(const CToken& name, const CModules& modules, bool withLibrary) const
    {
        std::vector<CCandidate> candidates;
        for (const CModuleDeclaration* module : modules)
            for (int index = 0; index < std::ssize(module->procedures); ++index)
                if (const CProcedureDeclaration& procedure = module->procedures[index];
                    procedure.name.text == name.text)
                    candidates.push_back({ nullptr,
                                           { module->number, index },
                                           procedure.result,
                                           procedure.parameters,
                                           module == &scope_.module ? 0 : 1 });
        if (withLibrary)
            for (const CFunction* function : builder_.FindFunctions(name.text))
                candidates.push_back({ function, {}, function->result, function->operands, 2 });
        return candidates;
    }

    // No modules are passed, so operators come from the library only.
    CNode Apply(const CToken& sign, std::vector<CNode> operands) const
    {
        return Resolve(sign, FindCandidates(sign, {}, true), std::move(operands));
    }

    // The sum of the conversion costs of all operands, or nothing if their number differs or one
    // of them does not convert.
    std::optional<int> GetCost(const CCandidate& candidate, std::span<const Type> given) const
    {
        if (candidate.operands.size() != given.size())
            return std::nullopt;
        int sum = 0;
        for (size_t i = 0; i < given.size(); ++i) {
            const std::optional<int> cost = builder_.GetConversionCost(given[i], candidate.operands[i]);
            if (!cost)
                return std::nullopt;
            sum += *cost;
        }
        return sum;
    }

    // Orders candidates by cost first and distance second. A library function at cost 0 and
    // distance 2 thus beats an own procedure at cost 1 and distance 0.
    const CCandidate& ChooseBest(const CToken& name, std::span<const CCandidate> candidates,
                                 std::span<const Type> given) const
    {
        // Must come first, as the map below would be empty and have no first entry.
        if (candidates.empty())
            name.FailExpected("a variable, a constant or a function");
        std::map<std::pair<int, int>, std::vector<const CCandidate*>> byFit;
        // Those that do not fit get INT_MAX and sort behind all that do. If the first entry has
        // it, nothing fits.
        for (const CCandidate& candidate : candidates)
            byFit[{ GetCost(candidate, given).value_or(INT_MAX), candidate.distance }].push_back(&candidate);

        const auto& [fit, best] = *byFit.begin();
        const bool fits = fit.first != INT_MAX;
        if (fits && best.size() == 1)
            return *best.front();
        std::string choice;
        // Names every candidate if none fits, but only the equally good ones if the call is
        // ambiguous. They are told apart by address, so best must point into this same list.
        for (const CCandidate& candidate : candidates)
            if (!fits || std::ranges::count(best, &candidate) > 0)
                choice += (choice.empty() ? "" : " or ") + FormatSignature(name.text, candidate.operands);
        name.Fail("expected " + choice + ", found " + (fits ? "the ambiguous " : "")
                  + FormatSignature(name.text, given));
    }

    // The chosen candidate has as many operands as there are arguments, which GetCost has checked,
    // so both can be walked with one index.
    CNode Resolve(const CToken& name, std::span<const CCandidate> candidates, std::vector<CNode> arguments) const
    {
        std::vector<Type> given;
        for (const CNode& argument : arguments)
            given.push_back(argument.GetType());
        const CCandidate& best = ChooseBest(name, candidates, given);
        for (size_t i = 0; i < arguments.size(); ++i)
            arguments[i] = builder_.Convert(std::move(arguments[i]), best.operands[i]);
        if (best.function)
            return { best.function, std::move(arguments) };
        return builder_.Call(best.result, best.callee, std::move(arguments));
    }
};

} // namespace

const CVisibleVariable* CScope::FindVariable(std::string_view name) const
{
    // The first match is the only one as long as names are unique, which the procedure parser sees
    // to. The pointer is good until the list of variables changes.
    const auto found = std::ranges::find(variables, name, &CVisibleVariable::name);
    return found != variables.end() ? &*found : nullptr;
}

CNode ParseExpression(CTokenReader& reader, const CScope& scope)
{
    return CExpressionParser(reader, scope).ReadExpression();
}

// Rejects a call without a result at its first token, for places such as arguments that need a
// value of whatever type.
CNode ParseValue(CTokenReader& reader, const CScope& scope)
{
    const CToken& start = reader.Peek();
    CNode value = ParseExpression(reader, scope);
    if (value.GetType() == TypeOf<Statement>)
        start.Fail("expected a value, found a call that has none");
    return value;
}

// The start is noted before parsing, since the reader has moved on by the time a mismatch is
// found.
CNode ParseValue(CTokenReader& reader, const CScope& scope, Type type)
{
    const CToken& start = reader.Peek();
    return CExpressionParser(reader, scope).Convert(ParseExpression(reader, scope), type, start);
}

std::string FormatSignature(std::string_view name, std::span<const Type> operands)
{
    std::string list;
    for (const Type type : operands)
        list += (list.empty() ? "" : ", ") + Named(type);
    return std::string(name) + '(' + list + ')';
}

} // namespace Kestrel::Qel
