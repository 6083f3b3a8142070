/*
 * Runs character machines as sets of states that are advanced together. A state adds its
 * successors to a CStateSet, which drops equal ones, so that several paths to the same state cost
 * no more than one. Machines are chained by continuation: each state holds the start of what
 * follows and passes the input on to it where its own machine may end. An input is accepted when
 * any state of the set is final, and rejected when the set is empty.
 */
#include "Platform/Machines/Machine.h"
#include "Platform/Vsk/Strings.h"

#include <Kestrel/Utf8.h>

#include <algorithm>

namespace Machines {

namespace {

class CCharacterSetMachineState : public IMachineState {
public:
    CCharacterSetMachineState(const CPositionSets& characters, StatePtr next)
        : characters_(characters), next_(std::move(next))
    {
    }

    void Advance(std::u16string_view alternatives, Position position, CStateSet& successors) const override
    {
        // Reading one of its characters leaves the machine where it was, so the state is its own
        // successor.
        if (characters_[static_cast<int>(position)].HasOneOf(alternatives))
            successors.AddState(this);
        // The run may end before any character, even the first, so the same input is offered to
        // the continuation too. With digits followed by a set of points, "." is read at once by
        // the second machine.
        if (next_)
            next_->Advance(alternatives, position, successors);
    }
    // An empty run is accepted, so only the continuation can keep this state from being final.
    bool IsFinal() const override { return !next_ || next_->IsFinal(); }
    // The set lives in the machine, so its address is the same for all states of one machine and
    // differs between machines.
    const void* GetOwner() const override { return &characters_; }
    bool IsEqual(const IMachineState& other) const override
    {
        // The cast relies on CStateSet comparing owners first. Continuations are compared by
        // address, so states made with separate continuation objects count as different even if
        // these behave alike.
        return next_ == static_cast<const CCharacterSetMachineState&>(other).next_;
    }
    std::string Dump() const override
    {
        constexpr const char* PositionNames[] = { "Normal", "Subscript", "Superscript" };
        std::string text = "\tCCharacterSetMachine\r\n";
        for (size_t position = 0; position < characters_.size(); ++position) {
            std::string names;
            for (const char16_t c : characters_[position])
                names += ' ' + Vsk::ToUtf8(std::u16string(1, c));
            if (!names.empty())
                text += Vsk::Format("\t\t%s:%s\r\n", PositionNames[position], names.c_str());
        }
        return text;
    }

private:
    // A reference into the machine, which must therefore live longer than the state.
    const CPositionSets& characters_;
    StatePtr next_;
};

class CCharacterSetMachine : public IMachine {
public:
    explicit CCharacterSetMachine(CPositionSets characters) : characters_(std::move(characters)) {}

    StatePtr CreateInitialState(StatePtr continuation) const override
    {
        return new CCharacterSetMachineState(characters_, std::move(continuation));
    }
    bool IsDeterministic() const override { return true; }
    CPositionSets GetAllowedCharacters() const override { return characters_; }

private:
    CPositionSets characters_;
};

// Only the start needs a state of its own: after one step the members' states stand for themselves.
class CAlternationMachineState : public IMachineState {
public:
    explicit CAlternationMachineState(CStateSet members) : members_(std::move(members)) {}

    void Advance(std::u16string_view alternatives, Position position, CStateSet& successors) const override
    {
        // The members add their own successors straight to the set, so this state never appears
        // after the first step.
        for (const StatePtr& member : members_)
            member->Advance(alternatives, position, successors);
    }
    bool IsFinal() const override { return members_.IsFinal(); }
    // The state is its own owner, so IsEqual is reached only when it is compared with itself.
    const void* GetOwner() const override { return this; }
    bool IsEqual(const IMachineState&) const override { return true; }
    std::string Dump() const override
    {
        std::string text = "\tCAlternationMachine\r\n\t{\r\n";
        for (const StatePtr& member : members_)
            text += member->Dump();
        return text + "\t}\r\n";
    }

private:
    CStateSet members_;
};

class CAlternationMachine : public IMachine {
public:
    explicit CAlternationMachine(std::vector<MachinePtr> members) : members_(std::move(members)) {}

    StatePtr CreateInitialState(StatePtr continuation) const override
    {
        CStateSet starts;
        // Every member gets the same continuation object, so paths through different members can
        // meet again in equal states after it.
        for (const MachinePtr& member : members_)
            starts.AddState(member->CreateInitialState(continuation));
        return new CAlternationMachineState(std::move(starts));
    }
    bool IsDeterministic() const override { return false; }
    CPositionSets GetAllowedCharacters() const override { return {}; }

private:
    std::vector<MachinePtr> members_;
};

} // namespace

// The owner is compared first because IsEqual may cast the other state to its own class.
bool CStateSet::Has(const IMachineState& state) const
{
    const void* const owner = state.GetOwner();
    return std::ranges::any_of(
        states_, [&](const StatePtr& member) { return member->GetOwner() == owner && member->IsEqual(state); });
}

void CStateSet::AddState(StatePtr state)
{
    if (!Has(*state))
        states_.push_back(std::move(state));
}

void CStateSet::Merge(const CStateSet& other)
{
    for (const StatePtr& state : other)
        AddState(state);
}

CStateSet CStateSet::Advance(std::u16string_view alternatives, Position position) const
{
    // The successors form a new set and this one stays as it is, so a caller can try several
    // inputs from the same point.
    CStateSet successors;
    for (const StatePtr& state : states_)
        state->Advance(alternatives, position, successors);
    return successors;
}

bool CStateSet::IsFinal() const
{
    return std::ranges::any_of(
        states_, [](const StatePtr& state) { return state->IsFinal(); });
}

bool CStateSet::operator==(const CStateSet& other) const
{
    // Neither set holds equal states twice, so equal sizes and inclusion one way prove equality,
    // in whatever order the states were added.
    return states_.size() == other.states_.size()
           && std::ranges::all_of(
               states_, [&](const StatePtr& state) { return other.Has(*state); });
}

MachinePtr CreateCharacterSetMachine(CPositionSets characters)
{
    return new CCharacterSetMachine(std::move(characters));
}

MachinePtr CreateAlternationMachine(std::vector<MachinePtr> members)
{
    return new CAlternationMachine(std::move(members));
}

} // namespace Machines
