// The cut of ordinary text. There is one way of cutting: the passes differ in what they allow, and in how readily they
// believe that a well-read letter ends where it was cut.
//
// First the windows in which the next cut may lie are set (`Prepare`), then cuts are proposed: white gaps, and places
// where touching letters may be parted. Whatever is read on the way narrows the windows, until no cut is left to try.
#pragma once

#include "Lines/Splitters/RasterImageSplitter.h"

namespace Kestrel {

// What black letter shares: the next few white gaps and the candidates of the line's cut finder are proposed, as far as
// the windows and the width of the widest letter allow.
class CProportionalSplitter : public CRasterImageSplitter {
protected:
    using CRasterImageSplitter::CRasterImageSplitter;

    // The width of the widest letter.
    virtual int Reach() const = 0;
    // How far away the first ordinary gap may be and still be tried before the narrow ones.
    virtual int LikelyWidth() const { return XHeight(); }
    // The likeliest end of the letter among the gaps.
    virtual std::optional<int> FindLikelyGap() const;
    virtual bool MayCutAt(const CCandidateCut& candidate) const = 0;

    void Prepare() override;
    void ProposeGapCuts() override;
    void ProposeFinderCuts() override;
    CGLDArc* CreateFallbackArc() override;

    const CGap& GapAt(int index) const { return Line().Gaps()[index]; }
    int LastGap() const { return Fragment().Piece().lastGap; }
    // Null when the cut has passed the last gap of the piece.
    const CGap* NextGap() const { return Cut().GapIndex() < LastGap() ? &GapAt(Cut().GapIndex() + 1) : nullptr; }
    // The index of the first, second or third gap after the cut that is not narrow.
    std::optional<int> FindOrdinaryGap(int ordinal) const;

    // The last gap to propose.
    int gapLimit = 0;

private:
    void ProposePieceEnd();
};

enum class CutFreedom : std::uint32_t {
    ThickInk = 0x1,     // a cut through ink may lie at any candidate, not only at a thin one
    ShortLetters = 0x2, // the next cut may lie closer than the narrowest letter is wide
    PastGaps = 0x4,     // a letter may go on beyond an ordinary gap, whatever lies before that gap
    OffLayer = 0x8,     // the next cut need not lie where the text layer ends its next glyph
    Slivers = 0x10,     // what is cut out of ink may be a small mark, and not just what joins two letters
    DotsInInk = 0x20,   // a dot or a comma may touch what follows it
};
using CutFreedoms = Vsk::CFlags<CutFreedom>;

// Each step also draws the conclusions of those before it.
enum class CutTrust {
    // Only letters whose shape leaves little doubt where they end rule out other cuts.
    Wary,
    // So does any letter that two others run together do not imitate.
    Willing,
    // So does one that is merely as good as the rest of the text.
    Ready,
};

struct CCutRules {
    CutFreedoms allowed;
    CutTrust trust;
};

// The first, quick reading of any text.
inline constexpr CCutRules FirstPassCuts{ {}, CutTrust::Ready };
// The thorough reading of upright text.
inline constexpr CCutRules UprightCuts{ { CutFreedom::ThickInk, CutFreedom::ShortLetters, CutFreedom::PastGaps,
                                          CutFreedom::OffLayer, CutFreedom::Slivers, CutFreedom::DotsInInk },
                                        CutTrust::Wary };
// The thorough reading of italics.
inline constexpr CCutRules ItalicCuts{
    { CutFreedom::ThickInk, CutFreedom::ShortLetters, CutFreedom::OffLayer, CutFreedom::DotsInInk }, CutTrust::Willing
};

class CTextSplitter : public CProportionalSplitter {
public:
    // The rules must outlast the graph.
    CTextSplitter(CLineBoundsIterator cut, int baseRow, CLineFragment& fragment, const CCutRules& rules);

    std::unique_ptr<CRasterImageSplitter> CreateSplitterOfSameKind(CLineBoundsIterator cut) const override;
    void OnArcAdded(CImageRecognizer& cell) override;
    void OnIncomingArc(CImageRecognizer& cell) override;

protected:
    void Prepare() override;
    void Absorb(CImageSplitter& other, AbsorbMode mode) override;

    bool IsImplausibleArc(const CImageRecognizer& cell) const override;
    void NarrowByConfirmedArc(const CImageRecognizer& cell) override;
    void NarrowByArc(const CImageRecognizer& cell) override;
    void NarrowByArcPair(const CImageRecognizer& cell, const CImageRecognizer& next) override;
    void NarrowByDevelopedArc(const CImageRecognizer& cell) override;
    void NarrowByFinalArc(const CImageRecognizer& cell) override;

private:
    bool Allows(CutFreedom freedom) const { return rules_.allowed.Has(freedom); }
    // Whether more may be concluded from a reading, and there is anything left to rule out.
    bool MayNarrow(CutTrust trust) const { return rules_.trust >= trust && windows.IsOpen(); }

    int Reach() const override;
    std::optional<int> FindLikelyGap() const override;
    bool MayCutAt(const CCandidateCut& candidate) const override;
    void StopAtNextGap();
    void LookBeyond(const CImageSplitter& cut);
    void KeepLetterWidth();
    void FollowCutZones();
    void AbsorbTail();

    bool IsHairline(const CImageRecognizer& cell) const;
    void ForbidCutsInsideCachedLetter(const CImageRecognizer& cell);
    void NarrowWillinglyByCache(const CImageRecognizer& cell);
    void NarrowReadilyByCache(const CImageRecognizer& cell);
    void NarrowWarily(const CImageRecognizer& cell);
    void NarrowWillingly(const CImageRecognizer& cell);
    void NarrowReadily(const CImageRecognizer& cell);
    void NarrowBySolidNext(const CImageRecognizer& cell);
    void NarrowReadilyByPair(const CImageRecognizer& cell, const CImageRecognizer& next);

    const CCutRules& rules_;
    bool hasAbsorbedTail_ = false;
};

} // namespace Kestrel
