// Reads the pieces as underlined or struck-through text: erases the lines that it finds, and notes where they ran.
#pragma once

#include "Hypotheses/ComplexHypothesis.h"

namespace Kestrel {

class CUnderlineHypothesis final : public CComplexHypothesis {
public:
    // Whole-line mode is for the text of a form, which a rule runs through from end to end. Sparing the base line is
    // for scripts whose letters are joined along it: a piece with a line there is not read.
    CUnderlineHypothesis(const CHypothesisInput& input, RecognizerFlags flags, bool isWholeLineMode,
                         bool sparesBaseLine = false);

    HypothesisKind Kind() const override { return HypothesisKind::Underline; }
    bool IsConvincing() const override;

private:
    // Whether they were too long to be anything else, or the text reads well without them.
    bool HasSureLines() const;

    const bool isWholeLineMode_;
    const bool sparesBaseLine_;
    // A person who teaches patterns must not be shown letters from which something was erased on a guess.
    const bool takesOnlySureLines_;
    // In the last piece.
    bool hasLineThroughText_ = true;
    // In every piece.
    bool areLinesLong_ = true;

    Vsk::CPtr<CLine> CreatePieceLine(const CFragmentImageInfo& piece) override;
};

} // namespace Kestrel
