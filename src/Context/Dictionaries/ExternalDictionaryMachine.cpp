/*
 * Wraps a dictionary of the host as a machine whose states remember the letters read so far. Each
 * step adds a letter's alternatives to that prefix and asks the dictionary whether a word may
 * begin so; a yes makes a new state. A state that has read a letter also hands the step to its
 * continuation, because the word may have ended there. States refer to the dictionary without
 * owning it, so the machine or another owner must keep it alive while they are in use.
 */
#include "Context/Dictionaries/ExternalDictionaryMachine.h"

#include "Platform/Languages/Unicode.h"

#include <Kestrel/ExternalDictionary.h>

namespace Kestrel {

namespace {

using namespace Machines;

class CExternalDictionaryMachineState : public IMachineState {
public:
    CExternalDictionaryMachineState(IExternalDictionary& dictionary, StatePtr continuation,
                                    std::vector<std::u16string> letters = {})
        : dictionary_(dictionary), continuation_(std::move(continuation)), letters_(std::move(letters))
    {
    }

    void Advance(std::u16string_view alternatives, Position position, CStateSet& successors) const override
    {
        // The initial state has read nothing and does not let the continuation start, so at least
        // one letter comes before whatever follows the word.
        if (continuation_ && !letters_.empty())
            continuation_->Advance(alternatives, position, successors);
        // The continuation has had its step by now, whatever the position. The prefix itself grows
        // only by letters in the normal position.
        if (position != Position::Normal)
            return;
        // These views point into letters_ and the caller's text, so the new state copies them into
        // strings of its own.
        std::vector<std::u16string_view> prefix(letters_.begin(), letters_.end());
        prefix.push_back(alternatives);
        if (dictionary_.AcceptsPrefix(prefix))
            successors.AddState(
                new CExternalDictionaryMachineState(dictionary_, continuation_, { prefix.begin(), prefix.end() }));
    }
    bool IsFinal() const override { return !continuation_ || continuation_->IsFinal(); }
    const void* GetOwner() const override { return &dictionary_; }
    // The cast is unchecked and the dictionaries are not compared, so this holds only between
    // states of this class with the same owner.
    bool IsEqual(const IMachineState& other) const override
    {
        const auto& state = static_cast<const CExternalDictionaryMachineState&>(other);
        return continuation_ == state.continuation_ && letters_ == state.letters_;
    }
    std::string Dump() const override
    {
        std::string text = "\tCExternalDictionaryMachineState\r\n\t";
        for (const std::u16string& letter : letters_) {
            text += '(';
            for (const char16_t c : letter)
                text += std::to_string(c);
            text += ')';
        }
        return text + "\r\n";
    }

private:
    IExternalDictionary& dictionary_;
    StatePtr continuation_;
    // The alternatives of each letter read so far.
    std::vector<std::u16string> letters_;
};

class CExternalDictionaryMachine : public IMachine {
public:
    explicit CExternalDictionaryMachine(std::shared_ptr<IExternalDictionary> dictionary)
        : dictionary_(std::move(dictionary))
    {
    }

    StatePtr CreateInitialState(StatePtr continuation) const override
    {
        return new CExternalDictionaryMachineState(*dictionary_, std::move(continuation));
    }
    bool IsDeterministic() const override { return true; }
    CPositionSets GetAllowedCharacters() const override { return { LettersSets::AssignedCharacters() }; }

private:
    std::shared_ptr<IExternalDictionary> dictionary_;
};

} // namespace

MachinePtr CreateExternalDictionaryMachine(std::shared_ptr<IExternalDictionary> dictionary)
{
    VSK_ASSERT(dictionary);
    return new CExternalDictionaryMachine(std::move(dictionary));
}

} // namespace Kestrel
