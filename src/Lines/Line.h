// A text line: its image, what was measured on it once and for all, and its division into pieces.
#pragma once

#include "Images/Rle/GapFinder.h"
#include "Lines/Cuts/CutFinder.h"
#include "Lines/LineParams.h"
#include "Lines/LinePiece.h"
#include "Lines/Measures/BaseLine.h"
#include "Lines/Measures/WeightProfile.h"
#include "Lines/Spaces/SpaceThresholds.h"
#include "Lines/TopLevelLineImage.h"
#include "Lines/Underlines/ErasedRules.h"

#include <climits>
#include <span>

namespace Kestrel {

class CLineFragment;
struct CCjkLineComposition;
struct CFragmentRequest;

using FragmentConstructor = std::unique_ptr<CLineFragment> (*)(CFragmentRequest);

class CLine : public Vsk::IObject {
public:
    // Measures the line and divides it into pieces; called once. False when the line is not of this kind after all.
    virtual bool Initialize() = 0;

    const CLineParams& Params() const { return params_; }
    int XHeight() const { return params_.xHeight; }
    const CRLEImage& Image() const { return image_; }
    // The cut along the left edge of the image.
    const CRLEBound& GetEdgeBound() const { return edgeBound_; }
    // Null for a line that was not cut from a page.
    const Vsk::CPtr<CTopLevelLineImage>& TopLevelImage() const { return topLevelImage_; }
    // Null unless glyphs of a text layer lie on the line; the match is empty then.
    ILineLayer* Layer() const { return topLevelImage_ ? topLevelImage_->Layer() : nullptr; }
    const CLayerMatch& LayerMatch() const { return layerMatch_; }

    const std::vector<CLinePiece>& Pieces() const { return pieces_; }
    CPieceImage GetPieceImage(int index) const;

    const CGapFinder& GapFinder() const { return gapFinder_; }
    // The first and the last are the margins.
    const std::vector<CGap>& Gaps() const { return gapFinder_.Gaps(); }
    const CCutFinder& CutFinder() const { return cutFinder_.value(); }
    // No cut through ink is proposed nearer to a gap than this.
    int GapMargin() const { return std::max(3, (XHeight() + 4) / 8); }

    const CSpaceThresholds& SpaceThresholds() const { return spaceThresholds_; }
    std::optional<int> MeanSpaceWidth() const { return meanSpaceWidth_; }
    const CBaseLines& BaseLines() const { return baseLines_; }
    // False when the base lines were taken over from another line.
    bool AreBaseLinesMeasured() const { return areBaseLinesMeasured_; }
    Vsk::rational StrokeWidth() const { return strokeWidth_; }

    // Nothing with more black pixels than this is a speck.
    int BodyWeightLimit() const { return weights_.BodyWeightLimit(); }
    // The weight of an object from its black pixels per row, the first of which is the row `top`. `baseLine` is the
    // base line at the object.
    int GetWeightedRowSum(int top, std::span<const int> rowPixels, int baseLine) const;
    virtual bool IsSpeck(int top, std::span<const int> rowPixels, int baseLine) const;

    virtual Vsk::rational GetSlant() const { return 0; }
    virtual bool IsCjkLine() const { return false; }
    // How much of the line a character usually takes.
    virtual int CharacterLength() const { return XHeight(); }
    // Null unless the line's own CJK cells were read ahead.
    virtual const CCjkLineComposition* CjkComposition() const { return nullptr; }
    // Null for the kinds whose pieces are cut by the splitters of this layer.
    virtual FragmentConstructor GetFragmentConstructor() const { return nullptr; }

    const CErasedRules& ErasedRules() const { return erasedRules_; }
    CErasedRules& ErasedRules() { return erasedRules_; }

protected:
    CLine(CRLEImage image, const CLineParams& params, Vsk::CPtr<CTopLevelLineImage> topLevelImage);

    // Gives every gap its kind and sets the space thresholds.
    virtual bool FindSpaces();
    virtual void RemoveCutsNearGaps();

    void SetSpaceThresholds(CSpaceThresholds thresholds, std::optional<int> meanSpaceWidth);
    void ComputeMeanSpaceWidth();
    // The width below which a gap is narrow, from the gaps that are narrower than `spaceWidth`.
    int GetNarrowGapLimit(int spaceWidth) const;
    // Gaps wider than `spaceWidth` become spaces.
    void ClassifyGaps(int spaceWidth, int narrowLimit);
    int LastGap() const { return static_cast<int>(Gaps().size()) - 1; }

    CLineParams params_;
    CGapFinder gapFinder_;
    CLayerMatch layerMatch_;
    std::optional<CCutFinder> cutFinder_;
    std::vector<CLinePiece> pieces_;
    CBaseLines baseLines_;
    bool areBaseLinesMeasured_ = false;
    Vsk::rational strokeWidth_;
    CWeightProfile weights_;

private:
    CRLEImage image_;
    CRLEBound edgeBound_;
    Vsk::CPtr<CTopLevelLineImage> topLevelImage_;
    CSpaceThresholds spaceThresholds_;
    std::optional<int> meanSpaceWidth_;
    CErasedRules erasedRules_;
};

} // namespace Kestrel
