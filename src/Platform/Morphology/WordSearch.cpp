/*
 * Looks a fuzzy word up by a depth-first walk: a cursor follows the characters that each position
 * offers through a dictionary's automaton until the word ends. Where a part may end, the walk
 * starts again for the rest of the word, so simple words and compounds take the same path. The
 * path lives in shared members: text_ is overwritten in place and joints_ is a stack, so an answer
 * copies both. steps_ counts the work of the whole search; once it is used up, the answers found
 * so far are returned.
 */
#include "Platform/Morphology/WordSearch.h"

#include "Platform/Morphology/WordCursor.h"

#include <algorithm>

namespace Morphology {
namespace {

constexpr size_t MaxAnswers = 48;
// A word of many unread cells matches half the dictionary; nobody could choose among those.
constexpr int MaxSteps = 200'000;
constexpr size_t MaxLength = 255;

// So that "to-day" at the end of a line loses to "today".
constexpr int CompoundPenalty = 5;
// The most that the parts before a closed joint can count for; with the penalty such a compound
// reaches at most 55.
constexpr int ClosedCompoundWeight = 60;
constexpr size_t MinClosedPartLength = 4;

bool WritesClosedCompounds(Languages::LanguageId language)
{
    static const Languages::LanguageId german = Languages::GetId("German");
    return language == german;
}

class CWordSearch {
public:
    CWordSearch(const CRequest& request, CFuzzyWord word) : request_(request), word_(word), text_(word.size(), 0) {}

    std::vector<CAnswer> Run()
    {
        StartPart(0, {});
        // Closed compounds are a second pass, tried only when nothing else fits. steps_ is not
        // reset, so a first pass that ran out of steps leaves Walk none for this one.
        if (answers_.empty()
            && std::ranges::any_of(request_.dictionaries, WritesClosedCompounds, &CDictionary::GetLanguage)) {
            joinsWithoutMark_ = true;
            StartPart(0, {});
        }
        // Stable, so among equal weights the answer found first stays first.
        if (answers_.size() > 1)
            std::ranges::stable_sort(answers_, std::greater(), &CAnswer::weight);
        answers_.resize(std::min(answers_.size(), MaxAnswers));
        return std::move(answers_);
    }

private:
    // The part of a compound that is being read, or the whole of a simple word.
    struct Part {
        int weight = FullWeight; // the least of the parts before it
        bool followsWord = false;
        MatchKind kind = MatchKind::Plain;
        CWordCursor::Case form = CWordCursor::Case::Start;
        size_t start = 0;
        const IWordAutomaton* words = nullptr;
        Languages::LanguageId language = 0;

        // A chain weighs as much as its weakest part: 80, then 50, gives 50. StartPart and Enter
        // fill in start, words and language.
        Part Next(int ownWeight) const { return { std::min(weight, ownWeight), true, kind }; }
    };

    const CRequest& request_;
    CFuzzyWord word_;
    std::u16string text_;
    std::vector<CJoint> joints_;
    std::vector<CAnswer> answers_;
    bool joinsWithoutMark_ = false;
    // The entry that is being followed starts with a capital.
    bool isName_ = false;
    int steps_ = 0;

    void StartPart(size_t start, Part part)
    {
        if (start == word_.size())
            return;
        part.start = start;
        for (const CDictionary* dictionary : request_.dictionaries) {
            part.language = dictionary->GetLanguage();
            Enter(*dictionary, part);
            if (const IWordAutomaton* cached = request_.cache ? request_.cache->FindWords(part.language) : nullptr)
                Enter(*cached, part);
        }
        if (request_.allowsNumbersInCompounds)
            ReadNumber(start, part);
    }

    void Enter(const IWordAutomaton& words, Part part)
    {
        part.words = &words;
        Walk(part.start, part, { IWordAutomaton::Root, part.form });
        // Entries that are listed with a leading hyphen. At the start of the word they need a
        // hyphen before it, hence AfterHyphen; further on the hyphen must already stand in text_.
        if (const auto suffixes = words.Follow(IWordAutomaton::Root, u'-')) {
            if (part.start == 0)
                part.kind = MatchKind::AfterHyphen;
            if (part.start == 0 || text_[part.start - 1] == u'-')
                Walk(part.start, part, { *suffixes, part.form });
        }
    }

    void Walk(size_t position, const Part& part, CWordCursor cursor)
    {
        if (++steps_ > MaxSteps)
            return;
        if (position == word_.size())
            return Finish(part, cursor.node);
        for (const char16_t character : word_[position])
            if (character == Unicode::UnknownSymbol)
                ReadAnyLetter(position, part, cursor);
            else
                Read(position, character, part, cursor);
        if (joinsWithoutMark_)
            JoinWithoutMark(position, part, cursor);
    }

    void ReadAnyLetter(size_t position, const Part& part, CWordCursor cursor)
    {
        if (!request_.isSearch)
            return;
        for (const char16_t character : part.words->GetAlphabet())
            if (LettersSets::Letters().Has(character))
                Read(position, character, part, cursor);
    }

    void Read(size_t position, char16_t character, const Part& part, CWordCursor cursor)
    {
        text_[position] = character;
        // The cursor stays where it is, but the character keeps its place in text_, so text and
        // word stay equally long.
        if (character == Unicode::CarrySymbol || (request_.ignorable && request_.ignorable->Has(character)))
            return Walk(position + 1, part, cursor);

        cursor.Advance(*part.words, part.language, character, [&](CWordCursor next, char16_t listed) {
            if (position == 0)
                isName_ = Unicode::GetSymbolCase(listed) == Unicode::SymbolCase::Upper;
            Walk(position + 1, part, next);
            // The apostrophe belongs to the part on its left, as in l'homme, so the new part
            // begins right behind it. No joint is recorded, so this split costs no penalty.
            if (character == Apostrophe && part.words->GetWeight(next.node) > 0)
                StartPart(position + 1, part.Next(part.words->GetWeight(next.node)));
        });
        if (CompoundSeparators.find(character) != CompoundSeparators.npos) {
            const int weight =
                std::max(part.words->GetWeight(cursor.node), GetWeightBefore(*part.words, cursor.node, character));
            if (weight > 0 && position > part.start)
                Join({ static_cast<int>(position), 1 }, part.Next(weight));
        }
    }

    // Haus|tür, Arbeit|s|zeit
    void JoinWithoutMark(size_t position, const Part& part, CWordCursor cursor)
    {
        // The cursor has not read this position yet, so the part ends just before it. Haus in
        // Haustür ends at position 4, which is just long enough.
        if (position < part.start + MinClosedPartLength || part.words->GetWeight(cursor.node) == 0)
            return;
        const bool isCapitals = cursor.form == CWordCursor::Case::Capitals;
        Part next = part.Next(ClosedCompoundWeight);
        next.form = isCapitals ? CWordCursor::Case::Capitals : CWordCursor::Case::Lowered;
        Join({ static_cast<int>(position), 0 }, next);
        // The same cell may instead be a linking s: in Arbeitszeit position 6 is passed over and
        // the next part starts at 7.
        if (const char16_t link = isCapitals ? u'S' : u's'; word_[position].find(link) != std::u16string_view::npos) {
            text_[position] = link;
            Join({ static_cast<int>(position) + 1, 0 }, next);
        }
    }

    // Reads digits up to the end or to a hyphen. A number lends no weight and does not set
    // followsWord, so 20-year is found through year, while 20-30 gives no answer here.
    void ReadNumber(size_t start, const Part& part)
    {
        // At the start of the word isName_ may still hold the value of an earlier walk.
        isName_ = isName_ && start > 0;
        for (size_t position = start; position < word_.size(); ++position) {
            const std::u16string_view alternatives = word_[position];
            if (position > start && alternatives.find(u'-') != alternatives.npos) {
                text_[position] = u'-';
                Join({ static_cast<int>(position), 1 }, { part.weight, part.followsWord, part.kind });
            }
            const size_t digit = alternatives.find_first_of(u"0123456789");
            if (digit == alternatives.npos)
                return;
            text_[position] = alternatives[digit];
        }
        if (part.followsWord)
            AddAnswer(part.kind, part.weight);
    }

    void Join(CJoint joint, const Part& next)
    {
        joints_.push_back(joint);
        StartPart(joint.start + joint.length, next);
        joints_.pop_back();
    }

    void Finish(const Part& part, IWordAutomaton::Node node)
    {
        // The last part of a closed compound may be one cell shorter than the others: tür in
        // Haustür passes with 3 cells, as 7 is not below 4 + 3.
        if (!joints_.empty() && joints_.back().length == 0
            && word_.size() < joints_.back().start + MinClosedPartLength - 1)
            return;
        AddAnswer(part.kind, std::min(part.weight, part.words->GetWeight(node)));
        // An answer has room for one condition only, so an entry that already needs a hyphen
        // before it gets no further kind.
        if (part.kind == MatchKind::Plain) {
            AddAnswer(MatchKind::BeforeHyphen, std::min(part.weight, GetWeightBefore(*part.words, node, u'-')));
            AddAnswer(MatchKind::BeforeFullStop, std::min(part.weight, GetWeightBefore(*part.words, node, u'.')));
        }
    }

    void AddAnswer(MatchKind kind, int weight)
    {
        if (weight == 0)
            return;
        // Kept at 1 or more, since 0 means no word: 3 - 5 becomes 1.
        if (!joints_.empty())
            weight = std::max(weight - CompoundPenalty, 1);
        const auto same = std::ranges::find_if(
            answers_, [&](const CAnswer& other) { return other.kind == kind && other.text == text_; });
        // Looking through the answers costs time too, so it is charged to the same limit.
        steps_ += static_cast<int>(answers_.size());
        if (same == answers_.end()) {
            answers_.push_back({ text_, kind, weight, joinsWithoutMark_, joints_, isName_ });
            return;
        }
        same->isName = same->isName || isName_;
        if (weight > same->weight)
            *same = { text_, kind, weight, joinsWithoutMark_, joints_, same->isName };
    }
};

} // namespace

std::vector<CAnswer> FindWords(const CRequest& request, CFuzzyWord word)
{
    return word.size() > MaxLength ? std::vector<CAnswer>() : CWordSearch(request, word).Run();
}

} // namespace Morphology
