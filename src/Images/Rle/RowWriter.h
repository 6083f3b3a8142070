// What the operations on runs share: writing rows that are always well-formed, and walking the difference of two.
#pragma once

#include "Images/Rle/RLERows.h"

#include <algorithm>

namespace Kestrel {

// Calls `visit(start, end)` for every stretch that is black in `row` and white in `mask`.
template <class Visit>
void ForEachUncoveredStretch(const CRLERun* row, const CRLERun* mask, Visit visit)
{
    for (; !row->IsTerminator(); ++row) {
        int start = row->start;
        const int end = row->end;
        while (mask->UnsignedEnd() <= start)
            ++mask;
        for (; mask->start < end; ++mask) {
            if (mask->start > start)
                visit(start, mask->start);
            start = mask->end;
            if (start >= end)
                break;
        }
        if (start < end)
            visit(start, end);
    }
}

// Writes rows from runs that come in the order of their starts but may be empty or touch each other.
class CRowWriter {
public:
    explicit CRowWriter(CRLERun* destination) : next_(destination) {}

    void Add(int start, int end)
    {
        if (start >= end)
            return;
        if (start > lastEnd_) {
            *next_++ = CRLERun(start, end);
            lastEnd_ = end;
        } else if (end > lastEnd_) {
            next_[-1].end = static_cast<std::int16_t>(end);
            lastEnd_ = end;
        }
    }
    CRLERun* EndRow()
    {
        *next_++ = RLETerminator;
        lastEnd_ = -1;
        return next_;
    }
    // -1 while the row has no run.
    int LastEnd() const { return lastEnd_; }

private:
    CRLERun* next_;
    int lastEnd_ = -1;
};

// Rewrites a block of rows through `transform(run, writer)`. In place if that adds at most one run.
template <class Transform>
CRLERun* TransformRuns(const CRLERun* source, CRLERun* destination, int rowCount, Transform transform)
{
    CRowWriter writer(destination);
    for (; rowCount > 0; --rowCount, ++source) {
        for (; !source->IsTerminator(); ++source)
            transform(CRLERun(*source), writer);
        destination = writer.EndRow();
    }
    return destination;
}

} // namespace Kestrel
