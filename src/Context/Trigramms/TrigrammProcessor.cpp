/*
 * Slides a window of three letters over a word and counts the windows that the checker does not
 * know. Letters are first reduced to entries that hold a class, or Ambiguous when their
 * alternatives differ in class. If asked to, ResolveAll then narrows ambiguous letters by their
 * neighbours, which changes the alternatives in the caller's variant. A count is given only when
 * no ambiguous entry is left.
 */
#include "Context/Trigramms/TrigrammProcessor.h"

#include "Context/Models/LetterMatching.h"
#include "Context/Trigramms/TrigrammChecker.h"

namespace Kestrel {

namespace {

constexpr int TrigramLength = 3;

// Serves one call of Process: the entries are collected once and not cleared.
class CTrigrammProcessor {
public:
    CTrigrammProcessor(const CTrigrammChecker& checker, CContextVariant& variant) : checker_(checker), variant_(variant)
    {
    }

    // The number of unknown trigrams, if it can be told.
    std::optional<int> Process(const Vsk::CUnicodeSet& ignored, CTrigrammCheckOptions options);

private:
    // The alternatives of the letter are of different classes.
    static constexpr int Ambiguous = -1;

    // Points into the word of the variant, which must therefore keep its letters in place while
    // the entries are in use.
    struct CEntry {
        CLetter* letter;
        int letterClass;
    };

    bool CollectLetters(const Vsk::CUnicodeSet& ignored);
    int GetClass(const CLetter& letter) const;
    int Count() const { return static_cast<int>(entries_.size()); }
    bool IsAmbiguous(int index) const { return entries_[index].letterClass == Ambiguous; }
    bool HasAmbiguous() const { return std::ranges::count(entries_, Ambiguous, &CEntry::letterClass) > 0; }
    TrigrammPlace GetPlace(int start) const;
    bool IsKnown(int start, TrigrammPlace place) const;
    void Resolve(int index, int start);
    void ResolveAll();

    const CTrigrammChecker& checker_;
    CContextVariant& variant_;
    std::vector<CEntry> entries_;
};

std::optional<int> CTrigrammProcessor::Process(const Vsk::CUnicodeSet& ignored, CTrigrammCheckOptions options)
{
    if (!CollectLetters(ignored))
        return std::nullopt;
    // Too short to hold a trigram, so nothing is unknown, even if a letter is ambiguous.
    if (Count() < TrigramLength)
        return 0;
    if (options.resolves && HasAmbiguous())
        ResolveAll();
    if (HasAmbiguous())
        return std::nullopt;
    int unknown = 0;
    // Five letters give the starts 0, 1 and 2.
    for (int start = 0; start + TrigramLength <= Count(); ++start)
        unknown += !IsKnown(start, options.innerOnly ? TrigrammPlace::Inner : GetPlace(start));
    return unknown;
}

// False when a letter may or may not be one to pass over.
bool CTrigrammProcessor::CollectLetters(const Vsk::CUnicodeSet& ignored)
{
    entries_.reserve(variant_.WordLength());
    for (CLetter& letter : variant_.Word()) {
        if (letter.Offers(ignored) && !letter.IsConfinedTo(ignored))
            return false;
        // Letters left out here close up the word: if b is ignored, abcd has the single trigram
        // acd.
        if (letter.Offers(ignored) || letter.Offers(Unicode::CarrySymbol) || letter.Offers(Unicode::NewLineSymbol))
            continue;
        // Done before the class is taken, so that foreign alternatives do not make the letter
        // ambiguous. This changes the variant even when `resolves` is off.
        if (letter.IsAmbiguous() && letter.Offers(checker_.Alphabet()))
            letter.RestrictTo(checker_.Alphabet());
        entries_.push_back({ &letter, GetClass(letter) });
    }
    return true;
}

int CTrigrammProcessor::GetClass(const CLetter& letter) const
{
    // Needs at least one alternative. Classes 5 and 5 give 5, while 5 and 7 give Ambiguous.
    const int first = checker_.GetClass(letter.alternatives.front());
    const auto isAlike = [&](char16_t c) { return checker_.GetClass(c) == first; };
    return std::ranges::all_of(letter.alternatives, isAlike) ? first : Ambiguous;
}

TrigrammPlace CTrigrammProcessor::GetPlace(int start) const
{
    // Comes first, so the only trigram of a three-letter word counts as First. The compiler lists
    // such a word under both First and Last.
    if (start == 0)
        return TrigrammPlace::First;
    // An abbreviation, or the first half of a hyphenated word, may stop anywhere.
    constexpr char16_t LineEndHyphen[] = { u'-', Unicode::NewLineSymbol, 0 };
    const std::span<const CLetter> trailing = variant_.Trailing();
    // With five letters, start 2 is Last, but Inner if a full stop follows. Inner is the milder
    // question, as the compiler merges the trigrams of Last into it.
    const bool goesOn = CanStartWith(trailing, u".") || (trailing.size() == 2 && CanStartWith(trailing, LineEndHyphen));
    return start + TrigramLength == Count() && !goesOn ? TrigrammPlace::Last : TrigrammPlace::Inner;
}

bool CTrigrammProcessor::IsKnown(int start, TrigrammPlace place) const
{
    return checker_.HasTrigram(place, entries_[start].letterClass, entries_[start + 1].letterClass,
                               entries_[start + 2].letterClass);
}

// Narrows an ambiguous letter by the trigram that begins at `start`, provided that its other letters are settled.
void CTrigrammProcessor::Resolve(int index, int start)
{
    // Leaves when the letter itself is already settled or when one of the other two is not.
    for (int i = start; i < start + TrigramLength; ++i)
        if (IsAmbiguous(i) != (i == index))
            return;
    CEntry& entry = entries_[index];
    std::u16string fitting;
    for (const char16_t c : entry.letter->alternatives) {
        // The entry holds each alternative's class in turn, because IsKnown reads the classes from
        // the entries.
        entry.letterClass = checker_.GetClass(c);
        if (IsKnown(start, GetPlace(start)))
            fitting += c;
    }
    // When no alternative fits, all are kept: the neighbours may be what is wrong.
    if (!fitting.empty())
        entry.letter->alternatives = fitting;
    // Replaces the class left by the last trial. If alternatives of two classes fit, the letter is
    // ambiguous again and a later pass may settle it.
    entry.letterClass = GetClass(*entry.letter);
}

// By the two letters before, then by the two after, then by those on both sides.
void CTrigrammProcessor::ResolveAll()
{
    // The direction matters: a letter settled here helps to settle the next one. The second pass
    // runs backwards for the same reason and is the first to reach letters 0 and 1.
    for (int i = 2; i < Count(); ++i)
        Resolve(i, i - 2);
    for (int i = Count() - TrigramLength; i >= 0; --i)
        Resolve(i, i);
    for (int i = 1; i < Count() - 1; ++i)
        Resolve(i, i - 1);
}

} // namespace

void CheckVariantTrigrams(const CTrigrammChecker& checker, CContextVariant& variant, const Vsk::CUnicodeSet& ignored,
                          CTrigrammCheckOptions options)
{
    variant.unknownTrigrams = CTrigrammProcessor(checker, variant).Process(ignored, options);
}

} // namespace Kestrel
