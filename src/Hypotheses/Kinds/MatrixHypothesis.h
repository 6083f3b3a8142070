// Reads the pieces of a line that may be dot-matrix print as such: as they are, or with their dots joined.
#pragma once

#include "Hypotheses/ComplexHypothesis.h"

namespace Kestrel {

enum class MatrixDots { AsPrinted, Joined };

class CMatrixHypothesis final : public CComplexHypothesis {
public:
    CMatrixHypothesis(const CHypothesisInput& input, RecognizerFlags flags, MatrixDots dots)
        : CComplexHypothesis(input, flags), dots_(dots)
    {
    }

    HypothesisKind Kind() const override { return HypothesisKind::Matrix; }

private:
    const MatrixDots dots_;

    Vsk::CPtr<CLine> CreatePieceLine(const CFragmentImageInfo& piece) override;
};

} // namespace Kestrel
