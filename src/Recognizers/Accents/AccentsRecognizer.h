// Reads a cell that may be a letter with a detached mark above or below it, or one with a scrap of a neighbouring line.
// After the whole cell it reads the bodies and marks that horizontal gaps set apart, and composes accented graphemes
// from them. It lives for one cell.
#pragma once

#include "Images/Cell/RecognizerImage.h"
#include "Recognizers/Accents/AccentAlphabets.h"
#include "Recognizers/Accents/AccentCuts.h"
#include "Recognizers/CellRequest.h"

#include <list>

namespace Kestrel {

// Another way to see the cell: a band of its rows, which is a body alone or a body with one of its marks.
struct CCellSplit {
    CMetricImage image;
    CCompactRecResult result{};
    CRecVariant referenceVariant{};
    bool looksLikeTwo = false;
};

struct CAccentsRequest {
    // The height of the line image: a cell that reaches down to it, or up to row 0, may touch another line.
    int lineBottom = 0;
    // Whether CompleteResult has yet to run on the whole cell.
    bool needsCompletion = false;
    bool isWholeCellOnly = false;
    // Whether a band of the cell may be read as a mark.
    bool readsMarks = true;
};

class CAccentsRecognizer {
public:
    // The result and the reference variant are those of the whole cell, as COmnifontCharRecognizer takes them. The
    // alphabets outlive the recognizer.
    CAccentsRecognizer(const CRecognizerImage& image, const CCellRequest& request, const CAccentAlphabets& alphabets,
                       CCompactRecResult& result, CRecVariant& referenceVariant);

    // Returns the findings on the whole cell.
    CCellFindings Recognize(const CAccentsRequest& request);
    std::vector<CCellSplit>& GetSplits() { return splits_; }

private:
    enum class Side { Above, Below };

    struct CMark {
        // Rows of the cell, without the empty ones at both ends.
        CRowBand rows;
        // In line coordinates.
        CRect rect;
        int blackPixels;
        CCompactRecResult readings;
    };

    const CRecognizerImage& image_;
    const CCellRequest request_;
    const CAccentAlphabets& alphabets_;
    CCompactRecResult& result_;
    CRecVariant& reference_;
    CCellFindings findings_;
    int lineBottom_ = 0;
    bool readsMarks_ = true;

    std::vector<int> rowPixels_;
    CAccentCuts cuts_;
    // A list, since a mark is held while the next one is added.
    std::list<CMark> marks_;
    std::vector<CCellSplit> splits_;
    // What the body under trial loses because the rest of the cell stands beside it rather than over it.
    int splitPenalty_ = 0;

    const CMetricImage& Cell() const { return image_.GetMetricImage(); }
    bool TouchesLineTop() const { return Cell().rect.top == 0; }
    bool TouchesLineBottom() const { return Cell().rect.bottom == lineBottom_; }
    bool IsCutThroughInk() const { return request_.context.HasAny(CutThroughInkContexts); }
    bool HasStackedMarks() const { return request_.textType.Has(TextType::StackedMarks); }
    // Readings below it are of no interest next to that of the whole cell.
    int GetThreshold() const;
    int CountPixels(CRowBand rows) const;
    CRowBand TrimEmptyRows(CRowBand rows) const;
    CMetricImage CropRows(CRowBand rows) const;

    // Bodies
    bool NeedsAccentSearch() const;
    bool IsWeakCell() const;
    void TrySplits();
    void TrySplit(int topIndex, int bottomIndex, bool isLastResort);
    bool PrepareBody(CRowBand rows, bool isAtLineEdge);
    void ProposeOuterPartAsBody(CRowBand rows);
    CCellSplit RecognizeBody(CRowBand rows) const;
    void ApplySplitPenalty(CCellSplit& body) const;
    void PenalizeTopCell();

    // Marks
    const CGridSet& GetMarks(Side side) const;
    const CGridSet& GetLetters(Side side) const;
    bool IsAccentable(const CCellSplit& body, Side side) const;
    const CMark* RecognizeMark(int cut, Side side, const CCellSplit& body);
    void TryMark(CCellSplit& body, int cut, Side side);
    void TryMarksAboveAndBelow(CCellSplit& body, CRowBand bodyRows);
    void ComposeWithMark(CCellSplit& body, const CMark& mark, Side side);
    void ComposeWithTwoMarks(CCellSplit& body, const CMark& lower, const CMark& upper);
    template <class Visitor>
    void ForEachComposition(const CCompactRecResult& letters, const CGridSet* allowedLetters, const CMark& mark,
                            Visitor visit) const;
    int GetPlacementPenalty(const CRect& body, const CMark& mark, bool mustTouch) const;
    int MergeIntoRegion(CRowBand rows, CRecResult& composed, const CCellSplit& body);
};

} // namespace Kestrel
