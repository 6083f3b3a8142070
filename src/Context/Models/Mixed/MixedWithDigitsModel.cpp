/*
 * Reads tokens made of letters, a number and letters again, with the two letter runs belonging to
 * the two languages in either order. The base class first filters fragments against one wide
 * alphabet from Describe, which cannot tell the parts apart. OnInitialized then derives the
 * narrower sets of the parts from the completed alphabet, and FinishVariants uses them to find the
 * separators, settle which stretch is the number and narrow the letters in place. A reading that
 * fits neither language order is deleted.
 */
#include "Context/Models/Mixed/MixedWithDigitsModel.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/CharacterSets.h"
#include "Context/Models/LetterMatching.h"
#include "Context/Models/Mixed/MixedWordModels.h"

namespace Kestrel {

namespace {

// The shortest form has one character in each part and two separators, as in A-1-B.
constexpr int MinLength = 5;

} // namespace

std::optional<CTokenForm> CMixedWithDigitsModel::Describe()
{
    if (!Analyzer().HasActiveNaturalLanguage())
        return std::nullopt;
    for (const int part : { 0, 1 })
        letters_[part] = Languages()[part]->letters | "CARRY"_symbols;
    CTokenForm form{ .innerCharacters = CharacterSets::Separators() | "'"_symbols,
                     .needsInnerCharacter = true,
                     .takesLanguagePunctuation = true,
                     .language = Languages()[Languages()[0]->writingSystem != WritingSystem::Latin ? 0 : 1]->id };
    form.alphabets.Body() = letters_[0] | letters_[1] | DigitCharacters() | "UNKNOWN"_symbols;
    return form;
}

void CMixedWithDigitsModel::OnInitialized()
{
    // An unread character may be a letter, but does not make a number.
    numberCharacters_ = DigitCharacters() | (Alphabets().Body() - letters_[0] - letters_[1] - "UNKNOWN"_symbols);
    // The separators join the letter sets after the number's set is computed, since that
    // computation subtracts the letter sets and would otherwise lose the separators.
    for (Vsk::CUnicodeSet& letters : letters_)
        letters |= InnerCharacters() | "UNKNOWN"_symbols;
}

bool CMixedWithDigitsModel::AcceptsFragment(const CContextVariant& variant) const
{
    return variant.LetterCount() >= MinLength && CModel::AcceptsFragment(variant);
}

int CMixedWithDigitsModel::GetLengthWeight(int letterCount) const
{
    return ByLength({ 0, 0, 0, 0, 0, 6, 9, 12, 15, 17 }, letterCount);
}

void CMixedWithDigitsModel::FinishVariants(CVariantList& variants) const
{
    CModel::FinishVariants(variants);
    KeepIf(variants, [this](CContextVariant& variant) {
        // ReadParts narrows letters once success is certain, so a failed first order leaves the
        // reading intact for the second.
        const std::vector<int> separators = FindSeparators(variant);
        return ReadParts(variant, separators, 0, 1) || ReadParts(variant, separators, 1, 0);
    });
}

// None when one of them lacks a character on either side.
std::vector<int> CMixedWithDigitsModel::FindSeparators(const CContextVariant& variant) const
{
    std::vector<int> separators;
    for (int i = variant.wordStart; i < variant.wordEnd; ++i) {
        if (!variant.letters[i].Offers(InnerCharacters()))
            continue;
        // A separator at either edge, or two in a row as in A-1--B, voids the whole list, and
        // ReadParts then fails for having fewer than two.
        if (i == variant.wordStart || i == variant.wordEnd - 1 || (!separators.empty() && separators.back() == i - 1))
            return {};
        separators.push_back(i);
    }
    return separators;
}

bool CMixedWithDigitsModel::ReadParts(CContextVariant& variant, std::span<const int> separators, int first,
                                      int last) const
{
    const auto head = [&](int separator) { return variant.Letters(variant.wordStart, separators[separator]); };
    const auto tail = [&](int separator) { return variant.Letters(separators[separator] + 1, variant.wordEnd); };
    const auto between = [&](int open, int close) { return variant.Letters(separators[open] + 1, separators[close]); };
    const int count = static_cast<int>(separators.size());
    if (count < 2 || !AllOffer(head(0), letters_[first]) || !AllOffer(tail(count - 1), letters_[last]))
        return false;

    // Letter runs may contain separators, so the number is squeezed from both sides. In AB-CD-12-E
    // the separators are at 2, 5 and 8: AB-CD can be letters, which moves lastOpen to 1, while
    // 12-E cannot, which leaves firstClose at 2. The number is then 12.
    int lastOpen = 0;
    while (lastOpen < count - 2 && AllOffer(head(lastOpen + 1), letters_[first]))
        ++lastOpen;
    int firstClose = count - 1;
    while (firstClose > 1 && AllOffer(tail(firstClose - 1), letters_[last]))
        --firstClose;

    // When something can only be the number, it is all of it; otherwise the first stretch that can be is.
    for (int open = firstClose > lastOpen ? lastOpen : 0; open <= lastOpen; ++open) {
        const int close = std::max(open + 1, firstClose);
        if (!AllOffer(between(open, close), numberCharacters_))
            continue;
        // The results of Keep can be ignored, because the checks above found that these letters
        // offer the sets and none can end up empty.
        Keep(head(open), letters_[first]);
        Keep(variant.letters[separators[open]], InnerCharacters());
        Keep(between(open, close), numberCharacters_);
        Keep(variant.letters[separators[close]], InnerCharacters());
        Keep(tail(close), letters_[last]);
        // The number takes the language of the first run; the closing separator goes with the
        // last.
        TagLetterLanguages(variant, separators[close], Languages()[first]->id, Languages()[last]->id);
        return true;
    }
    return false;
}

} // namespace Kestrel
