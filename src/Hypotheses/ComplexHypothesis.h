// The base of the hypotheses that change their pieces before reading them. Each piece becomes a line of its own, an
// inner text recognizer reads those lines, and the normal hypotheses that win there are the members.
#pragma once

#include "Hypotheses/TextRecognizer.h"

namespace Kestrel {

class CComplexHypothesis : public CFragmentHypothesis {
public:
    ~CComplexHypothesis() override;

    void Recognize() override;
    void MarkForSecondStage() override;
    std::vector<const CNormalHypothesis*> Readings() const override;
    // For the kinds that are tried before the normal reading: so good that no other kind need be.
    virtual bool IsConvincing() const { return false; }

    const CReadingList& Members() const { return members_; }
    CReadingList TakeMembers();

protected:
    // `flags` are those of the inner recognizer.
    CComplexHypothesis(const CHypothesisInput& input, RecognizerFlags flags);

    // The changed piece as an initialized line. Null, when the change does not apply, ends the reading.
    virtual Vsk::CPtr<CLine> CreatePieceLine(const CFragmentImageInfo& piece) = 0;

    // The parameters of the piece's line, for an image that lies where the piece's does.
    static CLineParams GetPieceParams(const CFragmentImageInfo& piece);
    // A line that is measured and divided anew, of the kind that its text type asks for.
    static Vsk::CPtr<CLine> CreateLineFor(const CFragmentImageInfo& piece, const CLineParams& params,
                                          const CRLEImage& image);
    // Null when the line fails to initialize.
    static Vsk::CPtr<CLine> Initialized(Vsk::CPtr<CLine> line);

private:
    class CInnerRecognizer;

    int CountCoveredPieces() const;
    void CombineEstimates();

    RecognizerFlags flags_;
    CReadingList members_;
};

} // namespace Kestrel
