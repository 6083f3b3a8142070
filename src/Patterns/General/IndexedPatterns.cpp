/*
 * Holds pattern records in one block sorted by id, with a range of bytes for each admitted
 * grapheme. The block never changes once made: filters only rebuild the ranges, and an insertion
 * builds a new collection. Index is the one place that checks the order of the ids and fills the
 * ranges, so each new block must pass through it. Copies share the block through its owner.
 */
#include "Patterns/General/IndexedPatterns.h"

#include "Platform/Vsk/Archive.h"

#include <algorithm>

namespace Kestrel {

CIndexedPatterns::CIndexedPatterns(int recordSize, std::span<const uint8_t> records) : recordSize_(recordSize)
{
    VSK_ASSERT(recordSize >= IdSize && records.size() % recordSize == 0);
    std::vector<const uint8_t*> order;
    for (size_t offset = 0; offset < records.size(); offset += recordSize)
        order.push_back(&records[offset]);
    // Pointers are sorted rather than records, so each record is copied just once, into its final
    // place.
    std::ranges::sort(order, {}, GetId);

    std::vector<uint8_t> block;
    block.reserve(records.size());
    for (const uint8_t* record : order)
        block.insert(block.end(), record, record + recordSize);
    Own(std::move(block));
    // The call also builds the index, so it stands outside the assertion. It fails if two records
    // have the same id.
    const bool isSound = Index(nullptr);
    VSK_ASSERT(isSound);
}

CPatId CIndexedPatterns::GetId(const uint8_t* record)
{
    CPatId id;
    // Copied byte by byte, since a record may start at any address in the block.
    std::memcpy(&id.grid, record, sizeof(id.grid));
    std::memcpy(&id.number, record + sizeof(id.grid), sizeof(id.number));
    std::memcpy(&id.kind, record + sizeof(id.grid) + sizeof(id.number), sizeof(id.kind));
    return id;
}

const uint8_t* CIndexedPatterns::Find(const CPatId& id) const
{
    const std::span<const uint8_t> records = RecordsOf(id.grid);
    for (size_t offset = 0; offset < records.size(); offset += recordSize_)
        if (GetId(&records[offset]) == id)
            return &records[offset];
    return nullptr;
}

std::vector<CPatId> CIndexedPatterns::CollectIds() const
{
    std::vector<CPatId> ids;
    // The ranges follow the order of the block, so the ids come out sorted; hidden graphemes are
    // left out.
    for (const std::span<const uint8_t> records : ranges_)
        for (size_t offset = 0; offset < records.size(); offset += recordSize_)
            ids.push_back(GetId(&records[offset]));
    return ids;
}

void CIndexedPatterns::Insert(std::span<const uint8_t> record)
{
    std::vector<uint8_t> records(record.begin(), record.end());
    // Only visible records are carried over, so graphemes hidden by a filter are gone for good
    // after this.
    for (const std::span<const uint8_t> range : ranges_)
        records.insert(records.end(), range.begin(), range.end());
    *this = CIndexedPatterns(recordSize_, records);
}

void CIndexedPatterns::Keep(const CPatList* filter)
{
    if (filter != nullptr) {
        // Index goes over the whole block again, so the graphemes already hidden must be taken out
        // of the filter. If A and B are left of A, B and C, a filter for B and C must give B
        // alone.
        const CPatList kept(graphemes_ & filter->GetGraphemes(true));
        // The result needs no test, because the same block has passed before.
        Index(&kept);
    }
}

void CIndexedPatterns::Own(std::vector<uint8_t> block)
{
    const auto owned = std::make_shared<const std::vector<uint8_t>>(std::move(block));
    // The view points into the shared vector, not into this object, so it stays valid when the
    // object is copied or moved.
    block_ = *owned;
    owner_ = owned;
}

bool CIndexedPatterns::Index(const CPatList* filter)
{
    graphemes_.Clear();
    ranges_.clear();
    CPatId previous;
    for (size_t offset = 0; offset < block_.size(); offset += recordSize_) {
        const CPatId id = GetId(&block_[offset]);
        // Records that the filter rejects are checked as well. Equal ids fail too, as each must be
        // greater than the one before.
        if (!id.IsValid() || id.grid == NoGrid || id <= previous)
            return false;
        previous = id;
        if (graphemes_.Has(id.grid)) {
            // Sorting puts the records of a grapheme side by side, so its range just grows: three
            // records of 16 bytes become one range of 48.
            ranges_.back() = { ranges_.back().data(), ranges_.back().size() + recordSize_ };
        } else if (Admits(filter, CPatId(id.grid))) {
            graphemes_.Add(id.grid);
            ranges_.push_back(block_.subspan(offset, recordSize_));
        }
    }
    // With three graphemes the codes 0 to 2 lead to their records, and code 3 of any other
    // grapheme leads here.
    ranges_.emplace_back();
    encoding_ = CreateGraphemeEncoding(graphemes_);
    return true;
}

CIndexedPatterns CIndexedPatterns::Read(Vsk::CArchive& archive, const CPatList* filter)
{
    CIndexedPatterns patterns;
    patterns.recordSize_ = archive.Read<int32_t>();
    archive.Require(patterns.recordSize_ >= IdSize);
    const int64_t count = archive.ReadCount(patterns.recordSize_);
    patterns.block_ = archive.ReadBytes(archive.ReadCount(1));
    // The file gives both the number of records and the number of bytes, and the two must agree.
    archive.Require(std::ssize(patterns.block_) == count * patterns.recordSize_);
    patterns.owner_ = archive.Owner();
    // Without an owner nothing would keep the archive's bytes alive, so they are copied.
    if (patterns.owner_ == nullptr)
        patterns.Own({ patterns.block_.begin(), patterns.block_.end() });
    archive.Require(patterns.Index(filter));
    return patterns;
}

void CIndexedPatterns::Write(Vsk::CArchive& archive) const
{
    const auto count = static_cast<int>(CollectIds().size());
    // Ten visible records of 24 bytes give the words 24, 10 and 240, in the order in which Read
    // takes them.
    for (const int word : { recordSize_, count, count * recordSize_ })
        archive.Write<int32_t>(word);
    for (const std::span<const uint8_t> records : ranges_)
        archive.WriteBytes(records);
}

} // namespace Kestrel
