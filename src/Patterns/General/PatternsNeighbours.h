// For each pattern, the graphemes that look like it: where to search once a cell has been found near that pattern.
#pragma once

#include "Patterns/Stores/Patterns.h"

#include <span>

namespace Kestrel {

class CNeighbour {
public:
    static constexpr int MaxDistance = 4095;

    CNeighbour() = default;
    CNeighbour(GridId grid, int distance) : code_(static_cast<uint32_t>(distance) << GraphemeBits | grid) {}

    GridId Grapheme() const { return static_cast<GridId>(code_ % (1 << GraphemeBits)); }
    int Distance() const { return static_cast<int>(code_ >> GraphemeBits); }
    // Nearest first.
    auto operator<=>(const CNeighbour&) const = default;

private:
    friend class CPatternsNeighbours;
    static constexpr int GraphemeBits = 20;

    uint32_t code_ = 0;
};

class CPatternsNeighbours final : public CPatterns {
public:
    static constexpr PatternsKind Kind = PatternsKind::Neighbours;
    // Nearest first, and no grapheme twice.
    using CList = std::span<const CNeighbour>;

    explicit CPatternsNeighbours(std::string name) : CPatterns(std::move(name)) {}

    PatternsKind GetKind() const override { return Kind; }
    CGridSet GetGraphemes() const override;
    // Reads what Write or Save wrote.
    void Load(Vsk::CArchive& archive, const CPatList* filter) override;
    void Save(Vsk::CArchive& archive) const override;
    // Without the banner, for the file of a store that holds this one.
    void Write(Vsk::CArchive& archive) const;
    std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const override;
    void Keep(const CPatList* filter);

    // No entry may serve the id yet.
    void AddEntry(const CPatId& id, CList neighbours);
    // An entry without a number serves all the patterns of its grapheme, and one of kind 0 all kinds.
    // Empty when there is none.
    CList FindEntry(const CPatId& id) const;
    std::optional<CList> FindExactEntry(const CPatId& id) const;
    // The entry must exist.
    CList GetNeighbours(const CPatId& id) const;
    bool HasGrapheme(GridId grid) const { return !EntriesOf(grid).empty(); }
    std::vector<CPatId> CollectIds() const;

private:
    struct CEntry {
        CPatId id;
        uint32_t first = 0;
        uint32_t count = 0;
    };

    // Sorted by grapheme.
    std::vector<CEntry> entries_;
    std::vector<CNeighbour> neighbours_;

    std::span<const CEntry> EntriesOf(GridId grid) const;
    const CEntry* FindServingEntry(const CPatId& id) const;
    CList ListOf(const CEntry& entry) const { return CList(neighbours_).subspan(entry.first, entry.count); }
    CEntry StoreList(const CPatId& id, CList neighbours);
};

} // namespace Kestrel
