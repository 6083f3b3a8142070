/*
 * Passes what was learned from a finished reading on to the user patterns, the classifier of the
 * text layer and the speller, and settles the words of a line among themselves. Teaching goes
 * through the words group by group: the text of a group comes from the word's best variant, and
 * CGraphemeResolver finds the grapheme that fits this text. That way the context's choice is
 * taught, not the raw result of recognition. Each entry point does nothing when its cache, layer
 * or setting is absent.
 */
#include "Hypotheses/Learning.h"

#include "Context/Agreement/LineAgreementTree.h"
#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Corrections/LinePostCorrections.h"
#include "Context/Dictionaries/Speller.h"
#include "Context/Models/Model.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Hypotheses/Normal/NormalHypothesis.h"
#include "Patterns/Cache/Cache.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Recognizers/CellRequest.h"

namespace Kestrel {

namespace {

const Vsk::CCacheSetup<bool> UseSpellerCache("Kestrel\\Control", "UseSpellerCache", true);
const Vsk::CCacheSetup<bool> UseXClassifier("Kestrel\\Control", "UseXClassifier", true);

// Finds the grapheme that really is the text which a word has made of a cell: an "l" that was read as "1" by
// substitution must not teach the patterns that it looks like a one.
class CGraphemeResolver {
public:
    CGraphemeResolver(const CContextVariant& variant, std::u16string_view text)
        : analyzer_(variant.Analyzer()), isSmallCaps_(variant.IsSmallCaps()), text_(text)
    {
    }

    // Goes from the surest source to the weakest: the letter's own grapheme, then the translation
    // table, then the other results for the cell. NoGrid tells the callers to teach nothing, while
    // UnknownGrid still lets the text be taught without a grapheme.
    GridId Resolve(const CLetter& letter) const
    {
        if ("rn l.l"_grids.Has(letter.grapheme))
            return NoGrid;
        if (letter.grapheme == "--"_grid)
            return "-"_grid;
        // An unknown grapheme or a run of stems says nothing about the shape, so these go on to
        // the search even if their text fits.
        if (letter.grapheme != UnknownGrid && !StemRunGrids().Has(letter.grapheme) && IsWrittenAsText(letter.grapheme))
            return letter.grapheme;
        if (analyzer_.HasOption(ContextOption::NoCorrections))
            return UnknownGrid;
        const COmnifontPatterns& patterns = *CRecognizerStores::ForTextType(letter.cell->GetTextType()).omnifont;
        // Only a grapheme with a single translation will do here, since one that can be written in
        // several ways would leave the shape in doubt.
        for (const GridId grapheme : analyzer_.TranslationTable().Graphemes())
            if (patterns.HasPatterns(grapheme) && analyzer_.TranslationTable().GetTranslations(grapheme).size() == 1
                && IsWrittenAsText(grapheme))
                return grapheme;
        const auto isWritten = [this](GridId grapheme) { return grapheme != UnknownGrid && IsWrittenAsText(grapheme); };
        // Takes the first result that fits, in the order in which the cell holds them.
        const CRecVariant* variant = std::ranges::find_if(letter.cell->result, isWritten, &CRecVariant::grid);
        return variant != letter.cell->result.end() ? variant->grid : NoGrid;
    }

private:
    bool IsWrittenAsText(GridId grapheme) const
    {
        return std::ranges::any_of(
            analyzer_.TranslationTable().GetTranslations(grapheme),
            [this](const CTranslation& form) {
                return form.text == text_ && form.IsProper() && form.ServesCase(isSmallCaps_);
            });
    }

    const CContextAnalyzer& analyzer_;
    bool isSmallCaps_;
    // A view, so the string given to the constructor must outlive the resolver; the callers use it
    // as a temporary beside that string.
    std::u16string_view text_;
};

// Joins the first alternative of each letter in the group that starts at `first`, which must be
// the start of a group and not a place within it.
std::u16string GetCellText(const CContextVariant& variant, int first)
{
    std::u16string text;
    for (const CLetter& part : variant.Letters(first, variant.NextGroup(first)))
        text += part.alternatives.front();
    return text;
}

// The attribute is a weight only if both flags are set and its value is known; otherwise the
// pattern is taught without one.
std::optional<int> GetWeight(const CRecVariant& chosen)
{
    const bool hasWeight =
        chosen.flags.HasAll({ VariantFlag::Raster, VariantFlag::Attribute }) && chosen.attribute != UnknownAttribute;
    return hasWeight ? std::optional<int>(chosen.attribute) : std::nullopt;
}

void TeachWord(const CContextFragment& word)
{
    const CContextVariant& variant = word.Best();
    const int level = word.ConfirmationLevel();
    for (int first = 0; first < variant.LetterCount(); first = variant.NextGroup(first)) {
        const CLetter& letter = variant.letters[first];
        // What the text layer has read is known to it already.
        const bool isFromLayer = letter.Chosen().Has(VariantFlag::TextLayer) && letter.Chosen().textLayerQuality > 0;
        // There is no shape to learn in an empty image, and a drop capital would not look like the
        // letters of the text.
        if (letter.cell->Image().IsEmpty() || letter.cell->dropCapital || isFromLayer)
            continue;
        const std::u16string text = GetCellText(variant, first);
        const GridId grapheme = CGraphemeResolver(variant, text).Resolve(letter);
        if (grapheme == NoGrid)
            continue;
        const CRecVariant& chosen = letter.Chosen();
        // A known grapheme is taught once for each character of the text, so one that stands for
        // "fi" is taught twice. An unknown one is taught once with the whole text.
        const std::size_t repeats = grapheme == UnknownGrid ? 1 : text.size();
        for (std::size_t i = 0; i < repeats; ++i)
            letter.cell->TrainUserPattern(grapheme, level, chosen.GetScriptPosition(), GetWeight(chosen), text);
    }
}

// The grapheme is the one that was read, not the resolved one; FeedWord() replaces it, while
// FeedRivalLetter() leaves it. A carry symbol is passed on as the hyphen that is seen on the page.
CLayerReading DescribeForLayer(const CContextVariant& variant, int first)
{
    const CLetter& letter = variant.letters[first];
    const std::u16string text = GetCellText(variant, first);
    return { .confidence = letter.Quality(),
             .grapheme = letter.grapheme,
             .text = text.front() == Unicode::CarrySymbol ? u"-" : text,
             .isSmallCaps = variant.IsSmallCaps(),
             .isReshaped = letter.cell->state.isReshaped,
             .attribute = GetWeight(letter.Chosen()) };
}

// The best of the readings that a dictionary confirms, where that is not the word's own and is long enough to count.
const CContextVariant* FindDictionaryRival(const CContextFragment& word)
{
    const CContextVariant* rival = nullptr;
    for (const CContextVariant& other : word.otherVariants)
        if (other.IsDictionaryWord() && (rival == nullptr || other.Score() > rival->Score()))
            rival = &other;
    // The length is tested on the best rival only: if that has three letters, a longer one with a
    // lower score is not tried.
    return !word.Best().IsDictionaryWord() && rival != nullptr && rival->WordLength() > 3 ? rival : nullptr;
}

void FeedRivalLetter(const CContextVariant& rival, const CImageRecognizer& cell, int bestConfidence, int level)
{
    constexpr int MaxRivalConfidence = 49;
    // The two variants may have cut the word differently, so the letters are matched by the cell
    // they share and not by their index. Without a common cell there is nothing to teach.
    const auto letter = std::ranges::find(rival.letters, &cell, &CLetter::cell);
    if (letter == rival.letters.end())
        return;
    CLayerReading reading = DescribeForLayer(rival, static_cast<int>(letter - rival.letters.begin()));
    // A rival must stay below the word's own reading: against a confidence of 60, a rival of 55 is
    // lowered to 49, and against 40 to 39.
    reading.confidence = std::min({ reading.confidence, MaxRivalConfidence, bestConfidence - 1 });
    // A rival of an unconfirmed word is still taught at level 1.
    cell.TeachTextLayerClassifier(reading, level == 0 ? 1 : level);
}

void FeedWord(const CContextFragment& word)
{
    const CContextVariant& variant = word.Best();
    const CTranslationTable& table = variant.Analyzer().TranslationTable();
    const CContextVariant* const rival = FindDictionaryRival(word);
    const int level = word.ConfirmationLevel();
    for (int first = 0; first < variant.LetterCount(); first = variant.NextGroup(first)) {
        const CLetter& letter = variant.letters[first];
        const CImageRecognizer& cell = *letter.cell;
        if (!cell.Line().Layer())
            return;
        if (cell.Image().IsEmpty() || cell.dropCapital)
            continue;
        CLayerReading reading = DescribeForLayer(variant, first);
        reading.grapheme = CGraphemeResolver(variant, reading.text).Resolve(letter);
        // A resolved grapheme that stands for another number of characters than the one read would
        // no longer match the cell, so it is passed over.
        if (reading.grapheme == NoGrid || table.GetTextLength(reading.grapheme) != table.GetTextLength(letter.grapheme))
            continue;

        // Tells the layer which character its own entry turned out to be in this word.
        if (letter.Chosen().Has(VariantFlag::TextLayer))
            cell.Line().Layer()->NoteCharacter(letter.Chosen().textLayerId, reading.text.front());
        if (rival)
            FeedRivalLetter(*rival, cell, reading.confidence, level);
        cell.TeachTextLayerClassifier(reading, level);
        // A grapheme that the context has corrected is taught a second time, one point lower:
        // first at 60, then at 59.
        if (reading.grapheme != letter.grapheme) {
            reading.confidence = std::max(reading.confidence - 1, 0);
            cell.TeachTextLayerClassifier(reading, level);
        }
    }
}

// Keeps out words that are regular already, and those that are incomplete or come from models of
// formats, punctuation or last resort, as their spelling is no evidence of a word.
bool IsWorthRemembering(const CContextFragment& word)
{
    const CContextVariant& variant = word.Best();
    return !variant.IsRegularWord() && !word.flags.Has(WordFlag::PartOfBrokenWord)
           && !variant.Has(ReadingFlag::CutToFirstCharacters) && !variant.model->IsFormatModel()
           && !variant.model->IsAny({ ModelClass::Emergency, ModelClass::PunctString });
}

} // namespace

void TeachUserPatterns(const CNormalHypothesis& reading)
{
    if (CCache* cache = Vsk::FindCurrent<CCache>()) {
        for (const CContextFragment* word : reading.Words())
            TeachWord(*word);
        // Trimming waits until the whole reading has been taught, so that it is done once and not
        // after each word.
        cache->Trim();
    }
}

void FeedPageClassifier(const CNormalHypothesis& reading)
{
    if (!UseXClassifier.Get())
        return;
    for (const CContextFragment* word : reading.Words())
        if (word->Best().letters.front().cell->Line().Layer())
            FeedWord(*word);
}

void SettleLine(const CReadingList& readings, const std::optional<CWordContext>& lineContext)
{
    std::vector<CContextFragment*> words;
    // The pointers lead to the words of the readings themselves, so what is settled below shows in
    // those readings.
    for (const auto& reading : readings)
        words.insert(words.end(), reading->Words().begin(), reading->Words().end());
    if (!words.empty()) {
        IPageContext& page = Vsk::Current<IPageContext>();
        // Agreement comes before correction, so that the corrections work on the variants that the
        // line has agreed on.
        AgreeLine(words, lineContext, page.KeepsAlternatives());
        PostCorrectLine(words, page.LinePitch());
    }
}

void ConfirmUserPatterns(const CNormalHypothesis& reading)
{
    CCache* cache = Vsk::FindCurrent<CCache>();
    if (cache == nullptr)
        return;
    for (const CContextFragment* word : reading.Words()) {
        for (const CLetter& letter : word->Best().letters) {
            const CRecVariant& chosen = letter.Chosen();
            // Only a letter that was chosen thanks to a cached pattern can confirm it, and only if
            // its quality does not exceed the confidence which the pattern gave.
            if (!chosen.Has(VariantFlag::Cache) || chosen.quality > chosen.cache.confidence)
                continue;
            const CCachePatternLabels& labels = cache->GetLabels(chosen.cache.patternId);
            const auto found = std::ranges::find(labels, letter.grapheme, &CCachePatternLabel::grid);
            if (found != labels.end()) {
                // The labels are read-only here, so a copy takes the character and the small-caps
                // flag from the context and then replaces the old label.
                CCachePatternLabel label = *found;
                label.contextCharacter = letter.alternatives.front();
                label.contextFlag = word->Best().IsSmallCaps();
                cache->ReplaceLabel(chosen.cache.patternId, label);
            }
        }
    }
}

void FeedSpellerCache(const CNormalHypothesis& reading)
{
    constexpr int MinLetterQuality = 45;
    constexpr int MinMeanQuality = 50;
    const CReadingEstimate& estimate = reading.Estimate();
    const CActiveParams& params = CurrentParams();
    // The two limits hold for the whole reading, not for a word: a single letter of quality 44
    // keeps all its words out of the speller.
    if (!UseSpellerCache.Get() || params.Has(ParamsFlag::DetectLanguages) || params.languages.vietnamese
        || estimate.confidenceMinimum < MinLetterQuality || estimate.confidenceAverage < MinMeanQuality)
        return;
    for (const CContextFragment* word : reading.Words())
        if (IsWorthRemembering(*word))
            LearnRecognizedWord(word->Best());
}

} // namespace Kestrel
