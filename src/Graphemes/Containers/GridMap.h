// A sparse table keyed by grapheme id (or by character). Keys that were never written read as the default value.
#pragma once

#include "Graphemes/Containers/GridSet.h"

#include <vector>

namespace Kestrel {

template <class Value>
class CGridMap {
public:
    explicit CGridMap(Value defaultValue = {}) : default_(std::move(defaultValue)) {}

    bool Has(GridId grid) const { return keys_.Has(grid); }
    const CGridSet& Keys() const { return keys_; }

    const Value& operator[](GridId grid) const
    {
        const std::size_t page = static_cast<std::uint32_t>(grid) / PageSize;
        return page < pages_.size() && !pages_[page].empty() ? pages_[page][grid % PageSize] : default_;
    }

    // The reference stays good when other keys are added.
    Value& GetOrCreate(GridId grid)
    {
        keys_.Add(grid);
        const std::size_t page = grid / PageSize;
        if (page >= pages_.size())
            pages_.resize(page + 1);
        if (pages_[page].empty())
            pages_[page].assign(PageSize, default_);
        return pages_[page][grid % PageSize];
    }

    void Remove(GridId grid)
    {
        if (Has(grid)) {
            pages_[grid / PageSize][grid % PageSize] = default_;
            keys_.Remove(grid);
        }
    }

private:
    static constexpr int PageSize = 256;

    Value default_;
    CGridSet keys_;
    std::vector<std::vector<Value>> pages_;
};

} // namespace Kestrel
