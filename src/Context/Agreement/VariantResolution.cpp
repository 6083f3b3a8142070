/*
 * Copies the readings of a word, multiplies those that stay ambiguous, and then narrows every
 * letter down to one character. Expand makes the copies, with a variant for zeros and other case
 * forms; Resolve then takes each copy through geometry, the recognizer's case, strokes and
 * translations, from one step to the next with fewer characters left. What is still open at the
 * end is cut to the first character. Unwanted readings are removed last, when the words are final,
 * and one is always kept.
 */
#include "Context/Agreement/VariantResolution.h"

#include "Context/Agreement/CaseForms.h"
#include "Context/Agreement/HeuristicTranslationsFilter.h"
#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Dictionaries/ProhibitedWords.h"
#include "Context/Geometry/GeometryAnalyzer.h"
#include "Context/Models/Model.h"
#include "Context/Variants/LetterCaseSets.h"
#include "Graphemes/Shapes/NamedGridSets.h"

#include <limits>

namespace Kestrel {

namespace {

bool IsZeroOrO(const CLetter& letter)
{
    return letter.grapheme == "O"_grid && letter.IsAmbiguous() && letter.Offers(u'0');
}

// Only round letters that are still ambiguous are touched, so erasing the zero leaves them another
// character.
template <class Test>
void DecideZeros(CContextVariant& variant, Test isZero)
{
    for (CLetter& letter : variant.letters) {
        if (!IsZeroOrO(letter))
            continue;
        if (isZero(letter))
            letter.alternatives = u'0';
        else
            std::erase(letter.alternatives, u'0');
    }
}

// Adds a second reading to the list, which holds one, when its round letters may be zeros.
void SplitZeroAndO(CVariantList& readings)
{
    CContextVariant& variant = readings.front();
    bool hasSlashedZero = false;
    bool hasSlashedLetter = false;
    double narrowest = std::numeric_limits<double>::max();
    double widest = 0;
    for (const CLetter& letter : variant.letters) {
        if (letter.grapheme == "O1"_grid)
            (letter.IsOnly(u'0') ? hasSlashedZero : hasSlashedLetter) = true;
        if (IsZeroOrO(letter)) {
            narrowest = std::min(narrowest, letter.Aspect());
            widest = std::max(widest, letter.Aspect());
        }
    }
    // With no round letter to decide, narrowest keeps its huge start value and widest stays 0.
    if (narrowest > widest)
        return;

    // A word that slashes its zeros has none among its plain round letters, so one reading is
    // enough.
    if (hasSlashedZero && !hasSlashedLetter) {
        DecideZeros(
            variant, [](const CLetter&) { return false; });
    } else if (10 * narrowest > 9 * widest) {
        // Aspects of 0.92 and 1.0 get here, as 9.2 > 9, and count as one kind. The copy is made
        // first and keeps both characters for the later steps; then the first reading takes all of
        // them as zeros.
        readings.push_back(variant);
        DecideZeros(variant, [](const CLetter&) { return true; });
    } else {
        // With aspects of 0.6 and 1.0 the middle is 0.8, so the copy reads the narrow one as a
        // zero and the wide one as a letter, while the first reading stays open.
        DecideZeros(
            readings.emplace_back(variant),
            [&](const CLetter& letter) { return 2 * letter.Aspect() < narrowest + widest; });
    }
}

void Expand(const CContextVariant& variant, TextTypes lineFlags, CVariantList& result)
{
    CVariantList readings{ variant };
    variant.model->ProcessDictionaryCandidates(readings);
    VSK_ASSERT(readings.size() == 1);
    if (readings.front().HasAmbiguousLetter()) {
        if (!lineFlags.Has(TextType::RuledText))
            SplitZeroAndO(readings);
        using enum ReadingFlag;
        // Case forms are made from the first reading only, not from the one that the split may
        // have added.
        if (!variant.flags.HasAny({ AlternateCase, HasDictionaryCorrection, DictionaryWord })
            && !variant.IsInLanguage("User"_language))
            AddCaseForms(readings.front(), readings);
    }
    result.splice(result.end(), readings);
}

void ResolveByGeometry(CContextVariant& variant, int height, TextTypes lineFlags)
{
    const CGeometryAnalyzer geometry(variant, height, lineFlags);
    for (int i = 0; i < variant.LetterCount(); ++i) {
        if (!variant.letters[i].IsAmbiguous())
            continue;
        std::u16string best;
        int least = std::numeric_limits<int>::max();
        for (const char16_t c : variant.letters[i].alternatives) {
            // Penalties of 3, 1 and 1 leave the last two characters: a smaller penalty empties the
            // list and an equal one extends it. The first character always gets in, so the result
            // is not empty.
            const int penalty = geometry.PenaltyOfCharacter(i, c);
            if (penalty < least)
                best.clear();
            if (penalty <= least)
                best += c;
            least = std::min(least, penalty);
        }
        variant.SetLetterAlternatives(i, best);
    }
}

// A user pattern remembers whether it was a capital.
void ResolveByRecognizerCase(CContextVariant& variant)
{
    for (CLetter& letter : variant.letters) {
        // The case restricts a letter only when it offers a character of that case, so no letter
        // is left empty.
        const Unicode::SymbolCase letterCase = letter.CachedCase();
        if (letterCase != Unicode::SymbolCase::None && !StickGrids().Has(letter.Chosen().grid)
            && letter.Offers(LetterCaseSet(letterCase)))
            letter.RestrictTo(LetterCaseSet(letterCase));
    }
}

// In a font whose ones have a flag, a plain stick is no one.
void ResolveStick(CContextVariant& variant, int index, const CLetterShapes& shapes)
{
    // A flagged one that was settled earlier still offers 1, so it goes on ruling out the plain
    // sticks after it.
    const auto isFlaggedOne = [](const CLetter& letter) { return letter.IsFlaggedOne() && letter.Offers(u'1'); };
    CLetter& letter = variant.letters[index];
    if (isFlaggedOne(letter))
        letter.alternatives = u'1';
    else if (letter.grapheme != "1"_grid
             && (std::ranges::any_of(variant.letters, isFlaggedOne) || shapes.IsTooNarrowForOne(letter.Aspect())))
        std::erase(letter.alternatives, u'1');
}

// Of the substitutes for a grapheme, those that print itself makes likely go before those of damage.
void PreferLookAlikes(CContextVariant& variant, int index)
{
    CLetter& letter = variant.letters[index];
    if (!letter.IsAmbiguous() || IsUserGrid(letter.grapheme))
        return;
    const std::span<const CTranslation> translations =
        variant.Analyzer().TranslationTable().GetTranslations(letter.grapheme);
    std::u16string kept = letter.alternatives;
    std::erase_if(kept, [&](char16_t c) {
        return std::ranges::none_of(translations, [&](const CTranslation& t) {
            return t.flags.HasAny(LookAlikeTranslationFlags) && t.ServesCase(variant.IsSmallCaps()) && t.Holds(c);
        });
    });
    // When none of the characters is a look-alike, the letter keeps them all.
    if (!kept.empty())
        letter.alternatives = std::move(kept);
}

void ResolveStrokesAndTranslations(CContextVariant& variant, const CContextFragment& fragment)
{
    for (int i = 0; i < variant.LetterCount(); ++i) {
        const CLetter& letter = variant.letters[i];
        if (!letter.IsAmbiguous())
            continue;
        // Any step may settle the letter in place, so its ambiguity is asked again before a stick
        // is judged.
        variant.FilterLetterAlternatives(i, true, false);
        if (letter.IsAmbiguous() && StickGrids().Has(letter.grapheme))
            ResolveStick(variant, i, fragment.LeftContext().shapes);
        variant.FilterLetterAlternativesByLeftContext(i, fragment.GetTranslationTable(), true, false);
        PreferLookAlikes(variant, i);
    }
}

void CheckTrigrams(CContextVariant& variant)
{
    if (!variant.IsDictionaryWord())
        variant.model->CheckTrigrams(variant, false);
}

void ForceSingleCharacters(CContextVariant& variant)
{
    FilterTranslations(variant);
    // Must come before the cut, after which no letter is ambiguous any more.
    if (variant.HasAmbiguousLetter())
        variant.flags.Set(ReadingFlag::CutToFirstCharacters);
    // Needs at least one character in each letter, since resize would fill an empty string with a
    // null character.
    for (CLetter& letter : variant.letters)
        letter.alternatives.resize(1);
}

void Resolve(CContextVariant& variant, const CContextFragment& fragment, int xHeight)
{
    if (variant.HasAmbiguousLetter()) {
        // A height of 20 with an offset of 3 is judged as 17. A height of 0 is unknown, and one
        // that does not exceed the offset would leave nothing to measure by.
        if (xHeight != 0 && xHeight > fragment.StrokeOffset())
            ResolveByGeometry(variant, xHeight - fragment.StrokeOffset(), fragment.LineFlags());
        if (variant.HasAmbiguousLetter())
            ResolveByRecognizerCase(variant);
        ResolveStrokesAndTranslations(variant, fragment);
    }
    CheckTrigrams(variant);
    if (variant.HasAmbiguousLetter()) {
        ForceSingleCharacters(variant);
        CheckTrigrams(variant);
    }
}

// A word must come out as something, even when all its readings are prohibited.
void RemoveProhibitedWords(CVariantList& readings, const CContextFragment& fragment)
{
    CVariantList removed;
    fragment.Analyzer().ProhibitedWords().RemoveMatches(readings, removed);
    if (readings.empty())
        readings.splice(readings.end(), removed, removed.begin());
}

// Small capitals without a small letter are just capitals.
void RemoveNeedlessSmallCaps(CVariantList& readings)
{
    // Going from the end and stopping at one reading keeps the first when all are needless. After
    // erase the iterator stands behind the gap, and the next decrement takes it to the reading
    // before.
    for (auto reading = readings.end(); reading != readings.begin() && readings.size() > 1;) {
        --reading;
        if (reading->IsSmallCaps() && !AnyOffers(reading->letters, LettersSets::LowercaseLetters()))
            reading = readings.erase(reading);
    }
}

} // namespace

CVariantList ResolveFragmentVariants(const CContextFragment& fragment, int xHeight)
{
    VSK_ASSERT(!fragment.variants.empty());
    CVariantList readings;
    for (const CContextVariant& variant : fragment.variants)
        Expand(variant, fragment.LineFlags(), readings);
    for (CContextVariant& reading : readings)
        Resolve(reading, fragment, xHeight);
    RemoveProhibitedWords(readings, fragment);
    RemoveNeedlessSmallCaps(readings);
    return readings;
}

} // namespace Kestrel
