// Reads the pieces as slanted text: each is sheared upright and read with the italic patterns.
#pragma once

#include "Hypotheses/ComplexHypothesis.h"

namespace Kestrel {

class CItalicHypothesis final : public CComplexHypothesis {
public:
    CItalicHypothesis(const CHypothesisInput& input, RecognizerFlags flags, Vsk::rational slant);

    HypothesisKind Kind() const override { return HypothesisKind::Italic; }
    Vsk::rational GetSlant() const override { return slant_; }

private:
    Vsk::CPtr<CLine> CreatePieceLine(const CFragmentImageInfo& piece) override;

    Vsk::rational slant_;
};

} // namespace Kestrel
