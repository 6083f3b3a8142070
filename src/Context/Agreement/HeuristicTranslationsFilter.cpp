/*
 * Settles letters that still offer several classes by walking once through the reading from left
 * to right. At each start it measures how far small letters, capitals and digits would reach,
 * picks one stretch, strips its letters of characters from other classes and goes on behind it.
 * Choices look back at the letter before, so they depend on what earlier stretches have left
 * there.
 */
#include "Context/Agreement/HeuristicTranslationsFilter.h"

#include "Context/Models/Model.h"
#include "Context/Variants/LayerReadings.h"
#include "Graphemes/Languages/CharacterTools.h"

namespace Kestrel {

namespace {

using LettersSets::Letters;
using LettersSets::LowercaseLetters;
using LettersSets::UppercaseLetters;

// Letters from the current start up to but not including end. The set is held by reference and
// must outlive the stretch, so no temporary may be passed to Longest.
struct CClassStretch {
    const Vsk::CUnicodeSet& characters;
    int end;
};

class CHeuristicTranslationsFilter {
public:
    explicit CHeuristicTranslationsFilter(CContextVariant& variant) : variant_(variant) {}

    void Run()
    {
        while (start_ < variant_.LetterCount()) {
            const CClassStretch stretch = ChooseStretch();
            for (CLetter& letter : variant_.Letters(start_, stretch.end))
                if (!IsNeutral(letter))
                    Restrict(letter, stretch.characters);
            // If the first letter fits no class, the stretch is empty; the letter then stays
            // untouched and the walk still moves on by one.
            start_ = std::max(stretch.end, start_ + 1);
        }
    }

private:
    CContextVariant& variant_;
    int start_ = 0;

    void Restrict(CLetter& letter, const Vsk::CUnicodeSet& characters) const
    {
        // Characters that the layer confirms survive even outside the class of the stretch.
        const std::u16string confirmed = GetLayerConfirmedCharacters(variant_, letter);
        std::erase_if(letter.alternatives,
                      [&](char16_t c) { return !characters.Has(c) && confirmed.find(c) == confirmed.npos; });
    }

    // A neutral letter fits any class, so it never ends a stretch by its characters, and it keeps
    // all its alternatives. In a URL the full stop is not neutral.
    bool IsNeutral(const CLetter& letter) const
    {
        return letter.Offers(Unicode::UnknownSymbol) || (letter.Offers(u'.') && !variant_.model->Is(ModelClass::URL));
    }

    // Indices outside the reading are allowed and simply do not fit; callers ask for the letter
    // before the first and the one past the last.
    bool Fits(int index, const Vsk::CUnicodeSet& characters) const
    {
        return 0 <= index && index < variant_.LetterCount()
               && (IsNeutral(variant_.letters[index]) || variant_.letters[index].Offers(characters));
    }

    CClassStretch Longest(const Vsk::CUnicodeSet& characters) const
    {
        int end = start_;
        // A stretch also ends where the script position changes. Fits comes first because it
        // guards the access to the letter.
        while (Fits(end, characters) && variant_.letters[end].Position() == variant_.letters[start_].Position())
            ++end;
        return { characters, end };
    }

    // How far back a stretch that holds letter `index` could begin.
    int ReachBack(int index, const Vsk::CUnicodeSet& characters) const
    {
        int first = index + 1;
        while (first > start_ && !IsNeutral(variant_.letters[first - 1])
               && variant_.letters[first - 1].Offers(characters))
            --first;
        // If the letter at index does not fit itself, the result is index, which means nothing is
        // given up.
        return std::min(first, index);
    }

    // Capitals leave to a number what can be its first digits, and to a word all but its first letter.
    CClassStretch LongestCapitals() const
    {
        // For A, B, O or 0, 5 the capitals reach 3, but a number could begin at 2, so they end
        // there and leave 05. For A, S or s, h they reach 2, but a word could begin at 1, so they
        // keep only the A.
        CClassStretch capitals = Longest(UppercaseLetters());
        if (capitals.end < variant_.LetterCount()) {
            const int wordStart = ReachBack(capitals.end, LowercaseLetters());
            const int numberStart = ReachBack(capitals.end, DigitCharacters());
            if (numberStart <= wordStart)
                capitals.end = numberStart;
            else if (wordStart - start_ < 2)
                capitals.end = wordStart;
        }
        return capitals;
    }

    CClassStretch ChooseStretch() const
    {
        const CLetter& first = variant_.letters[start_];
        const CClassStretch small = Longest(LowercaseLetters());
        const CClassStretch capitals = LongestCapitals();
        const CClassStretch digits = Longest(DigitCharacters());
        // Raised or lowered characters are taken as digits even on a tie; elsewhere small letters
        // win ties.
        if (first.Position() != ScriptPosition::Normal && digits.end >= std::max(small.end, capitals.end))
            return digits;
        if (small.end >= std::max(capitals.end, digits.end))
            return small;
        // A tie between capitals and digits, such as a lone O or 0, goes to the capital only if a
        // small letter stands next to it.
        const bool isBesideSmallLetter = Fits(start_ - 1, LowercaseLetters()) || Fits(capitals.end, LowercaseLetters());
        if (capitals.end > digits.end || (capitals.end == digits.end && isBesideSmallLetter))
            return capitals;
        // In text without spacing rules a longer run of letters in mixed case still beats the
        // digits.
        const CClassStretch letters = Longest(Letters());
        return first.cell->GetTextType().Has(TextType::NoSpacingRules) && letters.end > digits.end ? letters : digits;
    }
};

} // namespace

void FilterTranslations(CContextVariant& variant)
{
    // A variant in the "User" language keeps all its alternatives.
    if (!variant.IsInLanguage("User"_language))
        CHeuristicTranslationsFilter(variant).Run();
}

} // namespace Kestrel
