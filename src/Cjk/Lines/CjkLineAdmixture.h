// What is learnt about a CJK line before its pieces are cut: the pitch, the cells that fit it and what they read as,
// the size of the characters, and how much European text is mixed in.
#pragma once

#include "Cjk/Lines/CjkPrerecognizer.h"
#include "Cjk/Lines/IntervalSet.h"
#include "Lines/Graph/LineBoundsIterator.h"

namespace Kestrel {

class CCjkLineAdmixture {
public:
    // The line must have its gaps and pieces.
    explicit CCjkLineAdmixture(const CLine& line);

    void RunZeroStage();

    const CCjkSizeRange& Pitch() const { return pitch_; }
    // That of the line, unless the piece shows a better one.
    CCjkSizeRange GetPitchOf(const CLinePiece& piece) const;
    const CCjkPrerecognizer& Prerecognized() const { return cells_; }
    const CCjkLineComposition& Composition() const { return composition_; }
    const CIntervalSet& CjkRuns() const { return cjkRuns_; }
    // Of the line as it lies; not measured before the zero stage.
    CCjkSizeRange Record(CjkRecord record) const { return SelectRecord(geometry_, record); }
    // Gives a cell of the line its geometry and its base line.
    void Describe(CMetricImage& cell) const;
    // The ink between two gaps; empty when it is only noise.
    CMetricImage CutOut(CCjkCellSpan span) const;
    // Whether so many characters of the right size are unreadable that the line may have been binarized too lightly.
    bool IsDarkCandidate() const;

    // These follow the cells that the graphs of the line find.
    void MarkCjkCell(int left, int right);
    // Both ends lie in cells that are surely CJK.
    bool IsWithinCjkCells(int left, int right) const { return cjkCells_.Contains(left) && cjkCells_.Contains(right); }
    void ExpectCutAfter(int gap);
    // Whether a character that touches the next one may end at the column.
    bool IsCutExpected(int x) const { return expectedCuts_.Contains(x); }

private:
    const CGap& Gap(int index) const { return line_.Gaps()[index]; }
    int LastGap() const { return static_cast<int>(line_.Gaps().size()) - 1; }
    std::span<const CGap> GapsOf(const CLinePiece& piece) const;

    void PlaceCuts();
    void FindCellsAlongPaths();
    void Recognize(CCjkPrerecognizedCell& cell) const;
    void MeasureFromReadings();

    bool HasRegularCells() const;
    void FindExpectedCuts();
    void ExpectCutBeside(int gap, int direction);
    void ExpectKoreanCuts(int gap, const CCjkPrerecognizedCell* before, const CCjkPrerecognizedCell* after);
    void ExpectCutOnePitchFrom(int gap, int direction);

    const CLine& line_;
    CCjkLineTraits traits_;
    // One for each gap.
    std::vector<CLineBoundsIterator> cuts_;
    CCjkSizeRange pitch_;
    CCjkPrerecognizer cells_;
    CCjkLineGeometryInfo geometry_;
    CCjkLineComposition composition_;
    CIntervalSet cjkRuns_;
    CIntervalSet cjkCells_;
    CIntervalSet expectedCuts_;
    // The width of a character, when it is known well enough to expect cuts.
    std::optional<CCjkSizeRange> cutPitch_;
};

} // namespace Kestrel
