/*
 * Gathers what a CJK line shows before its pieces are cut. The pitch is measured on construction;
 * RunZeroStage then places a cut at each gap, collects the cells that fit the pitch, takes a rough
 * geometry from them, reads them with it and measures the line again from the readings. Later
 * steps use members that earlier ones fill, so their order is fixed. From regular cells it also
 * derives the columns where touching characters may be parted, a set that ExpectCutAfter can
 * extend later.
 */
#include "Cjk/Lines/CjkLineAdmixture.h"

#include "Cjk/Lines/CjkGeometryDetector.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Images/Cell/ImageRotations.h"
#include "Lines/Graph/GraphBounds.h"
#include "Lines/Line.h"
#include "Platform/Vsk/Setup.h"

#include <algorithm>

namespace Kestrel {

namespace {

const Vsk::CCacheSetup<bool> DisableCjk0Stage("CJKParams", "DisableCjk0Stage", false);

constexpr int Leftwards = -1;
constexpr int Rightwards = 1;

// But for the lowest third.
bool DoMostFit(std::vector<int> values, const CCjkSizeRange& range, int tolerance)
{
    std::ranges::sort(values);
    return !values.empty() && range.Contains(values[values.size() / 3], tolerance)
           && range.Contains(values.back(), tolerance);
}

} // namespace

CCjkLineAdmixture::CCjkLineAdmixture(const CLine& line)
    : line_(line),
      traits_{ line.XHeight(), line.Params().flags.Has(LineFlag::VerticalCjk), CurrentParams().languages.korean },
      pitch_(MeasurePitch(line.Gaps(), traits_))
{
}

void CCjkLineAdmixture::RunZeroStage()
{
    if (line_.Pieces().empty())
        return;
    // Comes before the switch is tested, because CutOut indexes the cuts even when the rest of the
    // stage is turned off.
    PlaceCuts();
    if (DisableCjk0Stage.Get())
        return;
    FindCellsAlongPaths();
    // Has to be set before the cells are read: Describe hands it to each cell and copies it for
    // those near the ends.
    geometry_.data =
        std::make_shared<CCjkLineGeometryInfoData>(CCjkGeometryDetector(line_, cells_).DetectFromCells(pitch_));
    for (CCjkPrerecognizedCell& cell : cells_.Cells())
        Recognize(cell);
    MeasureFromReadings();
    FindExpectedCuts();
}

std::span<const CGap> CCjkLineAdmixture::GapsOf(const CLinePiece& piece) const
{
    return std::span(line_.Gaps()).subspan(piece.firstGap, piece.lastGap - piece.firstGap + 1);
}

CCjkSizeRange CCjkLineAdmixture::GetPitchOf(const CLinePiece& piece) const
{
    if (pitch_.weight >= ReliableCjkWeight)
        return pitch_;
    // A piece's own pitch wins only with more weight; on a tie that of the line stays.
    const CCjkSizeRange own = MeasurePitch(GapsOf(piece), traits_);
    return own.weight > pitch_.weight ? own : pitch_;
}

void CCjkLineAdmixture::PlaceCuts()
{
    CLinePiece whole;
    whole.startBound = line_.GetEdgeBound();
    whole.startBound.SetRange(Gap(0).start, Gap(0).end);
    CLineBoundsIterator cut(line_, whole);
    // One iterator walks on through the gaps and is copied at each, so that cuts_[gap] is the cut
    // at that gap.
    for (int gap = 0; gap <= LastGap(); ++gap) {
        cut.MoveTo(gap);
        cuts_.push_back(cut);
    }
}

void CCjkLineAdmixture::FindCellsAlongPaths()
{
    for (const CLinePiece& piece : line_.Pieces()) {
        for (const CCjkCellSpan inPiece : FindFittingCells(GapsOf(piece), GetPitchOf(piece), traits_)) {
            // The spans count from the first gap of the piece and are shifted to count from that
            // of the line.
            const CCjkCellSpan span{ piece.firstGap + inPiece.start, piece.firstGap + inPiece.end };
            if (const CMetricImage image = CutOut(span); !image.IsEmpty())
                cells_.AddCell({ span, image.rect });
        }
    }
}

CMetricImage CCjkLineAdmixture::CutOut(CCjkCellSpan span) const
{
    return ComputeGraphBounds(cuts_[span.start], cuts_[span.end], line_.Params().baseLine, CellCheck::DropNoise);
}

void CCjkLineAdmixture::Describe(CMetricImage& cell) const
{
    const CCjkSizeRange bottom = Record(CjkRecord::Bottom);
    cell.baseLineOffset =
        (bottom.IsMeasured() && !traits_.isColumn ? bottom.typical : line_.Params().baseLine) - cell.rect.top;
    cell.lineGeometry = geometry_;

    // The first and the last character of a line may have been cut short with it.
    const CCjkSizeRange width = Record(CjkRecord::Width);
    const int room = std::min(Gap(LastGap()).start - cell.rect.left, cell.rect.right - Gap(0).end);
    // With a typical width of 30, a room of 50 columns gives a loss of 5, which brings the least
    // width down to 25 or less; at 30 columns the loss reaches its limit of 15. The data is copied
    // first, because the other cells share it.
    if (width.IsMeasured() && room < 2 * width.typical) {
        auto widened = std::make_shared<CCjkLineGeometryInfoData>(*geometry_.data);
        const int loss = std::min(width.typical / 2, Vsk::RoundDivide(2 * width.typical - room, 2));
        widened->width.low = std::min(width.low, width.typical - loss);
        cell.lineGeometry.data = std::move(widened);
    }
}

void CCjkLineAdmixture::Recognize(CCjkPrerecognizedCell& cell) const
{
    CMetricImage image = CutOut(cell);
    Describe(image);
    cell.image = RotateRecognizerImage(image, traits_.isColumn ? Rotation::Clockwise : Rotation::None);
    cell.reading = RecognizeWithEuroCjk(*cell.image, {},
                                        { .textType = line_.Params().textType, .isRegularCell = !traits_.isKorean });
}

void CCjkLineAdmixture::MeasureFromReadings()
{
    // The cells must have been read by now, and the composition is stored first because the final
    // geometry is measured with it.
    const CCjkGeometryDetector detector(line_, cells_);
    composition_ = detector.Compose();
    cjkRuns_ = detector.FindCjkRuns();
    geometry_.data = std::make_shared<CCjkLineGeometryInfoData>(detector.DetectFromRecognition(composition_));
}

bool CCjkLineAdmixture::HasRegularCells() const
{
    const CCjkSizeRange width = Record(CjkRecord::Width);
    if (width.weight < ReliableCjkWeight || width.high - width.low + 1 > (traits_.isKorean ? 2 : 1) * width.typical / 3)
        return false;
    const CCjkLineShares& shares = composition_.shares;
    return composition_.cjkCellCount >= 5
           || (composition_.cjkCellCount >= 2 && shares.free <= 60 && shares.european <= 50 && shares.none <= 50
               && shares.european + shares.none <= 70 && shares.cjk >= 20);
}

// Where the cells leave ink over, characters touch; they are cut one pitch from the cells around them.
void CCjkLineAdmixture::FindExpectedCuts()
{
    if (!HasRegularCells())
        return;
    const CCjkSizeRange width = Record(CjkRecord::Width);
    // A typical width of 30 with a range of 28 to 33 gives a spread of 5 and a slack of 3. The low
    // end becomes 28 - 3 = 25, and the high end, 33 + 3 = 36, is held to 35.
    const int maxSpread = Vsk::CeilDivide(width.typical, 6);
    const int slack = Vsk::CeilDivide(width.typical, 12);
    cutPitch_ = { std::max(width.low - slack, width.typical - maxSpread), width.typical,
                  std::min(width.high + slack, width.typical + maxSpread), width.weight };

    const CCjkPrerecognizedCell* previous = nullptr;
    // Follows a cell to its end and otherwise goes on gap by gap, so cells that start inside
    // another are passed over.
    for (int gap = 0; gap < LastGap(); gap = previous != nullptr ? previous->end : gap + 1) {
        const CCjkPrerecognizedCell* cell = cells_.FindCell(gap);
        if (traits_.isKorean && gap > 0 && Gap(gap).kind == GapKind::Space)
            ExpectKoreanCuts(gap, previous, cell);
        if (cell != nullptr && previous == nullptr)
            ExpectCutBeside(gap, Leftwards);
        if (cell == nullptr && previous != nullptr) {
            // A narrow Korean cell that is no regular character may be only a part of one, so a
            // cut is also expected one pitch from its start.
            if (traits_.isKorean && previous->rect.Width() < cutPitch_->low && !previous->IsRegularCjk())
                ExpectCutOnePitchFrom(previous->start, Rightwards);
            ExpectCutBeside(gap, Rightwards);
        }
        previous = cell;
    }
}

void CCjkLineAdmixture::ExpectKoreanCuts(int gap, const CCjkPrerecognizedCell* before,
                                         const CCjkPrerecognizedCell* after)
{
    const auto isWhole = [&](const CCjkPrerecognizedCell* cell) {
        return cell != nullptr && cell->rect.Width() > Record(CjkRecord::Width).low;
    };
    if (!isWhole(before))
        ExpectCutOnePitchFrom(gap, Leftwards);
    if (!isWhole(after))
        ExpectCutOnePitchFrom(gap, Rightwards);
}

// Not where a wide gap, another cell or many small pieces come first.
void CCjkLineAdmixture::ExpectCutBeside(int gap, int direction)
{
    constexpr int MaxPieces = 3;
    if (gap + direction < 0 || gap + direction > LastGap())
        return;
    // Walks away from the gap piece by piece. With a cut pitch of 25 to 35, ink of 13 to 45
    // columns between two gaps counts as a whole character and rules the cut out, as does a cell
    // that starts less than 50 columns away. Beyond 50 columns the cut is expected, and this is
    // tested before the number of pieces. Running off the line also leads to the cut; Korean skips
    // the walk.
    for (int other = gap + direction; !traits_.isKorean && other >= 0 && other <= LastGap(); other += direction) {
        const auto [near, far] = std::minmax({ other - direction, other });
        const int ink = Gap(far).start - Gap(near).end;
        const int distance = Gap(std::max(gap, other)).start - Gap(std::min(gap, other)).end;
        const bool isWholeCharacter = std::min(Gap(near).Width(), Gap(far).Width()) >= 0 && ink > cutPitch_->low / 2
                                      && ink < 4 * cutPitch_->high / 3;
        if (isWholeCharacter || (cells_.FindCell(other) != nullptr && distance < 2 * cutPitch_->low))
            return;
        if (distance > 2 * cutPitch_->low)
            break;
        if (std::abs(other - gap) > MaxPieces)
            return;
    }
    ExpectCutOnePitchFrom(gap, direction);
}

void CCjkLineAdmixture::ExpectCutOnePitchFrom(int gap, int direction)
{
    if (direction == Rightwards)
        expectedCuts_.Insert(Gap(gap).end + cutPitch_->low, Gap(gap).end + cutPitch_->high);
    else
        expectedCuts_.Insert(Gap(gap).start - cutPitch_->high, Gap(gap).start - cutPitch_->low);
}

void CCjkLineAdmixture::ExpectCutAfter(int gap)
{
    // Without regular cells cutPitch_ stays empty and nothing is added.
    if (cutPitch_ && cells_.FindCell(gap) == nullptr)
        ExpectCutBeside(gap, Rightwards);
}

// Cells from 10 to 20 and from 20 to 30 give 11 to 19 and 21 to 29, so column 20 belongs to
// neither.
void CCjkLineAdmixture::MarkCjkCell(int left, int right)
{
    // A neighbour that shares an edge with it is not inside.
    if (left + 1 < right)
        cjkCells_.Insert(left + 1, right - 1);
}

bool CCjkLineAdmixture::IsDarkCandidate() const
{
    const CCjkLineShares& shares = composition_.shares;
    const CCjkSizeRange height = Record(CjkRecord::Height);
    const CCjkSizeRange bottom = Record(CjkRecord::Bottom);
    const int length = Gap(LastGap()).start - Gap(0).end;
    if (shares.free > 20 || shares.both + shares.cjk > 80 || shares.none < 10 || !height.IsMeasured()
        || !bottom.IsMeasured() || length < 2 * height.typical)
        return false;

    int gapCount = 0;
    int white = 0;
    for (const CGap& gap : line_.Gaps()) {
        gapCount += gap.Width() > 0;
        white += gap.Width() > 0 && gap.Width() <= height.typical ? gap.Width() : 0;
    }
    constexpr int MinGapsPer100Characters = 121;
    // At a height of 30 and a length of 600, 24 gaps give 120 and fail, while 25 give 125 and
    // pass; the white must also exceed 150 columns. Gaps wider than a character is high are
    // counted but add no white.
    if (height.typical * gapCount * 100 / length < MinGapsPer100Characters || 4 * white <= length)
        return false;

    std::vector<int> heights;
    std::vector<int> bottoms;
    for (const CCjkPrerecognizedCell& cell : cells_.Cells()) {
        if (cell.reading.script == EuropeanOrCjk::None) {
            heights.push_back(cell.rect.Height());
            bottoms.push_back(cell.rect.bottom);
        }
    }
    const int tolerance = height.typical / 10;
    return DoMostFit(std::move(heights), height, tolerance) && DoMostFit(std::move(bottoms), bottom, tolerance);
}

} // namespace Kestrel
