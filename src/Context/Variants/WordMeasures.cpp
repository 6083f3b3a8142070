/*
 * Reduces a finished reading to the counts, flags and means from which its reliability is graded.
 * The constructor first sorts the word into a WordKind by its model, then drops a closing line
 * break, looks at the word as a whole, and finally goes once over the letters to add up qualities,
 * pattern confidences and classifier weights. The symbol sets at the top decide which letters
 * could just as well be dirt, signs or scratches, and so do not count as reliable.
 */
#include "Context/Variants/WordMeasures.h"

#include "Context/Models/Model.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Results/CellQuality.h"
#include "Recognizers/LetterWeight.h"

namespace Kestrel {

namespace {

// What a speck of dirt is read as.
const Vsk::CUnicodeSet& SpeckSymbols()
{
    static const Vsk::CUnicodeSet symbols =
        R"(UNKNOWN ` _ . , " ' ; : ~ - -- ^ dg ... "2 "3 '1 '2 '3 '4 ,1)"_symbols | BulletCharacters();
    return symbols;
}

const Vsk::CUnicodeSet& SignSymbols()
{
    return "@ # $ % & * ! ? | / \\ dag ddag"_symbols;
}

const Vsk::CUnicodeSet& PunctuationSymbols()
{
    // Contains the speck and sign symbols as well, so a word made up of those alone also counts as
    // punctuation.
    static const Vsk::CUnicodeSet symbols =
        ") ( ] [ bl br dg (R) TM >> << prm >1 as 2s 3s 1s 0s +"_symbols | SpeckSymbols() | SignSymbols();
    return symbols;
}

// Rules and scratches are read as these.
bool IsStickOrComb(char16_t c)
{
    return "l 1 | i I j _I _i _ш _Ш _щ _Щ"_symbols.Has(c);
}

// The order of the tests matters. Word and RegExp are split off first, so a regular reading of
// another model becomes a ConfirmedToken whatever its class. Classes that no list names, such as
// UnmodelWord, end as Other.
WordKind KindOf(const CContextVariant& variant)
{
    using enum ModelClass;
    const CModel& model = *variant.model;
    if (model.IsAny({ Word, RegExp }))
        return variant.IsRegularWord() ? WordKind::ConfirmedWord : WordKind::Word;
    if (variant.IsRegularWord())
        return WordKind::ConfirmedToken;
    if (model.IsAny({ RomanNumber, NumberPlusSuffix, PrefixPlusNumber, PhoneNumber, URL }))
        return WordKind::NumericToken;
    if (model.IsAny({ Abbreviations, DualLangWord, LangDigitWord, InnerDigits, MixedWithDigits, MixedUnmodelWord,
                      PunctString, FilePath }))
        return WordKind::Token;
    return model.IsAny({ Number, ArabicNumber, JournalIndex, LegalRule }) ? WordKind::Number : WordKind::Other;
}

bool IsReliable(const CLetter& letter, bool isInPunctuation)
{
    const char16_t c = letter.Character();
    // In a word of punctuation, signs are what is expected, so they can be reliable, but from
    // quality 51 instead of 45. In other words a sign, a speck or a stick-like letter is not
    // reliable at any quality.
    if (isInPunctuation)
        return !SpeckSymbols().Has(c) && letter.Quality() >= (SignSymbols().Has(c) ? 51 : 45);
    return !PunctuationSymbols().Has(c) && !IsStickOrComb(c) && letter.Quality() >= 45;
}

} // namespace

CWordMeasures::CWordMeasures(const CContextVariant& variant) : kind(KindOf(variant)), cjkCount(variant.cjkLetterCount)
{
    // The comparison counts as 1 when the last letter can be nothing but a line break. The variant
    // must have at least one letter.
    length = variant.LetterCount() - variant.letters.back().IsOnly(Unicode::NewLineSymbol);
    // A lone line break leaves the defaults in place and avoids means with a zero denominator.
    if (length == 0)
        return;
    const std::span<const CLetter> letters = variant.Letters(0, length);
    first = letters.front().Character();
    startsWithBullet = BulletCharacters().Has(first);
    // Only a line break between the first and last letters counts: of five letters, those at 1 to
    // 3 are examined.
    isHyphenated = length > 2 && AnyOffers(letters.subspan(1, length - 2), Unicode::NewLineSymbol);
    isUniform = AllOffer(letters, first);
    // Must be known before the loop, because IsReliable judges letters differently inside
    // punctuation.
    isPunctuation = variant.model->Is(ModelClass::PunctString) || AllOffer(letters, PunctuationSymbols());

    int qualitySum = 0;
    int omnifontSum = 0;
    int rasterSum = 0;
    for (const CLetter& letter : letters) {
        const CRecVariant& chosen = letter.Chosen();
        // Dashes, dots and commas are left out, so a pattern for such small marks cannot make a
        // word look trained. Confidences below 50 still add to userSum without raising
        // trainedCount.
        if (chosen.Has(VariantFlag::Cache) && !letter.Offers("- . ,"_symbols)) {
            userSum += chosen.cache.confidence;
            trainedCount += chosen.cache.confidence >= 50;
        }
        reliableCount += IsReliable(letter, isPunctuation);
        // One speck symbol among the alternatives is enough here, while IsReliable looks at the
        // chosen character. A sign counts as a speck only when its quality is below 35.
        speckCount += letter.Offers(SpeckSymbols()) || (letter.Offers(SignSymbols()) && chosen.quality < 35);
        justPerfectCount += chosen.quality == CellQuality::Perfect;
        abovePerfectCount += chosen.quality > CellQuality::Perfect && chosen.quality < 100;
        qualitySum += chosen.quality;
        omnifontSum += chosen.Has(VariantFlag::Omnifont) ? CalculateLetterWeightO(chosen) : 0;
        rasterSum += chosen.Has(VariantFlag::Raster) ? CalculateLetterWeightR(chosen) : 0;
    }
    // Sums are compared, not single letters: one letter may be against as long as each classifier
    // is in favour over the whole word.
    doClassifiersAgree = omnifontSum > 0 && rasterSum > 0;
    // Sum and length are handed over separately; an integer division would lose the half in 103 /
    // 2 and shift the limits.
    quality = { qualitySum, length };
    estimate = { variant.estimate, length };
    score = { variant.estimate + variant.bonus, length };
    lengthWeight = { variant.lengthWeight, length };
    classifiers = { omnifontSum + rasterSum, length };
}

} // namespace Kestrel
