// The lines of a Chinese, Japanese or Korean page. Their height is that of an ideograph, and their base line the row
// below it. A column comes as a line that lies on its side.
#pragma once

#include "Cjk/Lines/CjkLineAdmixture.h"
#include "Hypotheses/Driver/CreationRules.h"
#include "Lines/Kinds/TypesetLine.h"

namespace Kestrel {

class CCJKLine : public CTypesetLine, public IHypothesisSource {
public:
    using CTypesetLine::CTypesetLine;

    bool Initialize() override;
    bool IsCjkLine() const override { return true; }
    int CharacterLength() const override;
    const CCjkLineComposition* CjkComposition() const override { return &Admixture().Composition(); }
    FragmentConstructor GetFragmentConstructor() const override;
    std::unique_ptr<CComplexHypothesis> CreateHypothesis(HypothesisKind kind, const CStep& step) const override;

    const CCjkLineAdmixture& Admixture() const { return admixture_.value(); }
    // The graphs of the line add to it what they find.
    CCjkLineAdmixture& Admixture() { return admixture_.value(); }

protected:
    // The host has put the characters on their line.
    bool AdjustBaseLine() override { return false; }

private:
    void JoinPiecesOfCharacters();
    void DivideByScript(std::span<const CGap> original);
    std::vector<bool> FindCjkStretches() const;

    std::optional<CCjkLineAdmixture> admixture_;
};

// A piece of a CJK line with another image.
class CDerivedCjkLine : public CCJKLine {
public:
    CDerivedCjkLine(CRLEImage image, const CLineParams& params, const CFragmentImageInfo& source);

protected:
    bool CanSplitIntoPieces() const override { return false; }
};

// A piece of a CJK line after it was sheared upright.
class CCjkItalicLine final : public CDerivedCjkLine {
public:
    CCjkItalicLine(CRLEImage shearedImage, const CLineParams& params, const CFragmentImageInfo& source,
                   Vsk::rational slant)
        : CDerivedCjkLine(std::move(shearedImage), params, source), slant_(slant)
    {
    }

    Vsk::rational GetSlant() const override { return slant_; }

private:
    Vsk::rational slant_;
};

// Null for a line that a hypothesis has made of a CJK line without reading its cells ahead.
CCjkLineAdmixture* FindAdmixture(CLine& line);

} // namespace Kestrel
