/*
 * Weighs a reading against the text layer that came with the page. Evidence on a letter is fetched
 * through GetReadings(), from the layer of the cell's own line, and only if the chosen variant
 * came from that layer. NarrowByTextLayer removes alternatives that established layer readings
 * speak against and may reject the reading, while GetTextLayerPenalty changes nothing and only
 * counts agreement. Letters are handled cell by cell, as NextGroup() divides them, and the
 * variant's model must be set.
 */
#include "Context/Variants/LayerReadings.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/Model.h"
#include "Lines/Line.h"

namespace Kestrel {

namespace {

using Unicode::CarrySymbol;

std::vector<const CLayerReading*> GetReadings(const CLetter& letter)
{
    // The flag is taken to imply that the line has a layer, since the pointer is used below
    // without a test.
    if (!letter.Chosen().Has(VariantFlag::TextLayer))
        return {};
    return letter.cell->Line().Layer()->GetReadings(letter.Chosen().textLayerId);
}

char16_t ToLower(const CContextVariant& variant, int index, char16_t c)
{
    return Unicode::ConvertToLowerCase(c, variant.model->GetLanguageId(), variant.PositionInWord(index));
}

// It was seen often enough, or is what a font that has never lied says.
bool IsEstablished(const CLayerReading& reading, char16_t character, const CImageRecognizer& cell)
{
    constexpr int MinSightings = 5;
    return reading.count >= MinSightings
           || (reading.layerCode == character && cell.layerGlyph
               && cell.Line().Layer()->IsFontTrusted(*cell.layerGlyph));
}

// The letters of one cell.
struct CGroup {
    // Letter indices form the half-open range [first, end).
    int first;
    int end;
};

// False when the glyph is known to show none of the letter's alternatives.
bool NarrowLetter(CContextVariant& variant, CGroup group, int index)
{
    CLetter& letter = variant.letters[index];
    const bool offersCarry = variant.letters[group.first].Offers(CarrySymbol);
    std::u16string kept;
    bool isKnown = false;
    bool mayBeAnything = false;
    for (const CLayerReading* reading : GetReadings(letter)) {
        // A text of another length cannot be matched letter by letter with this cell, so it is no
        // evidence.
        if (std::ssize(reading->text) != group.end - group.first)
            continue;
        // One small-capitals reading ends the narrowing at once and leaves the alternatives
        // untouched, whatever was kept so far.
        if (reading->isSmallCaps)
            return true;
        const char16_t known = reading->text[index - group.first];
        if (!IsEstablished(*reading, known, *letter.cell))
            continue;
        isKnown = true;
        // A zero stands for no known character. It keeps nothing by itself, but it prevents the
        // letter from being rejected.
        mayBeAnything |= known == 0;
        if (known == 0)
            continue;

        // If the reading's grapheme cannot yield the known character in this case, the reading
        // does not rule out the other alternatives.
        const bool tellsApart = std::ranges::any_of(
            variant.Analyzer().TranslationTable().GetTranslations(reading->grapheme),
            [&](const CTranslation& form) { return form.ServesCase(variant.IsSmallCaps()) && form.Holds(known); });
        const auto isKept = [&](char16_t c) { return kept.find(c) != kept.npos; };
        // With alternatives O and 0 and a known 0, only 0 is kept if the grapheme tells them
        // apart, and both if it does not. Where the cell's first letter offers the carry sign, the
        // first contradicted character adds that sign instead of itself.
        for (const char16_t c : letter.alternatives) {
            if (isKept(c))
                continue;
            if (c == known || known == CarrySymbol)
                kept += c;
            else if (offersCarry && !isKept(CarrySymbol))
                kept += CarrySymbol;
            else if (!tellsApart || (variant.IsSmallCaps() && c == ToLower(variant, index, known)))
                kept += c;
        }
    }
    // Rejection needs an established reading, no zero among such readings, and not one alternative
    // kept. Otherwise the letter passes with its list unchanged.
    if (kept.empty())
        return !isKnown || mayBeAnything;
    letter.alternatives = kept;
    return true;
}

bool AgreesWith(const CContextVariant& variant, int index, const CLayerReading& reading)
{
    const CLetter& letter = variant.letters[index];
    const char16_t known = reading.text.front();
    if (letter.IsOnly(CarrySymbol) || (letter.Offers(known) && reading.isSmallCaps == variant.IsSmallCaps()))
        return true;
    const bool isCapital =
        known == Unicode::ConvertToUpperCase(known, variant.model->GetLanguageId(), variant.PositionInWord(index));
    // A reading in small capitals may hold the letter in lower case where the layer has a capital,
    // so an offered a agrees with a layer's A.
    return variant.IsSmallCaps() && isCapital
           && (letter.Offers(known) || letter.Offers(ToLower(variant, index, known)));
}

} // namespace

bool NarrowByTextLayer(CContextVariant& variant)
{
    // On failure the letters already handled stay narrowed; the variant is not restored.
    for (CGroup group{ 0, 0 }; group.end < variant.LetterCount();) {
        group = { group.end, variant.NextGroup(group.end) };
        for (int index = group.first; index < group.end; ++index)
            if (variant.letters[index].Chosen().Has(VariantFlag::TextLayer) && !NarrowLetter(variant, group, index))
                return false;
    }
    return true;
}

std::u16string GetLayerConfirmedCharacters(const CContextVariant& variant, const CLetter& letter)
{
    std::u16string characters;
    // Only the first character of each layer text is compared, and a character found in two
    // readings is listed twice.
    for (const CLayerReading* reading : GetReadings(letter))
        if (letter.Offers(reading->text.front()) && reading->isSmallCaps == variant.IsSmallCaps())
            characters += reading->text.front();
    return characters;
}

int GetTextLayerPenalty(const CContextVariant& variant)
{
    constexpr int ContradictionPenalty = 4;
    constexpr int UnmatchedPenalty = 15;
    // The variant must have at least one letter, and the layer of its first cell decides whether
    // there is any penalty.
    const ILineLayer* const layer = variant.letters.front().cell->Line().Layer();
    if (layer == nullptr || !layer->HasReadings())
        return 0;

    int good = 0;
    int bad = 0;
    int contradictions = 0;
    bool hasUnmatchedCell = false;
    for (int index = 0; index < variant.LetterCount(); index = variant.NextGroup(index)) {
        const CLetter& letter = variant.letters[index];
        // The second half of a broken word lies in another line.
        const ILineLayer* const ownLayer = letter.cell->Line().Layer();
        // A glyph that the layer does not know counts neither for nor against the reading.
        if (letter.cell->layerGlyph && ownLayer && !ownLayer->IsGlyphKnown(*letter.cell->layerGlyph))
            continue;
        if (!letter.Chosen().Has(VariantFlag::TextLayer)) {
            // A line break counts as agreement though it has no layer reading. Other cells without
            // one raise a single flag, however many they are.
            const bool isLineBreak = letter.Chosen().grid == "NewLine"_grid;
            good += isLineBreak;
            hasUnmatchedCell |= !isLineBreak;
            continue;
        }
        const std::vector<const CLayerReading*> readings = GetReadings(letter);
        // A letter without a layer reading for its grapheme, or with a zero text, counts as bad
        // but not as a contradiction.
        const auto reading = std::ranges::find(readings, letter.grapheme, &CLayerReading::grapheme);
        const bool hasText = reading != readings.end() && (*reading)->text.front() != 0;
        const bool agrees = hasText && AgreesWith(variant, index, **reading);
        ++(agrees ? good : bad);
        contradictions += hasText && !agrees;
    }
    // Misses weigh more when most cells agree: 5 good and 1 bad that is a contradiction give 4 + 4
    // = 8, but 1 good and 1 such bad give 2 + 4 = 6. Unmatched cells add 15 once.
    return bad * (good > bad ? 4 : 2) + contradictions * ContradictionPenalty + hasUnmatchedCell * UnmatchedPenalty;
}

} // namespace Kestrel
