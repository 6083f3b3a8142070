// Character machines read a word one position at a time and tell whether it can still become, or already is, a word
// that they accept. Dictionaries and regular expressions are such machines, and so is a run of punctuation.
#pragma once

#include <Kestrel/Object.h>
#include <Kestrel/UnicodeSet.h>

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace Machines {

class CStateSet;

// Where a character stands on the line.
enum class Position { Normal, Subscript, Superscript };
// A set of characters for each position.
using CPositionSets = std::array<Vsk::CUnicodeSet, 3>;

// A state never changes, and must not outlive its machine.
class IMachineState : public Vsk::IObject {
public:
    // Adds the states reached by reading any one of the alternatives.
    virtual void Advance(std::u16string_view alternatives, Position position, CStateSet& successors) const = 0;
    virtual bool IsFinal() const = 0;
    // Identifies the machine.
    virtual const void* GetOwner() const = 0;
    // Called only for a state of the same owner.
    virtual bool IsEqual(const IMachineState& other) const = 0;
    // Lines of UTF-8 for a log; nothing for a state that is a mere number.
    virtual std::string Dump() const { return {}; }
};

using StatePtr = Vsk::CPtr<const IMachineState>;

class IMachine : public Vsk::IObject {
public:
    // Once the machine has read something that it accepts, reading may go on in the continuation, which may be null.
    virtual StatePtr CreateInitialState(StatePtr continuation) const = 0;
    virtual bool IsDeterministic() const = 0;
    // What the machine can read, if it knows.
    virtual CPositionSets GetAllowedCharacters() const = 0;
};

using MachinePtr = Vsk::CPtr<const IMachine>;

// All the states that a chain of machines may be in. An empty set has rejected its input.
class CStateSet {
public:
    CStateSet() = default;
    explicit CStateSet(StatePtr state) { AddState(std::move(state)); }

    // Does nothing when an equal state is there.
    void AddState(StatePtr state);
    void Merge(const CStateSet& other);

    CStateSet Advance(std::u16string_view alternatives, Position position) const;
    bool IsFinal() const;
    bool IsEmpty() const { return states_.empty(); }
    bool operator==(const CStateSet& other) const;

    // In the order in which they were added.
    auto begin() const { return states_.begin(); }
    auto end() const { return states_.end(); }

private:
    bool Has(const IMachineState& state) const;

    std::vector<StatePtr> states_;
};

// Accepts any run of the characters, even an empty one.
MachinePtr CreateCharacterSetMachine(CPositionSets characters);
// Accepts what any of the members does.
MachinePtr CreateAlternationMachine(std::vector<MachinePtr> members);

} // namespace Machines
