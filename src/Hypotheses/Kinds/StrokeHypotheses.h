// Read the pieces with their strokes made thinner or thicker by a fifteenth of the x-height.
#pragma once

#include "Hypotheses/ComplexHypothesis.h"

namespace Kestrel {

// For print so heavy that its letters run together and fill in.
class CSuperBoldHypothesis final : public CComplexHypothesis {
public:
    CSuperBoldHypothesis(const CHypothesisInput& input, RecognizerFlags flags);

    HypothesisKind Kind() const override { return HypothesisKind::SuperBold; }

private:
    // Once it has, a piece whose letters are too small to thin is read as it is.
    bool hasThinned_ = false;

    Vsk::CPtr<CLine> CreatePieceLine(const CFragmentImageInfo& piece) override;
};

// For print so faint that its letters fall apart.
class CSuperThinHypothesis final : public CComplexHypothesis {
public:
    CSuperThinHypothesis(const CHypothesisInput& input, RecognizerFlags flags);

    HypothesisKind Kind() const override { return HypothesisKind::SuperThin; }

private:
    Vsk::CPtr<CLine> CreatePieceLine(const CFragmentImageInfo& piece) override;
};

} // namespace Kestrel
