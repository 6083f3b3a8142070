#include "Platform/Morphology/DictionaryMachine.h"

#include "Platform/Morphology/WordCursor.h"

#include <algorithm>
#include <array>
#include <map>
#include <unordered_map>

namespace Morphology {
namespace {

using namespace Machines;

// The places in the dictionary that a text may lead to, in ascending order.
using CCursors = std::vector<CWordCursor>;
// Many states of an unreadable row stand at the same places.
using CSharedCursors = std::shared_ptr<const CCursors>;

// Reads on from some places in the dictionary. After a few unreadable cells they are most of it, and every way to cut a
// row of them asks again, so the answers that took long are remembered.
class CDictionaryReader {
public:
    explicit CDictionaryReader(const CDictionary& dictionary) : dictionary_(dictionary) {}

    CSharedCursors Read(const CSharedCursors& cursors, std::u16string_view alternatives)
    {
        if (const auto steps = steps_.find(cursors); steps != steps_.end())
            if (const auto known = steps->second.find(alternatives); known != steps->second.end())
                return known->second;
        CCursors reached;
        for (const char16_t character : alternatives)
            Read(*cursors, character, reached);
        std::ranges::sort(reached);
        reached.erase(std::unique(reached.begin(), reached.end()), reached.end());
        const auto result = std::make_shared<const CCursors>(std::move(reached));
        if (cursors->size() + result->size() >= LeastRemembered)
            Remember(cursors, alternatives, result);
        return result;
    }

    bool EndsWord(const CCursors& cursors) const
    {
        return std::ranges::any_of(
            cursors, [this](CWordCursor cursor) { return dictionary_.GetWeight(cursor.node) > 0; });
    }

private:
    // By the number first, since long lists tend to start alike.
    struct ByPlaces {
        bool operator()(const CSharedCursors& a, const CSharedCursors& b) const
        {
            return a->size() != b->size() ? a->size() < b->size() : a != b && *a < *b;
        }
    };
    // An automaton that goes on by one letter only.
    struct COneLetter {
        char16_t letter;

        std::optional<CDictionary::Node> Follow(CDictionary::Node node, char16_t listed) const
        {
            return listed == letter ? std::optional(node) : std::nullopt;
        }
    };
    // By the alternatives.
    using CSteps = std::map<std::u16string, CSharedCursors, std::less<>>;
    // Both are numbers of cursors.
    static constexpr size_t LeastRemembered = 100;
    static constexpr size_t MostRemembered = 16'000'000;

    const CDictionary& dictionary_;
    std::map<CSharedCursors, CSteps, ByPlaces> steps_;
    size_t rememberedCount_ = 0;
    // By a listed letter and the form of a cursor before it: the forms after it, whatever is printed for the letter.
    std::unordered_map<char16_t, std::array<std::vector<CWordCursor::Case>, CWordCursor::CaseCount>> nextForms_;
    // Through any letter, counted from 1, and the last of these steps that led to each place.
    uint32_t stepCount_ = 0;
    std::vector<uint32_t> lastSteps_;

    void Remember(const CSharedCursors& cursors, std::u16string_view alternatives, const CSharedCursors& reached)
    {
        if (rememberedCount_ > MostRemembered) {
            steps_.clear();
            rememberedCount_ = 0;
        }
        steps_[cursors].emplace(alternatives, reached);
        rememberedCount_ += LeastRemembered + reached->size();
    }

    void Read(const CCursors& cursors, char16_t character, CCursors& reached)
    {
        if (character == Unicode::CarrySymbol || character == Unicode::NewLineSymbol) {
            // The root stands for a part that follows a hyphen, which may end the line too.
            std::ranges::copy_if(cursors, std::back_inserter(reached), [&](CWordCursor cursor) {
                return cursor.node != CDictionary::Root || character == Unicode::NewLineSymbol;
            });
        } else if (character == Unicode::UnknownSymbol) {
            ReadAnyLetter(cursors, reached);
        } else {
            bool startsNextPart = CompoundSeparators.find(character) != CompoundSeparators.npos && EndsWord(cursors);
            for (const CWordCursor cursor : cursors) {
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

    void ReadAnyLetter(const CCursors& cursors, CCursors& reached)
    {
        if (nextForms_.empty())
            CollectNextForms();
        ++stepCount_;
        CDictionary::Node node = CDictionary::Root;
        std::vector<CDictionary::CSuccessor> successors = dictionary_.GetSuccessors(node);
        for (const CWordCursor cursor : cursors) {
            if (cursor.node != node)
                successors = dictionary_.GetSuccessors(node = cursor.node);
            for (const CDictionary::CSuccessor& successor : successors)
                if (const auto forms = nextForms_.find(successor.character); forms != nextForms_.end())
                    for (const CWordCursor::Case form : forms->second[static_cast<int>(cursor.form)])
                        Reach({ successor.node, form }, reached);
        }
    }

    // Most places are reached in several ways, and to sort them all would take longer.
    void Reach(CWordCursor cursor, CCursors& reached)
    {
        const size_t place = size_t{ cursor.node } * CWordCursor::CaseCount + static_cast<int>(cursor.form);
        if (place >= lastSteps_.size())
            lastSteps_.resize(place + 1);
        if (std::exchange(lastSteps_[place], stepCount_) != stepCount_)
            reached.push_back(cursor);
    }

    void CollectNextForms()
    {
        using namespace Unicode;
        const Languages::LanguageId language = dictionary_.GetLanguage();
        for (const char16_t letter : dictionary_.GetAlphabet())
            if (LettersSets::Letters().Has(letter))
                for (const char16_t listed : { letter, ConvertToLowerCase(letter, language, SymbolPosition::Inner),
                                               ConvertToUpperCase(letter, language, SymbolPosition::First) })
                    CollectNextForms(listed, letter);
    }

    void CollectNextForms(char16_t listed, char16_t printed)
    {
        for (int form = 0; form < CWordCursor::CaseCount; ++form) {
            const CWordCursor cursor{ CDictionary::Root, static_cast<CWordCursor::Case>(form) };
            std::vector<CWordCursor::Case>& forms = nextForms_[listed][form];
            cursor.Advance(COneLetter{ listed }, dictionary_.GetLanguage(), printed, [&](CWordCursor next, char16_t) {
                if (std::ranges::find(forms, next.form) == forms.end())
                    forms.push_back(next.form);
            });
        }
    }
};

// One state holds every place in the dictionary that the text read so far may have led to, so a step through a cell
// with many alternatives makes one object.
class CDictionaryState final : public IMachineState {
public:
    CDictionaryState(CDictionaryReader& reader, CSharedCursors cursors, StatePtr continuation)
        : reader_(reader), cursors_(std::move(cursors)), continuation_(std::move(continuation))
    {
    }

    void Advance(std::u16string_view alternatives, Position position, CStateSet& successors) const override
    {
        if (position == Position::Normal) {
            CSharedCursors reached = reader_.Read(cursors_, alternatives);
            if (!reached->empty())
                successors.AddState(Vsk::MakeObject<CDictionaryState>(reader_, std::move(reached), continuation_));
        }
        if (continuation_ && EndsWord())
            continuation_->Advance(alternatives, position, successors);
    }

    bool IsFinal() const override { return EndsWord() && (!continuation_ || continuation_->IsFinal()); }
    const void* GetOwner() const override { return &reader_; }

    bool IsEqual(const IMachineState& other) const override
    {
        const auto& state = static_cast<const CDictionaryState&>(other);
        return (cursors_ == state.cursors_ || *cursors_ == *state.cursors_) && continuation_ == state.continuation_;
    }

private:
    CDictionaryReader& reader_;
    CSharedCursors cursors_;
    StatePtr continuation_;

    bool EndsWord() const { return reader_.EndsWord(*cursors_); }
};

class CDictionaryMachine final : public IMachine {
public:
    explicit CDictionaryMachine(std::shared_ptr<const CDictionary> dictionary)
        : dictionary_(std::move(dictionary)), reader_(*dictionary_)
    {
    }

    StatePtr CreateInitialState(StatePtr continuation) const override
    {
        return Vsk::MakeObject<CDictionaryState>(reader_, std::make_shared<const CCursors>(1), std::move(continuation));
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
    mutable CDictionaryReader reader_;
};

} // namespace

MachinePtr CreateMachine(std::shared_ptr<const CDictionary> dictionary)
{
    return Vsk::MakeObject<CDictionaryMachine>(std::move(dictionary));
}

} // namespace Morphology
