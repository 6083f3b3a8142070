// Reading the marks of one split of a cell, and composing accented letters from them and its body.
#include "Graphemes/Accents/AccentMarks.h"
#include "Graphemes/Accents/GridAccentTable.h"
#include "Graphemes/Results/CellQuality.h"
#include "Recognizers/Accents/AccentsRecognizer.h"
#include "Recognizers/Omnifont/OmnifontCharRecognizer.h"
#include "Recognizers/Omnifont/Qualities.h"

#include <cstdlib>

namespace Kestrel {

namespace {

// Only these of the cell's requested modes go on to the reading of a mark, and RecognizeMark
// asserts that at least one is left.
constexpr RecognizerModes MarkModes{ RecognizerMode::Omnifont, RecognizerMode::DifferencePatterns,
                                     RecognizerMode::Raster };

// Stacked marks, as Thai prints them, stand over the right edge of their letter.
bool IsMarkCentred(const CRect& mark, const CRect& body, bool hasStackedMarks)
{
    // For a body from 0 to 50 the centre must lie between 10 and 40, or between 10 and 55 with
    // stacked marks.
    const int centre = (mark.left + mark.right) / 2;
    const int rightmost = hasStackedMarks ? body.right + body.Width() / 10 : (body.left + 4 * body.right) / 5;
    return (4 * body.left + body.right) / 5 <= centre && centre <= rightmost;
}

bool IsPlainLetter(const CRecVariant& variant, const CGridSet& letters)
{
    return letters.Has(variant.grid) && !variant.flags.HasAny(ScriptPositionFlags);
}

// The doubts about the letter and about the mark, summed and divided by `doubtDivisor`, make the doubt about the whole.
CRecVariant Compose(GridId grid, const CRecVariant& letter, const CRecVariant& mark, int doubtDivisor, int penalty = 0)
{
    // With divisor 2 this is the mean: a letter 10 short of perfect and a mark 20 short make a
    // whole 15 short, before the penalty.
    const int doubt = (2 * CellQuality::Perfect - letter.quality - mark.quality) / doubtDivisor;
    CRecVariant composed(grid, CellQuality::Perfect - doubt - penalty, VariantFlag::Accented);
    if (letter.Has(VariantFlag::Attribute)) {
        composed.flags |= VariantFlag::Attribute;
        composed.attribute = letter.attribute;
    }
    return composed;
}

// What the bare body loses so that an accented reading that is nearly as good comes out ahead.
int GetRivalPenalty(int bodyLead)
{
    // A body that leads by 5 loses 7 and falls 2 behind; one that leads by 10 loses 10 and draws
    // level; from 15 on it loses nothing. Even a body that trails loses 5.
    return bodyLead < 10 ? std::max(bodyLead + 2, 5) : std::max(0, 30 - 2 * bodyLead);
}

// What the bare body loses for leaving out a mark that is close to it, or heavy.
int GetMarkPenalty(const CRect& body, int gap, int markPixels)
{
    return std::max(0, (body.Height() - 3 * gap) / body.Height()) + static_cast<int>(3 * markPixels / body.Area());
}

} // namespace

// With `readsMarks_` off the set is empty, and TryMark and TryMarksAboveAndBelow then leave the
// body as it is. The empty set is static because a reference to it is returned.
const CGridSet& CAccentsRecognizer::GetMarks(Side side) const
{
    static const CGridSet none;
    if (!readsMarks_)
        return none;
    return side == Side::Above ? alphabets_.marksAbove : alphabets_.marksBelow;
}

const CGridSet& CAccentsRecognizer::GetLetters(Side side) const
{
    return side == Side::Above ? alphabets_.lettersForAbove : alphabets_.lettersForBelow;
}

// The accentable letter need not be the best reading, but the best must be above the threshold.
// any_of fails on an empty result, so front() is reached only when there is a reading.
bool CAccentsRecognizer::IsAccentable(const CCellSplit& body, Side side) const
{
    return std::ranges::any_of(
               body.result, [&](const CRecVariant& variant) { return IsPlainLetter(variant, GetLetters(side)); })
           && body.result.front().quality > GetThreshold();
}

// Null when nothing lies beyond the cut, or what lies there is not over or under the body.
const CAccentsRecognizer::CMark* CAccentsRecognizer::RecognizeMark(int cut, Side side, const CCellSplit& body)
{
    const CRowBand zone = side == Side::Above ? CRowBand{ 0, cut } : CRowBand{ cut, Cell().Height() };
    // A mark read for an earlier split serves again, without a new test of its place.
    if (const auto known = std::ranges::find(marks_, zone, &CMark::rows); known != marks_.end())
        return &*known;
    const CRowBand rows = TrimEmptyRows(zone);
    if (rows.IsEmpty())
        return nullptr;
    const CRecognizerImage image(CropRows(rows));
    // This depends on the body, so a failure is not stored: the same rows may suit another body.
    if (!IsMarkCentred(image.Rect(), body.image.rect, HasStackedMarks()))
        return nullptr;

    VSK_ASSERT(request_.mode.HasAny(MarkModes) && request_.stores.omnifont
               && request_.stores.omnifont->GetPartPatterns());
    const CCellRequest request{ .mode = request_.mode & MarkModes,
                                .context = request_.context,
                                .textType = request_.textType,
                                .slant = request_.slant,
                                .alphabet = &GetMarks(side),
                                .stores =
                                    CRecognizerStores::FromOmnifont(*request_.stores.omnifont->GetPartPatterns()) };
    CRecResult readings;
    CRecVariant noReference;
    COmnifontCharRecognizer recognizer(image, request, readings, noReference);
    recognizer.CompleteResult();
    recognizer.Recognize();
    readings.RemoveGraphemes(", ."_grids);

    // Stored even when no reading is left, so that a later match on these rows does not run the
    // recognizer again.
    marks_.push_back({ rows, image.Rect(), CountPixels(rows), {} });
    readings.CopyTo(marks_.back().readings);
    return &marks_.back();
}

// A split has to be backed by a mark: a body that can take none goes to ApplySplitPenalty, one
// whose mark is absent or off centre loses `splitPenalty_`, and only a mark that was found leads
// to composition.
void CAccentsRecognizer::TryMark(CCellSplit& body, int cut, Side side)
{
    if (GetMarks(side).IsEmpty())
        return;
    if (!IsAccentable(body, side))
        ApplySplitPenalty(body);
    else if (const CMark* const mark = RecognizeMark(cut, side, body))
        ComposeWithMark(body, *mark, side);
    else
        body.result.AddToQuality(-splitPenalty_);
}

void CAccentsRecognizer::TryMarksAboveAndBelow(CCellSplit& body, CRowBand bodyRows)
{
    if (GetMarks(Side::Above).IsEmpty() || GetMarks(Side::Below).IsEmpty())
        return;
    // The lower mark is composed first, so the body must have a letter that takes one below; the
    // upper mark is then tried on the outcome without a letter test.
    if (!IsAccentable(body, Side::Below)) {
        ApplySplitPenalty(body);
        return;
    }
    // `lower` is still used after the second call, which may append to `marks_`, so that container
    // must not move its elements as it grows.
    const CMark* const lower = RecognizeMark(bodyRows.bottom, Side::Below, body);
    const CMark* const upper = RecognizeMark(bodyRows.top, Side::Above, body);
    if (lower && upper)
        ComposeWithTwoMarks(body, *lower, *upper);
    else
        body.result.AddToQuality(-splitPenalty_);
}

// Calls visit(grapheme, letter, mark) for each allowed letter that a good reading of the body and one of the mark make.
template <class Visitor>
void CAccentsRecognizer::ForEachComposition(const CCompactRecResult& letters, const CGridSet* allowedLetters,
                                            const CMark& mark, Visitor visit) const
{
    const CGridAccentTable& accents = GetGridAccentTable();
    const int threshold = GetThreshold();
    for (const CRecVariant& letter : letters) {
        // Both lists must run from best to worst, since the first reading below the threshold ends
        // each loop.
        if (letter.quality < threshold)
            break;
        if (allowedLetters && !IsPlainLetter(letter, *allowedLetters))
            continue;
        const GridId base = HasStackedMarks() ? letter.grid : accents.GetBase(letter.grid);
        for (const CRecVariant& reading : mark.readings) {
            if (reading.quality < threshold)
                break;
            const GridId grid = accents.GetAccentedGrid(base, GetAccentOfMark(reading.grid));
            if (grid != NoGrid && request_.alphabet->Has(grid))
                visit(grid, letter, reading);
        }
    }
}

void CAccentsRecognizer::ComposeWithMark(CCellSplit& body, const CMark& mark, Side side)
{
    const int threshold = GetThreshold();
    // An unreadable mark leaves the body unchanged, without a penalty.
    if (mark.readings.empty() || mark.readings.front().quality < threshold)
        return;

    const CRect bodyRect = body.image.rect;
    CRecResult composed;
    bool isTrusted = false;
    ForEachComposition(body.result, &GetLetters(side), mark,
                       [&](GridId grid, const CRecVariant& letter, const CRecVariant& reading) {
                           const bool mustTouch = IsTouchingAccent(GetGridAccentTable()[grid].kind);
                           const int penalty = GetPlacementPenalty(bodyRect, mark, mustTouch);
                           composed.push_back(Compose(grid, letter, reading, 2, penalty));
                           // Compares addresses, so ForEachComposition must hand on the elements
                           // themselves, not copies. The rival penalty below requires that the
                           // body's best reading took the mark.
                           if (&letter == &body.result.front())
                               isTrusted = side == Side::Above || penalty == 0 || !mustTouch;
                       });
    composed.MergeAndPrune(threshold);

    // Rectangles share the frame of the cell's own, while row bands count from the top of the
    // cell: with the cell at 12, a mark at 12 to 16 and a body at 20 to 40 give rows 0 to 28.
    const CRect whole = (bodyRect | mark.rect).Shifted(0, -Cell().rect.top);
    const int composedQuality = composed.empty() ? 0 : MergeIntoRegion({ whole.top, whole.bottom }, composed, body);

    // At the edge of the line the mark may belong to the next line, so the bare body keeps its standing.
    if (side == Side::Above ? TouchesLineTop() : TouchesLineBottom())
        return;
    const int gap = side == Side::Above ? bodyRect.top - mark.rect.bottom : mark.rect.top - bodyRect.bottom;
    const int rivalPenalty =
        isTrusted && composedQuality != 0 ? GetRivalPenalty(body.result.front().quality - composedQuality) : 0;
    // Lowered last, since the compositions and the lead above count with the body's qualities
    // before any penalty from here.
    body.result.AddToQuality(-(rivalPenalty + GetMarkPenalty(bodyRect, gap, mark.blackPixels)));
}

void CAccentsRecognizer::ComposeWithTwoMarks(CCellSplit& body, const CMark& lower, const CMark& upper)
{
    const int threshold = GetThreshold();
    if (lower.readings.empty() || lower.readings.front().quality < threshold)
        return;

    CCompactRecResult withLower;
    ForEachComposition(body.result, &alphabets_.lettersForBelow, lower,
                       [&](GridId grid, const CRecVariant& letter, const CRecVariant& reading) {
                           withLower.AddVariant(Compose(grid, letter, reading, 2));
                       });
    // From here on the body holds only letters with the lower mark, or nothing when none could be
    // formed, even if the upper mark then fails.
    body.result = withLower;

    CRecResult withBoth;
    ForEachComposition(withLower, nullptr, upper,
                       [&](GridId grid, const CRecVariant& letter, const CRecVariant& reading) {
                           // The letter's doubt already covers two parts, hence 3: a body, lower
                           // and upper mark that are 10, 20 and 15 short give 15 after the first
                           // pass and (15 + 15) / 3 = 10 now.
                           withBoth.push_back(Compose(grid, letter, reading, 3));
                       });
    withBoth.MergeAndPrune(threshold);
    if (!withBoth.empty())
        MergeIntoRegion({ upper.rows.top, lower.rows.bottom }, withBoth, body);
}

int CAccentsRecognizer::GetPlacementPenalty(const CRect& body, const CMark& mark, bool mustTouch) const
{
    const int xHeight = Cell().xHeight;
    // The sums of the edges differ by twice the distance of the centres. At x-height 30, a body
    // from 0 to 40 and a mark from 15 to 35 differ by 10, which costs 80 / 40 = 2. Half the
    // x-height as the least divisor spares narrow letters.
    const int doubledOffset = std::abs(mark.rect.left + mark.rect.right - body.left - body.right);
    int penalty = std::min(4, 8 * doubledOffset / std::max(body.Width(), xHeight / 2));
    if (HasStackedMarks() && mark.rect.left < body.right)
        penalty = 0;
    // The gap is positive only under the body, so a mark above is not charged. At x-height 30, a
    // mark 5 high with a gap of 12 costs max(9, 60) / 30 = 2 more.
    if (const int gap = mark.rect.top - body.bottom; mustTouch && gap > 0)
        penalty += std::max(40 * std::max(0, gap - mark.rect.Height()) / xHeight, 5 * gap) / xHeight;
    return penalty;
}

// Adds composed variants to the result of the rows that hold body and mark: that of the whole cell, or of a split.
// Returns the quality that the best of them has there, or 0 when it did not make it.
int CAccentsRecognizer::MergeIntoRegion(CRowBand rows, CRecResult& composed, const CCellSplit& body)
{
    CCompactRecResult* region = &result_;
    bool* looksLikeTwo = &findings_.looksLikeTwo;
    if (rows != CRowBand{ 0, Cell().Height() }) {
        auto split = std::ranges::find(splits_, rows, [this](const CCellSplit& known) {
            return CRowBand{ known.image.rect.top - Cell().rect.top, known.image.rect.bottom - Cell().rect.top };
        });
        // Callers still use their body after this, so if it lies in `splits_`, adding here must
        // not move it.
        if (split == splits_.end())
            split = splits_.insert(split, CCellSplit{ CropRows(rows) });
        region = &split->result;
        looksLikeTwo = &split->looksLikeTwo;
    }

    // Taken before the region's own readings join the list, whose first item is then no longer the
    // best composed one; `composed` must not be empty.
    const GridId best = composed.front().grid;
    composed.insert(composed.begin(), region->begin(), region->end());
    composed.MergeAndPrune(MinVariantConfidence);
    composed.CopyTo(*region);
    // The body's `looksLikeTwo` passes on only when the best composed letter leads the region.
    if (body.looksLikeTwo && region->front().grid == best)
        *looksLikeTwo = true;
    const CRecVariant* const merged = region->FindGrapheme(best);
    return merged ? merged->quality : 0;
}

} // namespace Kestrel
