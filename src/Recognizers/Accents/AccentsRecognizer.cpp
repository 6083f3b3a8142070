// The search for a letter's body. Reading the marks and composing accented letters is in AccentComposition.cpp.
#include "Recognizers/Accents/AccentsRecognizer.h"

#include "Graphemes/Results/CellQuality.h"
#include "Recognizers/Omnifont/OmnifontCharRecognizer.h"
#include "Recognizers/Omnifont/Qualities.h"

#include <numeric>

namespace Kestrel {

namespace {

// What a body loses for each part of the cell that stands beside it rather than over or under it.
constexpr int SidewaysPartPenalty = 5;

CCellFindings RecognizeWithOmnifont(const CRecognizerImage& image, const CCellRequest& request, bool needsCompletion,
                                    CCompactRecResult& variants, CRecVariant& referenceVariant)
{
    CRecResult result;
    result.reserve(32);
    result.CopyFrom(variants);
    COmnifontCharRecognizer recognizer(image, request, result, referenceVariant);
    if (needsCompletion)
        recognizer.CompleteResult();
    const CCellFindings findings = recognizer.Recognize();
    result.CopyTo(variants);
    return findings;
}

// What is left of a colon, a semicolon or an exclamation mark without its other part is no body.
bool IsPlausibleBody(GridId grid, bool lostTop, bool lostBottom)
{
    const bool isLowMark = ", . _ \"1 ,rev"_grids.Has(grid);
    const bool isHighMark = "' \" `"_grids.Has(grid);
    if (lostTop && lostBottom)
        return !isLowMark && !isHighMark && !"- --"_grids.Has(grid);
    return lostTop ? !isLowMark : !isHighMark;
}

} // namespace

CAccentsRecognizer::CAccentsRecognizer(const CRecognizerImage& image, const CCellRequest& request,
                                       const CAccentAlphabets& alphabets, CCompactRecResult& result,
                                       CRecVariant& referenceVariant)
    : image_(image), request_(request), alphabets_(alphabets), result_(result), reference_(referenceVariant)
{
}

CCellFindings CAccentsRecognizer::Recognize(const CAccentsRequest& request)
{
    lineBottom_ = request.lineBottom;
    readsMarks_ = request.readsMarks;
    findings_ = RecognizeWithOmnifont(image_, request_, request.needsCompletion, result_, reference_);
    if (request.isWholeCellOnly || !NeedsAccentSearch())
        return findings_;

    rowPixels_ = Cell().CountRowPixels();
    cuts_ = FindAccentCuts(Cell(), rowPixels_, { lineBottom_, IsWeakCell(), HasStackedMarks() });
    TrySplits();
    PenalizeTopCell();
    return findings_;
}

int CAccentsRecognizer::GetThreshold() const
{
    constexpr int MaxLag = 25;
    return std::max(MinVariantConfidence, result_.empty() ? 0 : result_.front().quality - MaxLag);
}

int CAccentsRecognizer::CountPixels(CRowBand rows) const
{
    return std::accumulate(rowPixels_.begin() + rows.top, rowPixels_.begin() + rows.bottom, 0);
}

CRowBand CAccentsRecognizer::TrimEmptyRows(CRowBand rows) const
{
    while (!rows.IsEmpty() && rowPixels_[rows.top] == 0)
        ++rows.top;
    while (!rows.IsEmpty() && rowPixels_[rows.bottom - 1] == 0)
        --rows.bottom;
    return rows;
}

CMetricImage CAccentsRecognizer::CropRows(CRowBand rows) const
{
    const CMetricImage& cell = Cell();
    const CRect band(0, rows.top, cell.Width(), rows.bottom);
    return { cell.image.Crop(band),
             band.Shifted(cell.rect.left, cell.rect.top),
             cell.baseLineOffset - rows.top,
             cell.xHeight,
             { .lineGeometry = cell.lineGeometry, .scaleFactor = cell.scaleFactor, .cutDetachedParts = false } };
}

bool CAccentsRecognizer::NeedsAccentSearch() const
{
    if (result_.empty() || TouchesLineTop() || TouchesLineBottom())
        return reference_.quality < GoodConfidence;
    const CRecVariant& first = result_.front();
    const bool isBeyondDoubt = first.quality >= CellQuality::Perfect - 1 && alphabets_.noSearchLetters.Has(first.grid)
                               && !first.flags.HasAny(ScriptPositionFlags);
    return Cell().hasEmptyRow && !isBeyondDoubt;
}

bool CAccentsRecognizer::IsWeakCell() const
{
    if (IsCutThroughInk())
        return false;
    if (result_.empty())
        return true;
    const CRecVariant& first = result_.front();
    const bool isMadeOfRows = ": ; = +- |1 arr_UD_ div ~= == <= >="_grids.Has(first.grid);
    return (first.quality < 25 && !isMadeOfRows) || (first.quality < 40 && first.flags.HasAny(ScriptPositionFlags));
}

void CAccentsRecognizer::TrySplits()
{
    // A split may add a cut at which what it took for a mark is the body. The first such cut on a side is a last
    // resort.
    const int topCount = cuts_.top.GetCount();
    const int bottomCount = cuts_.bottom.GetCount();
    for (int top = 0; top < cuts_.top.GetCount(); ++top)
        for (int bottom = top == 0 ? 1 : 0; bottom < bottomCount; ++bottom)
            TrySplit(top, bottom, top == topCount && bottom == 0);
    if (cuts_.bottom.GetCount() > bottomCount)
        TrySplit(0, bottomCount, true);
}

void CAccentsRecognizer::TrySplit(int topIndex, int bottomIndex, bool isLastResort)
{
    const auto isWorthTrying = [](const CCutList& cuts, int index) {
        return index == 0 || index == cuts.best || cuts.isThroughInk;
    };
    if (!isLastResort && !(isWorthTrying(cuts_.top, topIndex) && isWorthTrying(cuts_.bottom, bottomIndex)))
        return;

    const bool cutsTop = topIndex > 0;
    const bool cutsBottom = bottomIndex > 0;
    const CRowBand rows{ cuts_.top.rows[topIndex], cuts_.bottom.rows[bottomIndex] };
    // What is cut off may then belong to another line, and need not fit the body at all.
    const bool isAtLineEdge = (!cutsBottom && TouchesLineTop()) || (!cutsTop && TouchesLineBottom());
    if (!PrepareBody(rows, isAtLineEdge))
        return;

    CCellSplit body = RecognizeBody(rows);
    const bool mayHaveMarkBelow = !isLastResort && !cuts_.bottom.isThroughInk;
    const bool mayHaveMarkAbove = !isLastResort && !cuts_.top.isThroughInk;
    if (cutsBottom)
        mayHaveMarkBelow ? TryMark(body, rows.bottom, Side::Below) : ApplySplitPenalty(body);
    if (cutsTop)
        mayHaveMarkAbove ? TryMark(body, rows.top, Side::Above) : ApplySplitPenalty(body);
    if (cutsTop && cutsBottom) {
        const bool mayHaveBoth = mayHaveMarkAbove && mayHaveMarkBelow && HasStackedMarks();
        mayHaveBoth ? TryMarksAboveAndBelow(body, rows) : ApplySplitPenalty(body);
    }

    if (!body.result.empty() && body.result.front().quality > GetThreshold()
        && (isAtLineEdge || isLastResort || IsPlausibleBody(body.result.front().grid, cutsTop, cutsBottom)))
        splits_.push_back(std::move(body));
}

// Charges the split for parts that lie beside the rows, and proposes another when most of the ink lies outside them.
// Returns whether they can be a letter's body.
bool CAccentsRecognizer::PrepareBody(CRowBand rows, bool isAtLineEdge)
{
    const auto findInk = [this](CRowBand band) {
        return FindRLERowsBounds(Cell().image.Row(band.top), band.bottom - band.top);
    };
    splitPenalty_ = 0;
    if (TrimEmptyRows(rows).IsEmpty())
        return false;
    if (!IsCutThroughInk())
        ProposeOuterPartAsBody(rows);
    if (isAtLineEdge)
        return true;

    const CRLERowsBounds body = findInk(rows);
    for (const CRowBand rest : { CRowBand{ rows.bottom, Cell().Height() }, CRowBand{ 0, rows.top } }) {
        if (rest.IsEmpty())
            continue;
        if (const CRLERowsBounds ink = findInk(rest); ink.right <= body.left || ink.left >= body.right)
            splitPenalty_ += SidewaysPartPenalty;
    }
    return Cell().IsCropWidthAcceptable(body.left, body.right);
}

// When the innermost cut leaves less ink in the body than outside it, one more split is worth a try.
void CAccentsRecognizer::ProposeOuterPartAsBody(CRowBand rows)
{
    const int height = Cell().Height();
    const CRowBand body = TrimEmptyRows(rows);
    if (rows.top == cuts_.top.rows.back() && body.bottom == height && Cell().rect.bottom < lineBottom_) {
        if (CountPixels({ 0, body.top }) > CountPixels(body))
            cuts_.bottom.rows.push_back(body.top);
    } else if (rows.bottom == cuts_.bottom.rows.back() && body.top == 0 && Cell().rect.top > 0) {
        if (CountPixels({ body.bottom, height }) > CountPixels(body))
            cuts_.top.rows.push_back(0);
    }
}

CCellSplit CAccentsRecognizer::RecognizeBody(CRowBand rows) const
{
    CCellSplit body{ CropRows(rows) };
    CCellRequest request = request_;
    request.mode.Clear({ RecognizerMode::Superscripts, RecognizerMode::Subscripts });
    body.looksLikeTwo =
        RecognizeWithOmnifont(CRecognizerImage(body.image), request, true, body.result, body.referenceVariant)
            .looksLikeTwo;
    return body;
}

// For a body whose other part is thrown away: the narrower it is than the cell, the more was lost.
void CAccentsRecognizer::ApplySplitPenalty(CCellSplit& body) const
{
    const int lostWidthPenalty = std::clamp(8 * (Cell().Width() - body.image.Width()) / Cell().xHeight, 1, 4);
    body.result.AddToQuality(-(splitPenalty_ + lostWidthPenalty));
}

// What touches the top of the line and is no good mark may well be a scrap of the line above.
void CAccentsRecognizer::PenalizeTopCell()
{
    const bool hasGoodMarkOnTop = std::ranges::any_of(marks_, [](const CMark& mark) {
        return mark.rows.top == 0 && !mark.readings.empty() && mark.readings.front().quality > 30;
    });
    if (TouchesLineTop() && !cuts_.top.isThroughInk && !hasGoodMarkOnTop)
        result_.AddToQuality(-2);
}

} // namespace Kestrel
