/*
 * Searches a graph whose vertices are the cuts of a fragment and whose edges are the usable
 * variants of its cells. The constructor builds it in two passes: forward to collect what the
 * start can reach, then backward to drop dead ends and note the best score to the end. Each
 * GetNext takes the most promising branch from the queue and follows the best candidates from
 * there, while Push queues the next alternative at every step. Partial paths share their
 * beginnings through parent indexes into states_. SetMode resets the search but keeps the graph,
 * so one generator can serve several modes in turn.
 */
#include "Context/Models/Generation/WordVariantGenerator.h"

#include "Context/Fragments/ContextFragment.h"
#include "Context/Structural/LinearDivisionExpert.h"
#include "Context/Trigramms/TrigrammChecker.h"
#include "Graphemes/Translations/TranslationTable.h"
#include "Graphemes/Translations/TwinGraphemesTable.h"
#include "Lines/Cuts/CutHeuristics.h"
#include "Lines/Graph/ImageSplitter.h"
#include "Platform/Vsk/Setup.h"
#include "Platform/Vsk/Sort.h"

namespace Kestrel {

namespace {

const Vsk::CCacheSetup<bool> UseStructResultInGenerator("Kestrel\\Structural", "UseStructResultInGenerator2", false);

// Bounds the work of one run.
constexpr size_t MaxStates = 1000;

constexpr unsigned BitOf(WordPhase phase)
{
    return 1u << static_cast<int>(phase);
}

constexpr unsigned Leading = BitOf(WordPhase::Leading);
constexpr unsigned Body = BitOf(WordPhase::Body);
constexpr unsigned Trailing = BitOf(WordPhase::Trailing);

// A path stays in its phase or moves on to the next.
constexpr unsigned PhasesAfter(unsigned phases)
{
    // Leading gives Leading and Body, Body gives Body and Trailing, and Trailing shifted falls
    // outside the mask. This needs WordPhase to number the phases consecutively in that order, and
    // so does the arithmetic in RankCandidates.
    return (phases | phases << 1) & (Leading | Body | Trailing);
}

int GetStepScore(const CImageRecognizer& cell, const CRecVariant& variant)
{
    const bool isApproved = UseStructResultInGenerator.Get() && variant.Has(VariantFlag::Structural)
                            && variant.verdict == StructuralVerdict::Approved && !IsMarkedSplitPart(cell, variant.grid);
    // Approval is worth a single point, just enough to decide between equal costs: a cost of 7
    // scores -7, or -6 with approval.
    return isApproved - LetterCost(variant.quality, cell);
}

} // namespace

CWordVariantGenerator::CWordVariantGenerator(const CContextFragment& fragment, const CGeneratorLanguage& language)
    : language_(language), reachesLineEnd_(fragment.endCut + 1 == static_cast<int>(fragment.Cuts().size()))
{
    VSK_ASSERT(fragment.startCut <= fragment.endCut);
    // Both end cuts are included, so cuts 3 to 7 make five vertices. The ranking must come second,
    // as it works on the ranges and phases that this pass leaves.
    CollectCandidates(fragment.Cuts().subspan(fragment.startCut, fragment.endCut - fragment.startCut + 1));
    RankCandidates();
    states_.reserve(128);
    queue_.reserve(64);
}

// Goes forward, keeping what can be reached from the start.
void CWordVariantGenerator::CollectCandidates(std::span<CImageSplitter* const> cuts)
{
    const int last = static_cast<int>(cuts.size()) - 1;
    vertices_.resize(cuts.size());
    candidates_.reserve(8 * cuts.size());
    // As if a leading step had come before, so the first step can be Leading or Body but not
    // Trailing.
    vertices_.front().phases = Leading;
    // Stays empty when the machine does not prune; the entries are then never touched.
    std::vector<Machines::CStateSet> machines(language_.prunesByMachine ? cuts.size() : 0);
    if (language_.prunesByMachine)
        machines.front() = language_.machine;

    // Going from left to right, everything that leads into a vertex must be known before its own
    // cells are taken. That relies on cells ending at a later cut than they start.
    for (int index = 0; index < last; ++index) {
        CVertex& vertex = vertices_[index];
        vertex.endsLine = cuts[index]->IsFinal();
        vertex.first = static_cast<int>(candidates_.size());
        for (CImageRecognizer& cell : cuts[index]->Cells()) {
            // Turns the cut's number into a vertex index, which presumes that the numbers run on
            // without gaps. Cells that end beyond the fragment are left out below.
            const int target = cell.EndCut().number - cuts.front()->number;
            if (target <= last && vertex.phases != 0)
                CollectCandidates(cell, index, target, machines);
        }
        vertex.end = static_cast<int>(candidates_.size());
    }
}

void CWordVariantGenerator::CollectCandidates(CImageRecognizer& cell, int source, int target,
                                              std::span<Machines::CStateSet> machines)
{
    const unsigned suppressed = GetSuppressedVariants(cell);
    for (int i = 0; i < cell.result.GetCount(); ++i) {
        const Phases phases = suppressed >> i & 1 ? 0 : GetPhases(cell, i) & PhasesAfter(vertices_[source].phases);
        if (phases == 0)
            continue;
        const CPathStep step{ &cell, i, cell.result[i].grid };
        // The set at a vertex merges all ways of getting there, so this drops only what no way can
        // pass. A single path may still fail, which is why AdvanceMachine checks each one again.
        if (language_.prunesByMachine) {
            const Machines::CStateSet reached = Advance(machines[source], step);
            if (reached.IsEmpty())
                continue;
            machines[target].Merge(reached);
        }
        candidates_.push_back({ step, target, GetStepScore(cell, cell.result[i]), phases });
        vertices_[target].phases |= phases;
    }
}

CWordVariantGenerator::Phases CWordVariantGenerator::GetPhases(const CImageRecognizer& cell, int variantIndex) const
{
    const CRecVariant& variant = cell.result[variantIndex];
    Phases phases = 0;
    for (const WordPhase phase : AllWordPhases)
        if (language_.alphabets(phase, variant.GetScriptPosition()).Has(variant.grid))
            phases |= BitOf(phase);
    // A wildcard is for the dictionary to fill in, and that knows nothing of punctuation.
    const bool isWildcard = variant.grid == UnknownGrid && (variantIndex > 0 || variant.quality < 0);
    return isWildcard ? phases & Body : phases;
}

// A bit for each variant that adds no reading to those of a better one.
unsigned CWordVariantGenerator::GetSuppressedVariants(const CImageRecognizer& cell) const
{
    // One bit for each variant, so their indexes must stay below the width of unsigned.
    unsigned suppressed = 0;
    for (int i = 0; i < cell.result.GetCount(); ++i) {
        const CRecVariant& variant = cell.result[i];
        suppressed |= (variant.dominatedMark != 0) << i;
        // A variant that is itself suppressed does not suppress others.
        if (suppressed >> i & 1)
            continue;
        // With a threshold of 10, a variant of quality 60 suppresses its twin at 50 but not at 51.
        // The twin must also have the same script position.
        for (const CTwinGrapheme& twin : language_.twins.GetTwins(variant.grid)) {
            for (int j = 0; j < cell.result.GetCount(); ++j) {
                const CRecVariant& other = cell.result[j];
                if (other.grid == twin.twin && other.GetScriptPosition() == variant.GetScriptPosition()
                    && variant.quality - other.quality >= twin.threshold)
                    suppressed |= 1u << j;
            }
        }
    }
    return suppressed;
}

// Goes backward, keeping what leads to the end and noting the best score with which it does.
void CWordVariantGenerator::RankCandidates()
{
    // From right to left, so that the phases and bounds of each target are final before they are
    // used.
    for (auto vertex = vertices_.rbegin(); vertex != vertices_.rend(); ++vertex) {
        if (vertex == vertices_.rbegin() || vertex->endsLine) {
            // Leading is removed because a path needs at least one letter before it may end.
            vertex->phases &= Body | Trailing;
            vertex->bounds[static_cast<int>(WordPhase::Body)] = vertex->bounds[static_cast<int>(WordPhase::Trailing)] =
                0;
            continue;
        }
        Phases leaving = 0;
        int kept = vertex->first;
        for (int i = vertex->first; i < vertex->end; ++i) {
            CCandidate candidate = candidates_[i];
            const CVertex& target = vertices_[candidate.target];
            // The phase of a step is the phase in which it arrives at its target, so only those
            // survive from which the target can still reach the end.
            candidate.phases &= target.phases;
            if (candidate.phases == 0)
                continue;
            for (int phase = 0; phase < WordPhaseCount; ++phase) {
                if ((candidate.phases >> phase & 1) == 0)
                    continue;
                const int score = target.bounds[phase] + candidate.score;
                candidate.bound = std::max(candidate.bound, score);
                // A step can follow one of its own phase or of the phase before: a Trailing step
                // raises the bounds for arrival in Body and in Trailing.
                for (int arrival = std::max(phase - 1, 0); arrival <= phase; ++arrival)
                    vertex->bounds[arrival] = std::max(vertex->bounds[arrival], score);
            }
            leaving |= candidate.phases;
            // Closes the gaps in place. The write position never passes the read position, so no
            // unread candidate is lost.
            candidates_[kept++] = candidate;
        }
        vertex->end = kept;
        // PhasesAfter in reverse: if only Trailing steps leave here, a path may arrive in Body or
        // in Trailing.
        vertex->phases &= leaving | leaving >> 1;
        Vsk::SortByRule(std::span(candidates_).subspan(vertex->first, kept - vertex->first),
                        [](const CCandidate& a, const CCandidate& b) { return a.bound > b.bound; });
    }
}

void CWordVariantGenerator::SetMode(GeneratorMode mode)
{
    VSK_ASSERT(mode != GeneratorMode::Machine || !language_.machine.IsEmpty());
    VSK_ASSERT(mode != GeneratorMode::Trigram || language_.trigrams);
    mode_ = mode;
    // Makes HasMore true although the queue is empty, so that the first GetNext starts from the
    // first vertex.
    isStarted_ = false;
    states_.clear();
    queue_.clear();
}

std::span<const CPathStep> CWordVariantGenerator::GetNext()
{
    VSK_ASSERT(HasMore());
    CState request{ 0, FindCandidate(vertices_.front().first, 0, PhasesAfter(Leading)), NoState, 0 };
    if (isStarted_) {
        const CState& branch = states_[queue_.back().state];
        // Takes up the branch at the same vertex, with the same parent and the same score so far,
        // but with another candidate. The back of the queue has the highest key.
        request = { branch.vertex, queue_.back().candidate, branch.parent, branch.score };
        queue_.pop_back();
    }
    isStarted_ = true;

    path_.clear();
    for (int state = Expand(std::move(request)); state != NoState; state = states_[state].parent)
        path_.push_back(StepOf(state));
    // The parents lead from the end to the start.
    std::ranges::reverse(path_);
    return path_;
}

// Follows the best candidates from the requested step to the end. Returns the last state, or NoState.
int CWordVariantGenerator::Expand(CState request)
{
    // Free mode wants the paths that fail the trigrams, so they must not be cut short here; they
    // are tested once complete.
    const bool filtersByTrigrams = language_.trigrams && mode_ != GeneratorMode::Free;
    Phases allowed = PhasesAfter(request.parent == NoState ? Leading : states_[request.parent].phases);
    while (request.candidate < vertices_[request.vertex].end) {
        // Push queues the alternative before this candidate is tested, so a failure below gives up
        // only this way and not its siblings.
        const int index = Push(request, allowed);
        if (index == NoState || (filtersByTrigrams && !PassesTrigrams(index, false))
            || (mode_ == GeneratorMode::Machine && !AdvanceMachine(index)))
            return NoState;

        const CState& state = states_[index];
        const CCandidate& candidate = candidates_[state.candidate];
        const CVertex& target = vertices_[candidate.target];
        if (&target == &vertices_.back() || (target.endsLine && reachesLineEnd_)) {
            // In Trigram mode each step has already been tested, so a complete path needs no
            // further check. Free mode without trigrams accepts everything.
            const bool isWanted =
                mode_ == GeneratorMode::Machine
                    ? state.machine.IsFinal()
                    : mode_ == GeneratorMode::Trigram || !language_.trigrams || !PassesTrigrams(index, true);
            return isWanted ? index : NoState;
        }
        allowed = PhasesAfter(state.phases);
        // The score of a state excludes its own step, so that a sidetrack can reuse it with
        // another candidate. The step's score and the penalty of the cut before it are added only
        // now.
        request = { candidate.target, FindCandidate(target.first, candidate.target, allowed), index,
                    state.score + candidate.score - GetCutPenaltyBefore(state) };
    }
    return NoState;
}

// The first candidate from `from` on that can be in one of the phases, or the end of those of the vertex.
int CWordVariantGenerator::FindCandidate(int from, int vertex, Phases allowed) const
{
    while (from < vertices_[vertex].end && (candidates_[from].phases & allowed) == 0)
        ++from;
    return from;
}

// Adds the state, and queues the next best candidate for its step.
int CWordVariantGenerator::Push(CState state, Phases allowed)
{
    if (states_.size() == MaxStates) {
        // Clearing the queue makes HasMore false, which ends the run at the limit.
        queue_.clear();
        return NoState;
    }
    const int index = static_cast<int>(states_.size());
    const int sibling = FindCandidate(state.candidate + 1, state.vertex, allowed);
    if (sibling < vertices_[state.vertex].end) {
        // Penalties for the cuts still to come are not in the key, so the paths come out only
        // roughly in order.
        const int key = state.score + candidates_[sibling].bound;
        // Equal keys go behind those already there, so the newest is taken first.
        queue_.insert(std::ranges::upper_bound(queue_, key, {}, &CSidetrack::key), { key, index, sibling });
    }
    // A candidate may fit more phases than this path allows, and the following steps must build on
    // the narrower set.
    state.phases = candidates_[state.candidate].phases & allowed;
    states_.push_back(std::move(state));
    return index;
}

int CWordVariantGenerator::GetCutPenaltyBefore(const CState& state) const
{
    if (state.parent == NoState)
        return 0;
    const CPathStep& left = StepOf(state.parent);
    const CPathStep& right = candidates_[state.candidate].step;
    return GetCutPenalty(left.grapheme, right.grapheme, left.cell->Summary().endCut, right.cell->Summary().startCut);
}

// Tests the last three letters of a path, or all of a complete one. What may be punctuation is left out.
bool CWordVariantGenerator::PassesTrigrams(int state, bool isComplete)
{
    // The first step of a path cannot be Trailing, so this walk stops before it runs out of
    // states.
    while (isComplete && (states_[state].phases & Trailing) != 0)
        state = states_[state].parent;
    if ((states_[state].phases & (Body | Trailing)) != Body)
        return true;
    letters_.clear();
    // Three letters are enough for a partial path, because the earlier ones were tested at earlier
    // steps. They are collected from right to left, so "cat" is passed on as t, a, c.
    for (; state != NoState && (states_[state].phases & Leading) == 0 && (isComplete || letters_.size() < 3);
         state = states_[state].parent)
        letters_.push_back(StepOf(state).grapheme);
    return language_.trigrams->CheckGraphemes(letters_);
}

bool CWordVariantGenerator::AdvanceMachine(int index)
{
    CState& state = states_[index];
    // Each state keeps its own set, so a sidetrack can go on from its parent without replaying the
    // path.
    state.machine = Advance(state.parent == NoState ? language_.machine : states_[state.parent].machine, StepOf(index));
    return !state.machine.IsEmpty();
}

Machines::CStateSet CWordVariantGenerator::Advance(const Machines::CStateSet& states, const CPathStep& step) const
{
    const Machines::Position position = ToMachinePosition(step.cell->result[step.variantIndex].GetScriptPosition());
    const std::span<const CTranslation> translations = language_.translations.GetTranslations(step.grapheme);
    // Translations of one character are alternatives and can be tried in one step. Longer ones are
    // spelled out one by one below, because "fi" means f and then i, not f or i.
    if (language_.translations.GetTextLength(step.grapheme) <= 1) {
        std::u16string alternatives;
        for (const CTranslation& translation : translations)
            alternatives += translation.text;
        return states.Advance(alternatives, position);
    }
    Machines::CStateSet result;
    for (const CTranslation& translation : translations) {
        Machines::CStateSet reached = states;
        for (size_t i = 0; i < translation.text.size(); ++i)
            reached = reached.Advance(translation.text.substr(i, 1), position);
        result.Merge(reached);
    }
    return result;
}

} // namespace Kestrel
