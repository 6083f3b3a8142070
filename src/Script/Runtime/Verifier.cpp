/*
 * Walks the byte code of each procedure as the interpreter would, but takes every branch, and
 * works out the worst cost in steps and nesting. VerifyAssembly starts a CProcedureVerifier for
 * each procedure, and a call starts another one for its callee; all of them share one map of
 * costs, so a body is walked only once. Within a body, VerifyOperand reads a function code and
 * VerifyFunction checks what its form requires, which leads back to VerifyOperand for nested
 * operands. The first fault ends it all with a CVerificationError that names the place.
 */
#include "Script/Runtime/Verifier.h"

#include "Script/Runtime/ByteCode.h"

#include <bit>
#include <cmath>
#include <map>

namespace Kestrel::Qel {

namespace {

// A call takes as much of the stack as this many operands within each other.
constexpr int NestingOfCall = 10;
// Beyond it, the fixed-point form of a literal does not fit into 64 bits.
constexpr double NumberLiteralLimit = 0x1p53;

// At the worst.
struct CCost {
    int steps = 0;
    int nesting = 0;

    // For parts that run one after the other: the steps add up, while the nesting is that of the
    // deeper one. So { 3, 2 } + { 4, 5 } is { 7, 5 }.
    friend CCost operator+(CCost a, CCost b) { return { a.steps + b.steps, std::max(a.nesting, b.nesting) }; }
    // For parts of which one runs: the worse figure of each kind, even if the two come from
    // different parts.
    friend CCost Either(CCost a, CCost b) { return { std::max(a.steps, b.steps), std::max(a.nesting, b.nesting) }; }
};

// A function that looks at ink counts as many steps, and one that cuts out a stroke or edits an image as many more.
int CountSteps(const CFunction& function)
{
    constexpr int LookSteps = 10;
    constexpr int CutSteps = 200;
    constexpr Type InkTypes[] = {
        TypeOf<CalligraphContext>, TypeOf<RecognizerImage>,      TypeOf<ContourPart>, TypeOf<SingleContourPart>,
        TypeOf<ConnectedContour>,  TypeOf<MultipleContourParts>, TypeOf<Stick>
    };
    if (function.form != Form::Plain
        || std::ranges::find_first_of(function.operands, InkTypes) == function.operands.end())
        return 1;
    // The operands cannot be empty here, since one of them has just been found among the ink
    // types.
    const bool isEdit = function.result == TypeOf<Statement> && function.operands.front() == TypeOf<RecognizerImage>;
    return isEdit || function.result == TypeOf<Arc> || function.result == TypeOf<Stick> ? CutSteps : LookSteps;
}

// A procedure that is still being verified has no cost yet.
using CKnownCosts = std::map<const CProcedure*, std::optional<CCost>>;

class CProcedureVerifier {
public:
    // The depth is that of the place from which the procedure is called.
    CProcedureVerifier(const CModule& module, int index, CKnownCosts& costs, int depth)
        : module_(module), index_(index), procedure_(module.GetProcedure(index)), costs_(costs), depth_(depth)
    {
    }

    CCost Verify()
    {
        // The entry goes in without a cost before the body is walked. A call that leads back here
        // finds it still empty, and that is how recursion is noticed. Entries added meanwhile by
        // callees do not disturb the iterator, as std::map keeps its iterators valid.
        const auto [known, isNew] = costs_.try_emplace(&procedure_);
        if (isNew)
            known->second = VerifyProcedure();
        Require(known->second.has_value(), "the procedure calls itself");
        return *known->second;
    }

private:
    const CModule& module_;
    int index_;
    const CProcedure& procedure_;
    CKnownCosts& costs_;
    // Counts the levels above the current place, through all callers, whereas the nesting in a
    // CCost counts those below it.
    int depth_;
    size_t position_ = 0;
    // The types of the variables declared so far, by index: the parameters first, then each
    // declaration as the walk meets it.
    std::vector<Type> variables_;
    // Of the operands around the position that a run may skip.
    int branchDepth_ = 0;

    void Require(bool isSound, const char* fault) const
    {
        if (isSound) [[likely]]
            return;
        const int line = module_.GetSourcePosition(index_, static_cast<int>(position_));
        throw CVerificationError(module_.GetLocationText(index_, line) + ": " + fault);
    }

    CCost Bounded(CCost cost) const
    {
        // Checked after every addition, so the sums stay far below the range of int.
        Require(cost.steps <= MaxSteps, "a call may take too many steps");
        Require(cost.nesting <= MaxNesting, "expressions and calls are nested too deeply");
        return cost;
    }

    template <class Unsigned>
    Unsigned Read()
    {
        // The position never passes the end of the code, so the subtraction cannot wrap round.
        Require(sizeof(Unsigned) <= procedure_.code.size() - position_, "the code ends too soon");
        return ReadLittleEndian<Unsigned>(&procedure_.code[std::exchange(position_, position_ + sizeof(Unsigned))]);
    }

    std::uint32_t ReadIndex()
    {
        // An index takes one byte, or five if the first is the mark: the mark itself and then 32
        // bits.
        const auto first = Read<std::uint8_t>();
        return first != LongIndexMark ? first : Read<std::uint32_t>();
    }

    CCost VerifyProcedure()
    {
        const auto isValueType = [](Type type) { return type != TypeOf<Statement> && type < Type{ TypeCount }; };
        Require(std::ranges::all_of(procedure_.parameters, isValueType), "a parameter has no type");
        variables_ = procedure_.parameters;

        CCost cost;
        while (position_ < procedure_.code.size())
            cost = Bounded(cost + VerifyOperand(TypeOf<Statement>));

        // The result is the first variable after the parameters: with two parameters, the body
        // must declare variable 2 with the type of the result.
        const size_t result = procedure_.parameters.size();
        Require(procedure_.result
                        == TypeOf<Statement> || (result < variables_.size() && variables_[result] == procedure_.result),
                "the result is not declared");
        return cost;
    }

    CCost VerifyOperand(Type type)
    {
        const CFunction* function = module_.GetAssembly().GetFunctionSet().Find(type, ReadIndex());
        Require(function, "no function has this code");
        const int levels = function->form == Form::Call ? NestingOfCall : 1;
        depth_ += levels;
        // Checked before going down, so that deeply nested code cannot exhaust the verifier's own
        // stack. A callee with a known cost is not walked again, and then the check on the
        // returned nesting finds the excess: a call to a body with nesting 3 returns at least 13.
        Bounded({ .nesting = depth_ });
        const CCost inner = VerifyFunction(*function);
        depth_ -= levels;
        return Bounded({ inner.steps + CountSteps(*function), inner.nesting + levels });
    }

    CCost VerifyOperands(std::span<const Type> types)
    {
        CCost cost;
        for (const Type type : types)
            cost = Bounded(cost + VerifyOperand(type));
        return cost;
    }

    CCost VerifyFunction(const CFunction& function)
    {
        switch (function.form) {
        case Form::Plain:
        case Form::Conversion:
            return VerifyOperands(function.operands);
        case Form::Literal:
            VerifyLiteral(function.result);
            return {};
        case Form::Variable:
            VerifyVariable(function.result);
            // No operands, so the only step is the one that VerifyOperand adds.
            return {};
        case Form::Call:
            return VerifyCall(function.result);
        case Form::Conditional:
        case Form::And:
        case Form::Or:
        case Form::Sequence:
            return VerifyBlock(function);
        case Form::Declaration:
            // The indexes of all later variables would depend on the run.
            Require(branchDepth_ == 0, "a declaration may be skipped");
            // The variable takes the next free index, so only code after this point can name it.
            variables_.push_back(function.variable);
            return {};
        case Form::Assignment: {
            // In the code, the value comes before the index of the variable that receives it.
            const CCost cost = VerifyOperands(function.operands);
            VerifyVariable(function.variable);
            return cost;
        }
        }
        VSK_FAIL();
    }

    void VerifyLiteral(Type type)
    {
        if (type == TypeOf<Integer>)
            ReadIndex();
        else if (type == TypeOf<Number>)
            Require(std::abs(std::bit_cast<double>(Read<std::uint64_t>())) < NumberLiteralLimit,
                    "a number is too large");
        else
            for (int length = 0; Read<std::uint16_t>() != 0; ++length)
                Require(length < MaxStringLength, "a text is too long");
    }

    void VerifyVariable(Type type)
    {
        const std::uint32_t index = ReadIndex();
        Require(index < variables_.size() && variables_[index] == type, "there is no such variable");
    }

    CCost VerifyCall(Type result)
    {
        const CModule* module = module_.GetAssembly().GetModule(static_cast<int>(ReadIndex()));
        // An index above the range of int turns negative in the cast, hence the lower bound below.
        const int index = static_cast<int>(ReadIndex());
        Require(module && 0 <= index && index < module->GetProcedureCount(), "there is no such procedure");
        const CProcedure& callee = module->GetProcedure(index);
        // A call may stand as a statement whatever the procedure returns; as a value it must match
        // the type exactly.
        Require(result == TypeOf<Statement> || result == callee.result, "the procedure has another result");
        // First, since it vouches for the types of the parameters.
        const CCost body = CProcedureVerifier(*module, index, costs_, depth_).Verify();
        // The arguments lie in the caller's code, right after the two indexes, and are read with
        // the caller's position and variables.
        return body + VerifyOperands(callee.parameters);
    }

    // The operands must follow the offsets in their order, without gaps.
    CCost VerifyBlock(const CFunction& function)
    {
        constexpr size_t MaxOperands = 3;
        // Offsets count from the field that holds the end. With two operands the three fields take
        // 12 bytes, so the first offset must be 12; if that operand takes 5 bytes, the second must
        // be 17.
        const size_t start = position_;
        const auto end = Read<std::uint32_t>();
        std::array<std::uint32_t, MaxOperands> offsets{};
        for (size_t i = 0; i < function.operands.size(); ++i)
            offsets[i] = Read<std::uint32_t>();

        std::array<CCost, MaxOperands> costs{};
        for (size_t i = 0; i < function.operands.size(); ++i) {
            Require(offsets[i] == position_ - start, "an offset misses its operand");
            // The first operand runs in any case, and a sequence runs all of its operands. The
            // others may be skipped.
            const int isBranch = i > 0 && function.form != Form::Sequence;
            branchDepth_ += isBranch;
            costs[i] = VerifyOperand(function.operands[i]);
            branchDepth_ -= isBranch;
        }
        Require(end == position_ - start, "an offset misses the end of its block");
        // The first operand and then the worse of the other two. Without a third operand its cost
        // stays zero, and the second one counts in full.
        return costs[0] + Either(costs[1], costs[2]);
    }
};

} // namespace

void VerifyAssembly(const CAssembly& assembly)
{
    // Shared by all modules, so a procedure first reached through a call from another module is
    // not walked again in its own turn.
    CKnownCosts costs;
    for (const CModule& module : assembly.GetModules())
        for (int index = 0; index < module.GetProcedureCount(); ++index)
            CProcedureVerifier(module, index, costs, 0).Verify();
}

} // namespace Kestrel::Qel
