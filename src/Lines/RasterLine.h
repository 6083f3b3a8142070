// The measuring that all kinds of line share. A kind adds its own idea of where the spaces are.
#pragma once

#include "Lines/Line.h"
#include "Lines/Measures/LeaderFinder.h"

namespace Kestrel {

class CRasterLine : public CLine {
public:
    bool Initialize() override;

    const std::vector<CLeaderRecord>& Leaders() const { return leaders_; }

protected:
    using CLine::CLine;

    // Sets the two base lines, and tells whether they were measured on this line.
    virtual bool AdjustBaseLine();
    virtual bool CanSplitIntoPieces() const { return true; }
    // Divides the line at the gaps that are spaces now.
    void BuildPieces();

    // Sorted columns at which pieces must end.
    std::vector<int> forcedBreaks_;
    bool allowsBold_ = true;

private:
    void FindGaps();
    void MeasureStrokes();
    void FindCutsAndLeaders();

    std::vector<CLeaderRecord> leaders_;
};

} // namespace Kestrel
