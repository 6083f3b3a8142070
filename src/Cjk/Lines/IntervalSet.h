// A set of columns of a line, kept as sorted intervals that include both their ends.
#pragma once

#include <map>

namespace Kestrel {

class CIntervalSet {
public:
    void Insert(int first, int last);
    bool Contains(int x) const { return Intersects(x, x); }
    bool Intersects(int first, int last) const;

private:
    // The last column of each interval by its first.
    std::map<int, int> intervals_;
};

} // namespace Kestrel
