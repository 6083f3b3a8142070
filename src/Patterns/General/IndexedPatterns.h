// Patterns as records of one size in one block, sorted by their ids and indexed by grapheme. The block of a loaded
// collection stays in the mapped file, and copies share it.
#pragma once

#include "Graphemes/Containers/GraphemeEncoding.h"
#include "Patterns/Stores/PatList.h"

namespace Kestrel {

class CIndexedPatterns {
public:
    // Every record begins with its pattern's id, in the archive form.
    static constexpr int IdSize = 8;

    explicit CIndexedPatterns(int recordSize = IdSize) : CIndexedPatterns(recordSize, {}) {}
    // Whole records in any order. No two may have the same id.
    CIndexedPatterns(int recordSize, std::span<const uint8_t> records);

    static CPatId GetId(const uint8_t* record);

    int RecordSize() const { return recordSize_; }
    // The graphemes that have records and that the filters have admitted.
    const CGridSet& Graphemes() const { return graphemes_; }
    const CGraphemeEncoding& Encoding() const { return encoding_; }
    // The records of a grapheme, one after another.
    std::span<const uint8_t> RecordsOf(GridId grid) const { return ranges_[encoding_->GetCode(grid)]; }
    // Null when there is none.
    const uint8_t* Find(const CPatId& id) const;
    std::vector<CPatId> CollectIds() const;

    void Insert(std::span<const uint8_t> record);
    // Hides the graphemes of which the filter admits nothing.
    void Keep(const CPatList* filter);

    static CIndexedPatterns Read(Vsk::CArchive& archive, const CPatList* filter);
    void Write(Vsk::CArchive& archive) const;

private:
    int recordSize_;
    std::span<const uint8_t> block_;
    std::shared_ptr<const void> owner_;
    CGridSet graphemes_;
    CGraphemeEncoding encoding_;
    // By code, and an empty one for all other graphemes.
    std::vector<std::span<const uint8_t>> ranges_;

    void Own(std::vector<uint8_t> block);
    // Returns whether the ids are valid and strictly rise.
    bool Index(const CPatList* filter);
};

} // namespace Kestrel
