/*
 * Writes a trace of the competing hypotheses to stderr when a setting asks for it, and changes
 * nothing in them. LogHypothesis prints a summary line with the text, the scores and the outcome
 * of the comparison. For a normal reading it goes on to LogCells, which walks from the cuts to
 * their cells and passes each variant to LogVariant.
 */
#include "Hypotheses/Driver/HypothesisLog.h"

#include "Hypotheses/Normal/NormalHypothesis.h"

#include <Kestrel/Utf8.h>

#include <cstdio>

namespace Kestrel {

namespace {

const Vsk::CCacheSetup<bool> EnableHypCompareLog("Kestrel\\Logs", "EnableHypCompareLog", false);

// Kinds without an entry, Normal, SecondReading and Fax among them, come out as "normal". A new
// kind does too until it is added to the table.
const char* NameOf(HypothesisKind kind)
{
    using enum HypothesisKind;
    static constexpr std::pair<HypothesisKind, const char*> Names[] = {
        { Italic, "italic" },
        { SuperBold, "thinned" },
        { SuperThin, "thickened" },
        { MultiFragment, "split" },
        { Matrix, "matrix" },
        { OcrA, "OCR-A" },
        { LighterBinarization, "lighter" },
        { DarkerBinarization, "darker" },
        { Underline, "underlined" },
        { NarrowText, "condensed" },
        { WideText, "expanded" },
        { ExtendedContrast, "contrast" },
        { Gothic, "Gothic" },
        { DiffHeight, "capitals" },
        { MorphoFilter, "filtered" },
        { CjkDark, "dark CJK" },
        { EuroInCjk, "European" },
        { CjkItalic, "slanted CJK" },
    };
    const auto found = std::ranges::find(Names, kind, &std::pair<HypothesisKind, const char*>::first);
    return found != std::end(Names) ? found->second : "normal";
}

// One mark is printed for position and one for source: superscript goes before subscript, cache
// before merged. A superscript "a" of quality 57 from the cache reads "^a 57c".
void LogVariant(const CRecVariant& variant)
{
    using enum VariantFlag;
    const char* position = variant.Has(Superscript) ? "^" : variant.Has(Subscript) ? "_" : "";
    const char* source = variant.Has(Cache) ? "c" : variant.Has(Merged) ? "m" : "";
    std::fprintf(stderr, "  %s%s %d%s", position, GetGridNameUtf8(variant.grid).c_str(), variant.quality, source);
}

// One line for each cell: its columns, with ~ for a cut through ink and * when the reading uses it, and its variants.
void LogCells(const CNormalHypothesis& reading)
{
    for (const CImageSplitter* cut : reading.Cuts()) {
        for (const CImageRecognizer& cell : cut->Cells()) {
            // Cells are matched by address, so an equal cell elsewhere does not count. Only the
            // best variant of each word is searched. A used cell from 12 to 30 with ink at its end
            // shows * and then 12-30~.
            const bool isUsed = std::ranges::any_of(reading.Words(), [&](const CContextFragment* word) {
                return std::ranges::count(word->Best().letters, &cell, &CLetter::cell) > 0;
            });
            std::fprintf(stderr, "    %c %c%d-%d%c", isUsed ? '*' : ' ', cell.Has(CellFlag::InkAtStart) ? '~' : ' ',
                         cell.Box().left, cell.Box().right, cell.Has(CellFlag::InkAtEnd) ? '~' : ' ');
            std::ranges::for_each(cell.result, LogVariant);
            std::fputc('\n', stderr);
        }
    }
}

} // namespace

void LogHypothesis(const CFragmentHypothesis& hypothesis, std::optional<int> lead)
{
    // Comes first so that no text is put together while the log is off.
    if (!EnableHypCompareLog.Get())
        return;
    std::u16string text;
    for (const CContextFragment* word : hypothesis.CollectWords())
        text += (text.empty() ? u"" : u" ") + word->Best().Text();
    const CReadingEstimate& estimate = hypothesis.Estimate();
    // In Consider, a lead of 0 or less means that this hypothesis is about to be dropped; "first"
    // means it had no rival.
    const std::string verdict = lead ? "lead " + std::to_string(*lead) : "first";
    std::fprintf(stderr, "line %d %s \"%s\": quality %d, score %d, confirmation %d, upright %d, italic %d, %s\n",
                 hypothesis.LeftContext().currentLine, NameOf(hypothesis.Kind()), Vsk::ToUtf8(text).c_str(),
                 estimate.confidenceAverage, estimate.geometryScore, estimate.confirmationAverage,
                 estimate.counters.uprightLetters, estimate.counters.italicLetters, verdict.c_str());
    // The members of a complex hypothesis were shown when they won their own steps.
    if (hypothesis.Kind() == HypothesisKind::Normal)
        LogCells(*hypothesis.Readings().front());
}

} // namespace Kestrel
