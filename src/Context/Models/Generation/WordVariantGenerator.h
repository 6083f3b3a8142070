// Lists the paths through the cells of a word, roughly best first. A path reads as leading punctuation, at least one
// letter and trailing punctuation; it scores by the quality of its cells and the plausibility of its cuts.
#pragma once

#include "Context/Variants/PhaseSets.h"
#include "Platform/Machines/Machine.h"

#include <span>
#include <vector>

namespace Kestrel {

class CTrigrammChecker;
class CTwinGraphemesTable;

enum class GeneratorMode {
    Machine, // only what the machine and the trigrams accept
    Trigram, // only what the trigrams accept
    Free,    // everything that the trigrams do not accept
};

// What a language processor can read. The trigrams may be null and the machine empty.
struct CGeneratorLanguage {
    const CGraphemeAlphabets& alphabets;
    const CTranslationTable& translations;
    const CTwinGraphemesTable& twins;
    const CTrigrammChecker* trigrams;
    const Machines::CStateSet& machine;
    // Drop at the outset the cells that the machine can never get past.
    bool prunesByMachine;
};

class CWordVariantGenerator {
public:
    CWordVariantGenerator(const CContextFragment& fragment, const CGeneratorLanguage& language);

    // Starts anew.
    void SetMode(GeneratorMode mode);
    bool HasMore() const { return !isStarted_ || !queue_.empty(); }
    // Empty when this attempt led nowhere. Good until the next call.
    std::span<const CPathStep> GetNext();

private:
    // A set of word phases, one bit for each.
    using Phases = unsigned;
    static constexpr int Impossible = -32768;
    static constexpr int NoState = -1;

    // One usable variant of one cell.
    struct CCandidate {
        CPathStep step;
        int target;
        int score;
        Phases phases;
        // The best score of a way to the end that starts with it.
        int bound = Impossible;
    };

    struct CVertex {
        // Its candidates, best first once they are ranked.
        int first = 0;
        int end = 0;
        // The phases in which a path may arrive.
        Phases phases = 0;
        // The best score from here to the end, by the phase of arrival.
        int bounds[WordPhaseCount] = { Impossible, Impossible, Impossible };
        bool endsLine = false;
    };

    // One step of a partial path.
    struct CState {
        int vertex;
        int candidate;
        int parent;
        // Of the steps before this one.
        int score;
        Phases phases = 0;
        Machines::CStateSet machine = {};
    };

    // A way not yet taken: the step of a state with another candidate.
    struct CSidetrack {
        int key;
        int state;
        int candidate;
    };

    void CollectCandidates(std::span<CImageSplitter* const> cuts);
    // Those of one cell. `machines` has the states that are reached at each vertex, if they prune.
    void CollectCandidates(CImageRecognizer& cell, int source, int target, std::span<Machines::CStateSet> machines);
    Phases GetPhases(const CImageRecognizer& cell, int variantIndex) const;
    unsigned GetSuppressedVariants(const CImageRecognizer& cell) const;
    void RankCandidates();

    int Expand(CState request);
    int FindCandidate(int from, int vertex, Phases allowed) const;
    int Push(CState state, Phases allowed);
    bool PassesTrigrams(int state, bool isComplete);
    bool AdvanceMachine(int state);
    Machines::CStateSet Advance(const Machines::CStateSet& states, const CPathStep& step) const;
    int GetCutPenaltyBefore(const CState& state) const;
    const CPathStep& StepOf(int state) const { return candidates_[states_[state].candidate].step; }

    CGeneratorLanguage language_;
    bool reachesLineEnd_;
    std::vector<CVertex> vertices_;
    std::vector<CCandidate> candidates_;

    GeneratorMode mode_ = GeneratorMode::Free;
    bool isStarted_ = false;
    std::vector<CState> states_;
    // By ascending key.
    std::vector<CSidetrack> queue_;
    std::vector<CPathStep> path_;
    std::vector<GridId> letters_;
};

} // namespace Kestrel
