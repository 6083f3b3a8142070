// Dense 16-bit codes for the members of a grapheme set, so that per-grapheme arrays stay small.
#pragma once

#include "Graphemes/Containers/GridSet.h"

#include <memory>
#include <span>

namespace Kestrel {

// Codes follow the order of the ids; every grapheme outside the set has the code GetCount().
class CGraphemeEncodingData {
public:
    CGraphemeEncodingData() = default;
    explicit CGraphemeEncodingData(const CGridSet& graphemes);

    int GetCount() const { return static_cast<int>(graphemes_.size()); }
    int GetCode(GridId grid) const
    {
        return static_cast<std::uint32_t>(grid) < codes_.size() ? codes_[grid] : GetCount();
    }
    bool Has(GridId grid) const { return GetCode(grid) != GetCount(); }
    GridId GetGrapheme(int code) const { return graphemes_[code]; }
    std::span<const GridId> Graphemes() const { return graphemes_; }
    // Equal for encodings of equal sets.
    std::uint32_t GetHash() const { return hash_; }

    // Moves the codes of all larger members up by one.
    void AddGrapheme(GridId grid);

private:
    std::vector<GridId> graphemes_;
    std::vector<std::uint16_t> codes_;
    std::uint32_t hash_ = 0;

    void Renumber();
};

using CGraphemeEncoding = std::shared_ptr<const CGraphemeEncodingData>;

CGraphemeEncoding CreateGraphemeEncoding(const CGridSet& graphemes);
const CGraphemeEncoding& GetEmptyGraphemeEncoding();
// Of all valid graphemes.
const CGraphemeEncoding& GetDefaultGraphemeEncoding();

// Other holders of the encoding keep the old codes.
void AddGraphemeToEncoding(CGraphemeEncoding& encoding, GridId grid);

} // namespace Kestrel
