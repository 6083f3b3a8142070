/*
 * Builds the list of alternatives that a character record offers the host, and marks the entry
 * that was chosen. Each recognition variant is first described by quality, confidence, attribute
 * and position; it then gets its text and goes through Insert, which keeps the list sorted by
 * falling confidence. When character variants are kept, those of the whole cell go in first and
 * the chosen one after them. The record's index and confidence are read back at the end, because
 * an insertion can shift the entries that are already there.
 */
#include "Page/Text/CharacterVariants.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Images/Statistics/PiecewiseLinear.h"
#include "Patterns/NormalizedWeight.h"

namespace Kestrel {
namespace {

// Confidence falls as the percent grows: 50 gives 90 and 80 gives 70, so 65, halfway between,
// gives 80.
constexpr CCurvePoint CjkConfidenceByPercent[] = { { 0, 100 },  { 50, 90 },  { 80, 70 },
                                                   { 100, 50 }, { 130, 20 }, { 170, 0 } };
constexpr CCurvePoint LowCjkQualities[] = { { -20, 0 }, { 0, 5 }, { 20, 20 } };

int MapQualityForHost(int quality)
{
    // The last point of the curve maps 20 to 20, so the curve and the plain quality meet there
    // without a jump. A quality of 0 is reported as 5 on the curve, but as 0 without CJK
    // languages.
    if (CurrentParams().languages.cjk && quality <= std::rbegin(LowCjkQualities)->x)
        return InterpolatePiecewiseLinear(quality, LowCjkQualities);
    return std::max(quality, 0);
}

int GetConfidence(const CRecVariant& variant, const CImageRecognizer& cell)
{
    // A quality of 30 gives 60, anything from 50 up gives 100 and a negative one gives 0.
    const auto byQuality = [](int quality) { return std::clamp(2 * quality, 0, 100); };
    if (CurrentParams().languages.cjk) {
        // A percent, where the variant carries one, goes before any quality. CJK punctuation and
        // other graphemes without a percent fall through to the normalized weight below.
        if (variant.flags.HasAny(PercentCarryingFlags))
            return InterpolatePiecewiseLinear(variant.percent, CjkConfidenceByPercent);
        if (IsCjkNonPunctuationGrapheme(variant.grid))
            return byQuality(variant.Has(VariantFlag::SecondaryQuality) ? variant.secondaryQuality : variant.quality);
    }
    const bool isExact = CurrentParams().Has(ParamsFlag::ExactConfidence) || IsFullRecognitionForNormalizedWeights();
    // No classifier has answered for what a rule or the user patterns read.
    return CalculateNormalizedWeight(variant, cell.Image(), cell.GetTextType(), isExact)
        .weight.value_or(byQuality(variant.quality));
}

CCharacterVariant Describe(const CRecVariant& variant, const CImageRecognizer& cell)
{
    // The attribute field counts only when a flag says that it was filled, and even then it may
    // hold the unknown value.
    const bool hasAttribute = variant.flags.HasAny({ VariantFlag::Attribute, VariantFlag::TextLayer })
                              && variant.attribute != UnknownAttribute;
    return { .quality = MapQualityForHost(variant.quality),
             .confidence = GetConfidence(variant, cell),
             .attribute = hasAttribute ? std::optional<int>(variant.attribute) : std::nullopt,
             .position = variant.GetScriptPosition() };
}

// Keeps the list ordered by confidence, with each text once for each position.
void Insert(CCharacterVariant entry, std::u16string_view text, std::vector<CCharacterVariant>& list)
{
    entry.text = text;
    // The same text in another script position is an alternative of its own.
    const auto twin = std::ranges::find_if(
        list, [&](const CCharacterVariant& other) { return other.text == text && other.position == entry.position; });
    if (twin != list.end() && twin->confidence >= entry.confidence)
        return;
    if (twin != list.end())
        list.erase(twin);
    // The upper bound lies behind all entries of equal confidence, so ties stay in order of
    // insertion: a new 70 in 90, 70, 40 goes to index 2.
    list.insert(std::ranges::upper_bound(list, entry.confidence, std::greater(), &CCharacterVariant::confidence),
                entry);
}

void AddFragmentVariants(const CImageRecognizer& cell, const CContextAnalyzer& analyzer,
                         std::vector<CCharacterVariant>& list)
{
    for (const CRecVariant& variant : cell.result) {
        // One description serves all translations of the variant, since nothing in it depends on
        // the text.
        const CCharacterVariant entry = Describe(variant, cell);
        for (const CTranslation& translation : analyzer.TranslationTable().GetTranslations(variant.grid))
            if (translation.ServesTextStyle(analyzer.TranslationUsage()))
                Insert(entry, translation.text, list);
    }
}

// All the letters of a ligature.
std::u16string GetCellText(const CWordPiece& piece, const CImageRecognizer& cell)
{
    // The letters of a ligature point to one shared cell, so comparing addresses collects them
    // all.
    std::u16string text;
    for (const CLetter& letter : piece.Letters())
        if (letter.cell == &cell)
            text += letter.alternatives.front();
    return text;
}

} // namespace

void FillCharacterVariants(const CWordPiece& piece, int letterIndex, CTextCharacter& record)
{
    const CLetter& letter = piece.variant.letters[letterIndex];
    const CCharacterVariant chosen = Describe(letter.Chosen(), *letter.cell);
    // A single character is enough for the plain record; with variants kept, it gives way to the
    // text of the whole cell.
    std::u16string text(1, record.character);
    if (CurrentParams().keepsCharacterVariants) {
        AddFragmentVariants(*letter.cell, piece.item.Analyzer(), record.variants);
        text = GetCellText(piece, *letter.cell);
    }
    Insert(chosen, text, record.variants);

    // The insertion above leaves an entry with this text in the list, whether new or an equally
    // good twin, so the search finds one. The twin's confidence may be higher than the chosen
    // variant's own.
    record.chosenVariant = std::ranges::find(record.variants, text, &CCharacterVariant::text) - record.variants.begin();
    record.confidence = record.variants[record.chosenVariant].confidence;
    record.attribute = chosen.attribute;
}

} // namespace Kestrel
