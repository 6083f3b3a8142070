// Reads the pieces unchanged, but as another type of text, with its own patterns and its own kind of line.
#pragma once

#include "Hypotheses/ComplexHypothesis.h"

namespace Kestrel {

class CTextTypeHypothesis final : public CComplexHypothesis {
public:
    // Gothic or OCR-A.
    CTextTypeHypothesis(const CHypothesisInput& input, RecognizerFlags flags, HypothesisKind kind);

    HypothesisKind Kind() const override { return kind_; }

private:
    Vsk::CPtr<CLine> CreatePieceLine(const CFragmentImageInfo& piece) override;

    HypothesisKind kind_;
};

} // namespace Kestrel
