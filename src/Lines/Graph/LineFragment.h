// A piece of a line with the graph of its candidate cuts and character cells, the best path through that graph and the
// spaces along the path.
#pragma once

#include "Lines/Graph/FragmentImageInfo.h"
#include "Lines/Graph/FragmentOwner.h"
#include "Lines/Graph/ImageSplitter.h"

#include <span>

namespace Kestrel {

// What the last cells of a piece may be.
struct CLineEndTest {
    bool mayBeHyphen = false;
    bool isSureHyphen = false;
    bool isDash = false;

    bool EndsInHalfWord() const { return mayBeHyphen && isSureHyphen && !isDash; }
};

class CLineFragment : public CGLD {
public:
    // Builds the graph, reads its cells, and finds the best path with its spaces. Called once.
    void Split();

    const CFragmentImageInfo& Info() const { return info_; }
    const CLine& Line() const { return *info_.line; }
    const CLinePiece& Piece() const { return info_.Piece(); }
    const CRLEBound& EndBound() const { return info_.endBound; }
    FragmentFlags Flags() const { return flags_; }
    const CLinePosition& Position() const { return position_; }
    // The line's, and bold when this piece is.
    TextTypes GetTextType() const { return position_.textType; }
    LanguageId Language() const { return language_; }
    // The mean quality of the text before the piece.
    int ExpectedQuality() const { return expectedQuality_; }
    // An earlier graph of the same piece whose cells need not be read again. Only valid during Split.
    const CLineFragment* Reference() const { return reference_; }

    CVertexRange<CImageSplitter> Cuts() const { return VerticesAs<CImageSplitter>(); }
    CImageSplitter* FirstCut() const { return static_cast<CImageSplitter*>(FirstVertex()); }
    CImageSplitter* LastCut() const { return static_cast<CImageSplitter*>(LastVertex()); }
    std::span<CImageRecognizer* const> Path() const { return path_; }

    Vsk::rational StrokeWidth() const { return strokeWidth_; }
    // The print is faint enough to be worth a reading with thickened strokes.
    bool LooksThin() const { return looksThin_; }
    // The graph grew too large and was closed before the end of the piece.
    bool IsTruncated() const { return isTruncated_; }
    int TypicalLetterWidth() const { return typicalLetterWidth_; }
    int NarrowestLetterWidth() const { return narrowestLetterWidth_; }

    // A gap wider than the upper threshold is a space; one wider than the lower may be.
    int UpperSpaceThreshold() const { return upperSpaceThreshold_; }
    int LowerSpaceThreshold() const { return lowerSpaceThreshold_; }
    // Marks the spaces anew. In Gothic text it also marks the cuts that are wider than `markLimit`.
    void RecomputeSpaces(int upperThreshold, int lowerThreshold, std::optional<int> markLimit = {});
    // What the overhangs of two letters add to the white between their boxes.
    int GetAllowance(const CImageRecognizer& left, GridId leftGrapheme, const CImageRecognizer& right,
                     GridId rightGrapheme) const;
    // Whether a word may end between two consecutive cells.
    bool IsSpaceBetween(const CImageRecognizer& left, GridId leftGrapheme, const CImageRecognizer& right,
                        GridId rightGrapheme) const;

    CLineEndTest FindLineEndHyphen() const;
    // Continues the graph in that of the next line, by arcs that read as a line break.
    void LinkToNextFragment(CImageSplitter& target);

    // Cuts inside a word at which a space was a close second choice. Columns are the page's.
    void AddForcedCut(const CImageSplitter& cut);
    std::optional<int> FindForcedCutAfter(int column) const;

    // The graph of a blot or a picture could grow without bound, so every cut and cell is charged against a budget.
    // The charges are fixed numbers of bytes, which keeps the results the same on every machine.
    bool IsMemoryExhausted() const;
    void ChargeCut();
    // Returns the serial number of the cell.
    int ChargeCell(const CMetricImage& image);
    // Ends the graph at its rightmost cut.
    void CloseExhaustedGraph();

protected:
    CLineFragment(const CFragmentOwner& owner, CFragmentImageInfo info, FragmentFlags flags,
                  const CLineFragment* reference);

    virtual std::unique_ptr<CImageSplitter> CreateFirstSplitter() = 0;
    virtual void BuildGraph();

private:
    void EnterPiece();
    void MeasureStrokes(const CFragmentOwner& owner);
    void BlendBaseLine();
    void EstimateLetterWidths();
    void NumberCuts();
    void Finish();

    void MarkSpaces();
    void MarkWideGaps();
    void MarkPunctuation(const CImageRecognizer& cell);
    void MarkNarrowGaps();
    void ThinSpaceRuns();
    bool StandsOutAsSpace(const CImageRecognizer& left, const CImageRecognizer& right, int correctedGap) const;

    CFragmentImageInfo info_;
    FragmentFlags flags_;
    const CLineFragment* reference_;
    CLinePosition position_;
    LanguageId language_;
    int expectedQuality_;
    int upperSpaceThreshold_;
    int lowerSpaceThreshold_;
    Vsk::rational strokeWidth_;
    int typicalLetterWidth_ = 0;
    int narrowestLetterWidth_ = 0;
    bool looksThin_ = false;

    int usedMemory_ = 0;
    int cellCount_ = 0;
    bool isClosedEarly_ = false;
    bool isTruncated_ = false;

    std::vector<CImageRecognizer*> path_;
    std::vector<int> forcedCuts_;
};

// The width of a typical letter of a language, as a multiple of the x-height.
Vsk::rational GetLanguageWidthNorm(LanguageId language);

} // namespace Kestrel
