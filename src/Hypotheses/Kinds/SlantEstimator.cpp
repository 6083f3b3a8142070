/*
 * Chooses the few slants at which a piece is to be read, so that costly readings are not spent on
 * unlikely ones. The slant of the stroke edges first filters a fixed list, then each slant left is
 * scored by shearing the ink upright and seeing how well it gathers in columns. What earlier
 * pieces of the page have shown comes last: it can drop the italics, or add a slant and move it
 * forward.
 */
#include "Hypotheses/Kinds/SlantEstimator.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Hypotheses/PageContext.h"
#include "Platform/Vsk/Current.h"

namespace Kestrel {

namespace {

using Vsk::rational;

// Upright comes first, and the sort by score is stable, so at equal scores upright stays ahead of
// the italics.
constexpr rational Slants[] = { 0, { 1, 5 }, { 3, 10 }, { 2, 5 }, { -1, 5 }, { -3, 10 }, { -2, 5 } };

// Orders the candidates by how well they straighten the piece, and drops the rest when one is far ahead. Returns
// whether the piece is long and the lead large enough for that order to be trusted.
bool RankCandidates(CSlantEstimate& estimate, const CRLEImage& image, int xHeight)
{
    std::vector<std::pair<int, rational>> scored;
    std::optional<int> uprightScore;
    for (const rational slant : estimate.candidates) {
        scored.emplace_back(ScoreSlant(image, slant, xHeight), slant);
        uprightScore = slant == 0 ? scored.back().first : uprightScore;
    }
    std::ranges::stable_sort(scored, std::greater(), &std::pair<int, rational>::first);
    std::ranges::transform(scored, estimate.candidates.begin(), &std::pair<int, rational>::second);
    // The division drops the remainder, so a piece must be at least five x-heights wide. A shorter
    // one keeps the new order, but not as a decided one.
    if (image.Width() / xHeight <= 4)
        return false;

    const auto [bestScore, best] = scored.front();
    const int lead = scored.size() > 1 ? bestScore - scored[1].first : INT_MAX;
    const bool agreesWithEdges =
        abs(estimate.measured - best) < rational(1, 50) || (best == 0 && estimate.measured <= 0);
    const int clearLead = agreesWithEdges ? 10 : 20;
    // A sole candidate has a lead of INT_MAX and so passes. Otherwise a lead of 30 drops the rest
    // only if the edges agree with the winner.
    if (lead > (agreesWithEdges ? 25 : 100))
        estimate.candidates.resize(1);
    return lead > clearLead || bestScore - (uprightScore ? *uprightScore : ScoreSlant(image, 0, xHeight)) > clearLead;
}

// Sees to it that the slant is a candidate, and no later than at this place.
void Place(std::vector<rational>& candidates, rational slant, std::size_t place)
{
    // A slant that already stands at or before the place stays there. The rotation moves a later
    // one forward and keeps the order of the others.
    const auto found = std::ranges::find(candidates, slant);
    if (found == candidates.end())
        candidates.insert(candidates.begin() + place, slant);
    else if (found > candidates.begin() + place)
        std::rotate(candidates.begin() + place, found, found + 1);
}

} // namespace

rational MeasureEdgeSlant(const CRLEImage& image)
{
    // A larger step is the edge of a horizontal stroke.
    constexpr int MaxStep = 5;
    int sum = 0;
    int count = 0;
    const auto addStep = [&](int step) {
        if (std::abs(step) <= MaxStep) {
            sum += step;
            ++count;
        }
    };
    const std::vector<const CRLERun*> rows = image.RowStarts();
    for (int y = 0; y + 1 < image.Height(); ++y) {
        const CRLERun* below = rows[y + 1];
        const CRLERun* belowEnd = rows[y + 2] - 1;
        for (const CRLERun& run : std::span(rows[y], rows[y + 1] - 1)) {
            while (below != belowEnd && below->end < run.start)
                ++below;
            if (below == belowEnd || below->start > run.end)
                continue;
            // Positive when the lower row begins further left, as in text that leans right. Where
            // several runs below touch this one, its left edge is compared with the first of them
            // and its right edge with the last.
            addStep(run.start - below->start);
            while (below + 1 != belowEnd && below[1].start <= run.end)
                ++below;
            addStep(run.end - below->end);
        }
    }
    return count > 0 ? rational(sum, count) : rational();
}

int ScoreSlant(const CRLEImage& image, rational slant, int xHeight)
{
    const int rise = slant.Numerator();
    const int run = slant.Denominator();
    const int margin = std::abs(rise) * image.Height() / run + 1;
    std::vector<int> steps(image.Width() + 2 * margin + 1);
    // Starting at half a step rounds the shift: for 1/5 it runs 2, 3, 4, 5, so the rows move one
    // column right from the fourth on.
    int shift = run / 2;
    for (const CRLERow& row : image.Rows()) {
        int* shifted = steps.data() + margin + shift / run;
        for (const CRLERun black : row) {
            // Only the changes at the ends of a run are noted; the running sum below turns them
            // into the black pixels of each column.
            ++shifted[black.start];
            --shifted[black.end];
        }
        shift += rise;
    }
    // Lower columns add nothing, and squaring favours the tall ones: at an x-height of 40, a
    // column counts from 26 pixels.
    const int tall = xHeight * 65 / 100;
    std::int64_t sum = 0;
    int column = 0;
    for (const int step : steps) {
        column += step;
        sum += column >= tall ? column * column : 0;
    }
    // The scale is set so that a solid block one x-height tall scores 1000.
    return static_cast<int>(sum / xHeight * 1000 / (std::int64_t{ image.Width() } * xHeight));
}

CSlantEstimate EstimateSlant(const CFragmentImageInfo& piece, const CLeftContext& context)
{
    const CContextAnalyzer& analyzer = Vsk::Current<IPageContext>().Analyzer();
    CSlantEstimate estimate{ MeasureEdgeSlant(piece.image), {} };
    std::vector<rational>& candidates = estimate.candidates;
    std::ranges::copy_if(Slants, std::back_inserter(candidates),
                         [&](rational slant) { return analyzer.IsSlantAcceptable(slant, estimate.measured); });
    const rational previous = context.isLastWinnerSlanted ? context.knownSlant : 0;
    if (candidates.empty() || (candidates.size() == 1 && candidates.front() == previous)) {
        candidates = { previous };
        return estimate;
    }

    const bool isDecided = RankCandidates(estimate, piece.image, piece.line->XHeight());
    // On a page where italics were tried in vain too often, only clear evidence makes it try again.
    if (context.italicAttempts >= context.piecesRead / 5 + 4 && previous == 0
        && (candidates.front() == 0 || !isDecided)) {
        // After 50 pieces the limit is 14 attempts.
        candidates = { 0 };
        return estimate;
    }
    // A decided order gets the previous slant only at its end, if it is missing; an undecided one
    // gets it first.
    Place(candidates, previous, isDecided ? candidates.size() : 0);
    // The italics of one page have one slant.
    if (context.knownSlant != 0 && (candidates.front() != 0 || candidates.size() > 1))
        Place(candidates, context.knownSlant, candidates.front() != 0 ? 0 : 1);
    return estimate;
}

} // namespace Kestrel
