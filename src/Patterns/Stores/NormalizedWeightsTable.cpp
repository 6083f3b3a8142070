/*
 * Converts distances to percentiles by interpolating between a grapheme's thresholds, and stores
 * those tables in a sparse paged form. A grapheme id splits into a page and a place within it, so
 * id 600 is place 88 of page 2. Read and Write must visit pages and places in the same rising
 * order, because the tables themselves carry no id.
 */
#include "Patterns/Stores/NormalizedWeightsTable.h"

#include "Platform/Vsk/Archive.h"

#include <algorithm>
#include <map>

namespace Kestrel {
namespace {

// A file holds the tables in pages, with one bit set for the pages that exist and one in each page for its tables.
constexpr int PageSize = 256;
constexpr int WordBits = 32;
enum class TableMark : uint8_t { Present, Absent };

using CBits = std::vector<uint32_t>;

// Grows the bits as needed but never shrinks them. Index 37 sets bit 5 of word 1.
void SetBit(CBits& bits, int index)
{
    bits.resize(std::max<size_t>(bits.size(), index / WordBits + 1));
    bits[index / WordBits] |= 1U << index % WordBits;
}

std::vector<int> ListBits(const CBits& bits)
{
    std::vector<int> indices;
    for (size_t index = 0; index < bits.size() * WordBits; ++index)
        if ((bits[index / WordBits] >> index % WordBits & 1) != 0)
            indices.push_back(static_cast<int>(index));
    return indices;
}

std::optional<CNormalizedWeightsTable> ReadTable(Vsk::CArchive& archive)
{
    const auto mark = archive.Read<TableMark>();
    // An absent table is the mark alone, with no thresholds after it.
    if (mark == TableMark::Absent)
        return std::nullopt;
    archive.Require(mark == TableMark::Present);
    CNormalizedWeightsTable table;
    for (int16_t& threshold : table.thresholds)
        threshold = archive.Read<int16_t>();
    // GetWeight depends on this order to find the right step.
    archive.Require(table.thresholds.front() >= 0 && std::ranges::is_sorted(table.thresholds));
    return table;
}

} // namespace

int CNormalizedWeightsTable::GetWeight(int distance) const
{
    int low = 0;
    int percentile = 0;
    for (const int high : thresholds) {
        // With thresholds 40 and 60 first, distance 50 gives 5 + 10 * 5 / 20 = 7. A distance of 0
        // or less gives 0, and one at or beyond the last threshold leaves the loop with 100. Equal
        // thresholds cannot cause a division by zero, as no distance lies strictly between them.
        if (distance < high)
            return distance <= low ? percentile : percentile + (distance - low) * PercentPerStep / (high - low);
        low = high;
        percentile += PercentPerStep;
    }
    return percentile;
}

std::optional<int> CNormalizedWeights::GetWeight(GridId grid, int distance) const
{
    return tables_.Has(grid) ? std::optional(tables_[grid].GetWeight(distance)) : std::nullopt;
}

void CNormalizedWeights::Keep(const CPatList* filter)
{
    // The loop runs over a copy of the keys because Remove changes the original. The id stands for
    // a whole grapheme, so its table stays if the filter has any of its patterns.
    for (const GridId grid : CGridSet(tables_.Keys()))
        if (!Admits(filter, CPatId(grid)))
            tables_.Remove(grid);
}

CNormalizedWeights CNormalizedWeights::Read(Vsk::CArchive& archive)
{
    ReadTable(archive);      // the default, which no lookup uses
    archive.Read<int32_t>(); // the number of grapheme ids
    const int wordCount = archive.ReadCount(sizeof(uint32_t));
    // Keeps every id computed below under GridIdLimit.
    archive.Require(wordCount <= GridIdLimit / PageSize / WordBits);

    CNormalizedWeights weights;
    for (const int page : ListBits(archive.ReadArray<uint32_t>(wordCount))) {
        for (const int place : ListBits(archive.ReadArray<uint32_t>(PageSize / WordBits))) {
            const GridId grid = page * PageSize + place;
            // The table is read before the id is checked, so that an unknown id still moves the
            // archive on to the next table.
            if (const auto table = ReadTable(archive); table && IsValidGrid(grid))
                weights.Set(grid, *table);
        }
    }
    return weights;
}

void CNormalizedWeights::Write(Vsk::CArchive& archive) const
{
    CBits pages;
    std::map<int, CBits> placesByPage;
    for (const GridId grid : tables_.Keys()) {
        SetBit(pages, grid / PageSize);
        // Each page starts with all its 8 words, since Read expects that many even when only low
        // places are used. The page bits may be shorter, as their word count is written.
        SetBit(placesByPage.try_emplace(grid / PageSize, PageSize / WordBits).first->second, grid % PageSize);
    }

    archive.Write<TableMark>(TableMark::Absent);
    archive.Write<int32_t>(GridIdLimit);
    archive.Write<int32_t>(static_cast<int32_t>(pages.size()));
    archive.WriteArray<uint32_t>(pages);
    for (const auto& [page, places] : placesByPage) {
        archive.WriteArray<uint32_t>(places);
        for (const int place : ListBits(places)) {
            archive.Write<TableMark>(TableMark::Present);
            archive.WriteArray<int16_t>(tables_[page * PageSize + place].thresholds);
        }
    }
}

} // namespace Kestrel
