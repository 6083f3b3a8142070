// Reads condensed or expanded print at the usual proportions.
#pragma once

#include "Hypotheses/ComplexHypothesis.h"

namespace Kestrel {

class CStretchHypothesis final : public CComplexHypothesis {
public:
    // `factor` is the width of the print as a multiple of the usual one.
    CStretchHypothesis(const CHypothesisInput& input, RecognizerFlags flags, Vsk::rational factor);

    HypothesisKind Kind() const override { return factor_ < 1 ? HypothesisKind::NarrowText : HypothesisKind::WideText; }
    Vsk::rational GetHorizontalScale() const override { return CComplexHypothesis::GetHorizontalScale() * factor_; }

private:
    Vsk::CPtr<CLine> CreatePieceLine(const CFragmentImageInfo& piece) override;

    Vsk::rational factor_;
};

// The factor by which the letters of a reading are much narrower, or stand much further apart, than usual.
std::optional<Vsk::rational> FindNarrowTextFactor(const CFragmentHypothesis& reading,
                                                  std::span<const CFragmentImageInfo> pieces);
std::optional<Vsk::rational> FindWideTextFactor(const CFragmentHypothesis& reading);

} // namespace Kestrel
