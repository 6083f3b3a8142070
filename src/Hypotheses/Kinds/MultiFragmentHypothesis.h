// Reads each word of an earlier reading as a piece of its own, so that each may win under another hypothesis: an
// italic word beside an upright one, or a faint word beside a blotted one.
#pragma once

#include "Hypotheses/ComplexHypothesis.h"

namespace Kestrel {

class CMultiFragmentHypothesis final : public CComplexHypothesis {
public:
    // The source is a normal or an italic hypothesis, and is not needed afterwards.
    CMultiFragmentHypothesis(const CHypothesisInput& input, RecognizerFlags flags, const CFragmentHypothesis& source);

    HypothesisKind Kind() const override { return HypothesisKind::MultiFragment; }

private:
    struct CBoundary {
        int lineNumber;
        // On the page.
        int column;
    };

    Vsk::CPtr<CLine> CreatePieceLine(const CFragmentImageInfo& piece) override;

    std::vector<CBoundary> boundaries_;
    bool looksTooBold_;
};

} // namespace Kestrel
