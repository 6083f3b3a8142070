/*
 * Works backwards from the end of the word: a cut gets, for each phase a reading may be in there,
 * the best score to the end and the step that achieves it. The path is then read off forwards,
 * from the first cut in the leading phase.
 */
#include "Context/Analyzer/QualityPredictor.h"

#include "Context/Fragments/ContextFragment.h"
#include "Lines/Graph/ImageSplitter.h"

#include <limits>

namespace Kestrel {

namespace {

// Has to be tested for before a cost is taken off, as subtracting from the smallest int overflows.
constexpr int NoPath = std::numeric_limits<int>::min();

// The best way from a cut to the end of the word, for a reading that is in some phase at that cut.
struct CContinuation {
    int score = NoPath;
    // Without a cell the word ends here.
    CPathStep step;
    WordPhase stepPhase = WordPhase::Leading;
};

struct CCutEntry {
    std::array<CContinuation, WordPhaseCount> phases;

    CContinuation& operator[](WordPhase phase) { return phases[static_cast<int>(phase)]; }
};

std::optional<CPathStep> FirstAllowedVariant(CImageRecognizer& cell, WordPhase phase, const CGraphemeAlphabets& allowed)
{
    // The first allowed variant is taken and later ones are not compared, so the order of the
    // results matters.
    for (int i = 0; i < cell.result.GetCount(); ++i) {
        const CRecVariant& variant = cell.result[i];
        if (variant.dominatedMark == 0 && allowed(phase, variant.GetScriptPosition()).Has(variant.grid))
            return CPathStep{ &cell, i, variant.grid };
    }
    return std::nullopt;
}

// Of two equally good readings, the one that takes the cell for a letter stays.
void Offer(CContinuation& best, const CContinuation& candidate)
{
    if (best.score < candidate.score || (best.score == candidate.score && best.stepPhase != WordPhase::Body))
        best = candidate;
}

void ContinueThrough(CImageRecognizer& cell, CCutEntry& here, CCutEntry& next, const CGraphemeAlphabets& allowed)
{
    std::optional<WordPhase> previousPhase;
    for (const WordPhase phase : AllWordPhases) {
        const auto step = next[phase].score != NoPath ? FirstAllowedVariant(cell, phase, allowed) : std::nullopt;
        if (step) {
            // If a letter costing 3 ends the word, the cut before it scores -3 in the body phase
            // and also in the leading phase, from which the body can start. A quote costing 2 in
            // front of it then gives -5.
            const int score = next[phase].score - LetterCost(cell.result[step->variantIndex].quality, cell);
            Offer(here[phase], { score, *step, phase });
            if (previousPhase)
                Offer(here[*previousPhase], { score, *step, phase });
        }
        // Moved on even when this phase had no step, so that a reading cannot jump from leading to
        // trailing punctuation without a cell read as body in between.
        previousPhase = phase;
    }
}

} // namespace

std::optional<CPredictedPath> PredictBestPath(const CContextFragment& fragment, const CGraphemeAlphabets& allowed)
{
    const std::span<CImageSplitter* const> cuts = fragment.Cuts();
    VSK_ASSERT(fragment.startCut < fragment.endCut);
    std::vector<CCutEntry> entries(fragment.endCut - fragment.startCut + 1);
    const auto entryAt = [&](int cut) -> CCutEntry& { return entries[cut - fragment.startCut]; };

    const bool endsLine = fragment.endCut == std::ssize(cuts) - 1;
    for (int cut = fragment.endCut; cut >= fragment.startCut; --cut) {
        CCutEntry& here = entryAt(cut);
        // When the word ends the line, a final cut inside it also counts as an end, with nothing
        // left to pay.
        if (cut == fragment.endCut || (endsLine && cuts[cut]->IsFinal())) {
            here[WordPhase::Body].score = here[WordPhase::Trailing].score = 0;
            continue;
        }
        // Cells that reach beyond the word are passed over. The others end further on, where the
        // entries are already complete.
        for (CImageRecognizer& cell : cuts[cut]->Cells())
            if (const int end = cell.EndCut().number; cut < end && end <= fragment.endCut)
                ContinueThrough(cell, here, entryAt(end), allowed);
    }

    const CContinuation* next = &entries.front()[WordPhase::Leading];
    if (next->score == NoPath)
        return std::nullopt;
    CPredictedPath path{ .quality = next->score };
    for (; next->step.cell != nullptr; next = &entryAt(next->step.cell->EndCut().number)[next->stepPhase])
        path.steps.push_back(next->step);
    return path;
}

} // namespace Kestrel
