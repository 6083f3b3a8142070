// Finds the records of one grapheme in a table that is sorted by grapheme.
#pragma once

#include "Graphemes/Containers/GridMap.h"

namespace Kestrel {

struct CRecordRange {
    int first = 0;
    int end = 0;
};

class CGraphemeIndex {
public:
    const CGridSet& Graphemes() const { return ranges_.Keys(); }
    // Empty for a grapheme without records.
    CRecordRange operator[](GridId grid) const { return ranges_[grid]; }

    // Notes the grapheme of the next record.
    void Append(GridId grid)
    {
        CRecordRange& range = ranges_.GetOrCreate(grid);
        if (range.end == 0)
            range.first = count_;
        range.end = ++count_;
    }

private:
    CGridMap<CRecordRange> ranges_;
    int count_ = 0;
};

} // namespace Kestrel
