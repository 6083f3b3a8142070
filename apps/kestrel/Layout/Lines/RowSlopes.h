// The rows of a table on a photograph slope more and more towards the foot or the head of the page. The letters of one
// cell do not show that, but its distance from the others does.
#pragma once

#include "Layout/Ink/Chain.h"

#include <optional>
#include <span>

namespace Kestrel {

class CRowSlopes {
public:
    explicit CRowSlopes(std::span<const CChain> rows);

    // None for a row without far cells, and where all slopes are alike.
    std::optional<double> Of(const CChain& row) const;

private:
    struct CRowSlope {
        int row = 0;
        double slope = 0;
    };

    static CRowSlope FindMiddle(std::span<const CRowSlope> slopes);
    double At(int row) const;

    // The middles of the upper and of the lower half of the rows.
    CRowSlope upper_;
    CRowSlope lower_;
    bool hasChange_ = false;
};

} // namespace Kestrel
