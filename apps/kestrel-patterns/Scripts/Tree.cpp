/*
 * Builds trees whose nodes point to library functions, and flattens such trees into byte code.
 * CTreeBuilder indexes the function tables once, by name and by chains of conversions; its node
 * makers then look up the function that fits the types and take over the operands. Encode walks
 * the statements depth first and appends to the procedure's code, with a table of source lines
 * beside it. Builder and nodes refer to the function set, which must outlive them.
 */
#include "Scripts/Tree.h"

#include "Script/Runtime/ByteCode.h"

#include <bit>

namespace Kestrel::Qel {

namespace {

constexpr int MaxConversions = 3;

class CEncoder {
public:
    explicit CEncoder(CProcedure& procedure) : code_(procedure.code), lines_(procedure.lines) {}

    void Write(const CNode& node)
    {
        if (node.line != 0 && (lines_.empty() || lines_.back().line != node.line))
            lines_.push_back({ static_cast<int>(code_.size()), node.line });
        WriteIndex(node.function->code);
        if (HasBlock(node.function->form))
            return WriteBlock(node.operands);

        // An assignment is laid out as function, value, variable index; other forms without a
        // block put the immediate before the operands.
        const bool isImmediateLast = node.function->form == Form::Assignment;
        const auto writeImmediate = [this](const auto& value) { WriteImmediate(value); };
        if (!isImmediateLast)
            std::visit(writeImmediate, node.immediate);
        for (const CNode& operand : node.operands)
            Write(operand);
        if (isImmediateLast)
            std::visit(writeImmediate, node.immediate);
    }

private:
    std::vector<std::uint8_t>& code_;
    std::vector<CSourceLine>& lines_;

    static bool HasBlock(Form form)
    {
        return form == Form::Conditional || form == Form::And || form == Form::Or || form == Form::Sequence;
    }

    // Writes the lowest byte first and never shrinks the code: a position at the end appends, one
    // inside overwrites.
    template <class Unsigned>
    void WriteAt(size_t position, Unsigned value)
    {
        code_.resize(std::max(code_.size(), position + sizeof value));
        for (size_t i = 0; i < sizeof value; ++i)
            code_[position + i] = static_cast<std::uint8_t>(value >> (8 * i));
    }

    // An index below LongIndexMark takes one byte. Any other takes the mark and then four bytes,
    // so the first byte tells the two apart.
    void WriteIndex(std::uint32_t index)
    {
        code_.push_back(static_cast<std::uint8_t>(std::min<std::uint32_t>(index, LongIndexMark)));
        if (index >= LongIndexMark)
            WriteAt(code_.size(), index);
    }

    // A block starts with one slot more than it has operands, each holding an offset from the
    // block's start. Slot 0 gives the end and slot i + 1 the start of operand i, so an operand can
    // be skipped. With three operands there are four slots, and the first operand starts at 4 *
    // BlockSlotSize.
    void WriteBlock(std::span<const CNode> operands)
    {
        const size_t start = code_.size();
        const auto pointHere = [&](size_t slot) {
            WriteAt(start + slot * BlockSlotSize, static_cast<std::uint32_t>(code_.size() - start));
        };
        // The slots are reserved first, because the length of an operand, nested blocks included,
        // is known only once it is written.
        code_.resize(start + (operands.size() + 1) * BlockSlotSize);
        for (size_t i = 0; i < operands.size(); ++i) {
            pointHere(i + 1);
            Write(operands[i]);
        }
        pointHere(0);
    }

    void WriteImmediate(std::monostate) {}
    void WriteImmediate(int value) { WriteIndex(value); }
    void WriteImmediate(double value) { WriteAt(code_.size(), std::bit_cast<std::uint64_t>(value)); }
    void WriteImmediate(const String& text)
    {
        // The closing zero is written too, so a text of n characters takes 2 * (n + 1) bytes.
        for (const std::uint16_t character : text + u'\0')
            WriteAt(code_.size(), character);
    }
    void WriteImmediate(CCallee callee)
    {
        WriteIndex(callee.module);
        WriteIndex(callee.procedure);
    }
};

} // namespace

void Encode(const CProcedureTree& tree, CProcedure& procedure)
{
    CEncoder encoder(procedure);
    for (const CNode& statement : tree.statements)
        encoder.Write(statement);
}

CTreeBuilder::CTreeBuilder(const CFunctionSet& functions) : functions_(functions)
{
    std::vector<const CFunction*> conversions;
    for (int type = 0; type < TypeCount; ++type) {
        for (const CFunction* function : functions.GetTable(static_cast<Type>(type))) {
            if (!function || function->name.empty())
                continue;
            auto& namesakes = named_[function->name];
            const auto isTwin = [&](const CFunction* other) {
                return std::ranges::equal(other->operands, function->operands);
            };
            // Of functions with the same name and operands the one of the earliest result type
            // stays, so Apply has at most one match. Conversions are collected even if they have
            // such a twin.
            if (std::ranges::none_of(namesakes, isTwin))
                namesakes.push_back(function);
            if (function->form == Form::Conversion)
                conversions.push_back(function);
        }
    }
    FindWays(conversions);
}

void CTreeBuilder::FindWays(std::span<const CFunction* const> conversions)
{
    for (int type = 0; type < TypeCount; ++type)
        ways_[{ static_cast<Type>(type), static_cast<Type>(type) }] = {};
    for (int length = 1; length <= MaxConversions; ++length) {
        // Runs over a copy, so that a way found in this round is not extended before the next; the
        // first way found is therefore a shortest one. With only A to B and B to C, round 1 adds
        // these two and round 2 adds A to C.
        for (const auto& [ends, way] : std::map(ways_)) {
            for (const CFunction* next : conversions) {
                const std::pair longerEnds(ends.first, next->result);
                if (next->operands[0] == ends.second && !ways_.contains(longerEnds))
                    (ways_[longerEnds] = way).push_back(next);
            }
        }
    }
}

std::span<const CFunction* const> CTreeBuilder::FindFunctions(std::string_view name) const
{
    const auto found = named_.find(name);
    return found != named_.end() ? found->second : std::span<const CFunction* const>();
}

std::optional<int> CTreeBuilder::GetConversionCost(Type from, Type to) const
{
    // Two steps to type number 3 cost 2003. Length outweighs type as long as type numbers stay
    // below 1000.
    constexpr int CostOfStep = 1000;
    const auto way = ways_.find({ from, to });
    if (way == ways_.end())
        return std::nullopt;
    return from == to ? 0 : static_cast<int>(way->second.size()) * CostOfStep + static_cast<int>(to);
}

CNode CTreeBuilder::Convert(CNode value, Type to) const
{
    // The first conversion of the way ends up innermost. Without a way at() throws, so
    // GetConversionCost has to be asked first.
    for (const CFunction* conversion : ways_.at({ value.GetType(), to }))
        value = { conversion, ListOf(std::move(value)) };
    return value;
}

CNode CTreeBuilder::Apply(std::string_view name, std::vector<CNode> operands) const
{
    for (const CFunction* function : FindFunctions(name))
        if (std::ranges::equal(function->operands, operands, {}, {}, &CNode::GetType))
            return { function, std::move(operands) };
    VSK_FAIL();
}

CNode CTreeBuilder::Assign(int index, CNode value) const
{
    return { &Find(TypeOf<Statement>, Form::Assignment, value.GetType()), ListOf(std::move(value)), index };
}

CNode CTreeBuilder::JoinVerdict(int index, CNode verdict) const
{
    return { &Find(TypeOf<Boolean>, Form::Assignment, TypeOf<Verdict>),
             ListOf(Variable(TypeOf<Verdict>, index), std::move(verdict)), index };
}

CNode CTreeBuilder::Call(Type result, CCallee callee, std::vector<CNode> arguments) const
{
    return { &Find(result, Form::Call), std::move(arguments), callee };
}

CNode CTreeBuilder::Choose(CNode condition, CNode whenTrue, CNode whenFalse) const
{
    // The type of whenTrue alone picks the function. It is not compared with that of whenFalse
    // here, so the caller must bring both to one type.
    return { &Find(whenTrue.GetType(), Form::Conditional),
             ListOf(std::move(condition), std::move(whenTrue), std::move(whenFalse)) };
}

CNode CTreeBuilder::Sequence(CNode statement, CNode value) const
{
    return { &Find(value.GetType(), Form::Sequence), ListOf(std::move(statement), std::move(value)) };
}

CNode CTreeBuilder::AsStatement(CNode value) const
{
    return value.GetType() == TypeOf<Statement> ? std::move(value) : Apply(DiscardName, ListOf(std::move(value)));
}

const CFunction& CTreeBuilder::Find(Type result, Form form, Type variable) const
{
    for (const CFunction* function : functions_.GetTable(result))
        if (function && function->form == form && function->variable == variable)
            return *function;
    VSK_FAIL();
}

} // namespace Kestrel::Qel
