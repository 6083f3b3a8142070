// When each kind of hypothesis, other than the normal and the italic one, is worth making. The hypotheses that these
// rules return have not been recognized yet.
#pragma once

#include "Hypotheses/ComplexHypothesis.h"

namespace Kestrel {

// What the rules know of the step in progress.
struct CStep {
    CStep(const CHypothesisInput& stepInput, RecognizerFlags stepFlags);

    const CLineParams& FirstLine() const { return input.pieces.front().line->Params(); }

    CHypothesisInput input;
    RecognizerFlags flags;
    // Of the first piece's line, and of fixed pitch when any piece's is.
    TextTypes textType;
    // In the current attempt; no kind is made twice in one.
    HypothesisKinds tried;
    // For the first piece; no filter where the flags allow none.
    CFilterChoice filter;
};

// The kind has proven itself on this page, so it may go first.
inline bool KeepsWinning(const CHypothesisRecord& record)
{
    return record.wins > 5 && record.wins >= 3 * record.losses;
}

// Makes the hypotheses that are tried before the normal reading; a convincing one ends the attempt.
using PreStageRule = std::vector<std::unique_ptr<CComplexHypothesis>> (*)(const CStep& step, HypothesisKinds kinds);
std::span<const PreStageRule> GetPreStageRules();

// A kind of line that has hypotheses of its own. They go first, after those of an underline.
class IHypothesisSource {
public:
    // Null when the kind is not worth making for the step, whose first piece is of this line.
    virtual std::unique_ptr<CComplexHypothesis> CreateHypothesis(HypothesisKind kind, const CStep& step) const = 0;

protected:
    ~IHypothesisSource() = default;
};

struct CFamilyMember {
    std::unique_ptr<CFragmentHypothesis> hypothesis;
    // When not empty: it is run only if the members before it have not cured this fault.
    EstimateFlags onlyWhileBestHas{};
};

// The hypotheses that answer to the faults of one reading.
struct CFamily {
    // In the order in which they are to run.
    std::vector<CFamilyMember> members;
    HypothesisKinds kinds;
    // Reads each word of the base by itself.
    std::unique_ptr<CFragmentHypothesis> split;
};

// `best` is null while the base is the only reading.
CFamily CreateFamily(const CStep& step, const CFragmentHypothesis& base, const CFragmentHypothesis* best,
                     HypothesisKinds kinds);

// Tried after everything else.
std::vector<std::unique_ptr<CFragmentHypothesis>> CreateLastResorts(const CStep& step, HypothesisKinds kinds);

} // namespace Kestrel
