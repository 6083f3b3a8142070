#include "Platform/Morphology/DictionaryMachine.h"

#include "Platform/Morphology/WordCursor.h"

#include <algorithm>
#include <unordered_map>

namespace Morphology {
namespace {

using namespace Machines;

using CCursors = std::vector<CWordCursor>;
// Many states of an unreadable row stand at the same places.
using CSharedCursors = std::shared_ptr<const CCursors>;

void DropRepeats(CCursors& cursors)
{
    std::ranges::sort(cursors, {}, [](CWordCursor cursor) { return std::pair(cursor.node, cursor.form); });
    cursors.erase(std::unique(cursors.begin(), cursors.end()), cursors.end());
}

// Where any letter leads to. After a few unreadable cells that is most of the dictionary, and every way to cut a row of
// them asks again, so the answers are remembered.
class CAnyLetter {
public:
    explicit CAnyLetter(const CDictionary& dictionary) : dictionary_(dictionary) {}

    CSharedCursors Follow(const CSharedCursors& cursors)
    {
        const auto known = std::ranges::find_if(
            steps_, [&](const CStep& step) { return step.from == cursors || *step.from == *cursors; });
        if (known != steps_.end())
            return known->to;
        if (rememberedCount_ > MaxRemembered) {
            steps_.clear();
            rememberedCount_ = 0;
        }
        if (printedForms_.empty())
            CollectPrintedForms();
        CCursors reached;
        for (const CWordCursor cursor : *cursors)
            for (const CDictionary::CSuccessor& successor : dictionary_.GetSuccessors(cursor.node))
                FollowTo(successor, cursor, reached);
        DropRepeats(reached);
        rememberedCount_ += reached.size();
        return steps_.emplace_back(CStep{ cursors, std::make_shared<const CCursors>(std::move(reached)) }).to;
    }

private:
    struct CStep {
        CSharedCursors from;
        CSharedCursors to;
    };
    // Lets a cursor take one step only.
    struct COneStep {
        CDictionary::CSuccessor successor;

        std::optional<CDictionary::Node> Follow(CDictionary::Node, char16_t listed) const
        {
            return listed == successor.character ? std::optional(successor.node) : std::nullopt;
        }
    };
    static constexpr size_t MaxRemembered = 4'000'000;

    const CDictionary& dictionary_;
    // The letters that a listed one may be printed as.
    std::unordered_map<char16_t, std::u16string> printedForms_;
    std::vector<CStep> steps_;
    size_t rememberedCount_ = 0;

    void CollectPrintedForms()
    {
        using namespace Unicode;
        const Languages::LanguageId language = dictionary_.GetLanguage();
        for (const char16_t letter : dictionary_.GetAlphabet())
            if (LettersSets::Letters().Has(letter))
                for (const char16_t listed : { letter, ConvertToLowerCase(letter, language, SymbolPosition::Inner),
                                               ConvertToUpperCase(letter, language, SymbolPosition::First) })
                    printedForms_[listed] += letter;
    }

    void FollowTo(const CDictionary::CSuccessor& successor, CWordCursor cursor, CCursors& reached) const
    {
        const auto forms = printedForms_.find(successor.character);
        if (forms == printedForms_.end())
            return;
        for (const char16_t printed : forms->second)
            cursor.Advance(COneStep{ successor }, dictionary_.GetLanguage(), printed,
                           [&](CWordCursor next, char16_t) { reached.push_back(next); });
    }
};

// One state holds every place in the dictionary that the text read so far may have led to, so a step through a cell
// with many alternatives makes one object.
class CDictionaryState final : public IMachineState {
public:
    CDictionaryState(const CDictionary& dictionary, CAnyLetter& anyLetter, CSharedCursors cursors,
                     StatePtr continuation)
        : dictionary_(dictionary),
          anyLetter_(anyLetter),
          cursors_(std::move(cursors)),
          continuation_(std::move(continuation))
    {
    }

    void Advance(std::u16string_view alternatives, Position position, CStateSet& successors) const override
    {
        if (position == Position::Normal) {
            CSharedCursors reached = Read(alternatives);
            if (!reached->empty())
                successors.AddState(
                    Vsk::MakeObject<CDictionaryState>(dictionary_, anyLetter_, std::move(reached), continuation_));
        }
        if (continuation_ && EndsWord())
            continuation_->Advance(alternatives, position, successors);
    }

    bool IsFinal() const override { return EndsWord() && (!continuation_ || continuation_->IsFinal()); }
    const void* GetOwner() const override { return &dictionary_; }

    bool IsEqual(const IMachineState& other) const override
    {
        const auto& state = static_cast<const CDictionaryState&>(other);
        return (cursors_ == state.cursors_ || *cursors_ == *state.cursors_) && continuation_ == state.continuation_;
    }

private:
    const CDictionary& dictionary_;
    CAnyLetter& anyLetter_;
    CSharedCursors cursors_;
    StatePtr continuation_;

    bool EndsWord() const
    {
        return std::ranges::any_of(
            *cursors_, [this](CWordCursor cursor) { return dictionary_.GetWeight(cursor.node) > 0; });
    }

    CSharedCursors Read(std::u16string_view alternatives) const
    {
        if (alternatives == std::u16string_view(&Unicode::UnknownSymbol, 1))
            return anyLetter_.Follow(cursors_);
        CCursors reached;
        for (const char16_t character : alternatives)
            Read(character, reached);
        DropRepeats(reached);
        return std::make_shared<const CCursors>(std::move(reached));
    }

    void Read(char16_t character, CCursors& reached) const
    {
        if (character == Unicode::CarrySymbol || character == Unicode::NewLineSymbol) {
            // The root stands for a part that follows a hyphen, which may end the line too.
            std::ranges::copy_if(*cursors_, std::back_inserter(reached), [&](CWordCursor cursor) {
                return cursor.node != CDictionary::Root || character == Unicode::NewLineSymbol;
            });
        } else if (character == Unicode::UnknownSymbol) {
            const CSharedCursors next = anyLetter_.Follow(cursors_);
            reached.insert(reached.end(), next->begin(), next->end());
        } else {
            bool startsNextPart = CompoundSeparators.find(character) != CompoundSeparators.npos && EndsWord();
            for (const CWordCursor cursor : *cursors_) {
                cursor.Advance(
                    dictionary_, dictionary_.GetLanguage(), character,
                    [&](CWordCursor next, char16_t) {
                        reached.push_back(next);
                        startsNextPart |=
                            (character == Apostrophe || character == u'-') && dictionary_.GetWeight(next.node) > 0;
                    });
            }
            if (startsNextPart)
                reached.emplace_back();
        }
    }
};

class CDictionaryMachine final : public IMachine {
public:
    explicit CDictionaryMachine(std::shared_ptr<const CDictionary> dictionary)
        : dictionary_(std::move(dictionary)), anyLetter_(*dictionary_)
    {
    }

    StatePtr CreateInitialState(StatePtr continuation) const override
    {
        return Vsk::MakeObject<CDictionaryState>(*dictionary_, anyLetter_, std::make_shared<const CCursors>(1),
                                                 std::move(continuation));
    }

    // Its states multiply with every alternative, so it is too costly to run over a whole graph.
    bool IsDeterministic() const override { return false; }

    CPositionSets GetAllowedCharacters() const override
    {
        const std::u16string listed = dictionary_->GetAlphabet().ToString();
        Vsk::CUnicodeSet characters(listed + std::u16string(CompoundSeparators));
        characters.Add(Unicode::MakeUpper(listed, dictionary_->GetLanguage(), Unicode::SymbolPosition::Inner));
        characters.Add(std::u16string{ Unicode::CarrySymbol, Unicode::NewLineSymbol, Unicode::UnknownSymbol });
        return { characters };
    }

private:
    std::shared_ptr<const CDictionary> dictionary_;
    mutable CAnyLetter anyLetter_;
};

} // namespace

MachinePtr CreateMachine(std::shared_ptr<const CDictionary> dictionary)
{
    return Vsk::MakeObject<CDictionaryMachine>(std::move(dictionary));
}

} // namespace Morphology
