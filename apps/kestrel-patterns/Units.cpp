/*
 * Lets several units of a recipe share one set of pattern files, each learning its own graphemes.
 * The constructor decides which graphemes are the unit's own; the Load methods then read the
 * existing file and keep what belongs to the others, and Merge joins that with what has been newly
 * learnt.
 */
#include "Units.h"

#include "Platform/Vsk/Archive.h"
#include "Platform/Vsk/Files.h"
#include "Samples/TypeCase.h"

#include <filesystem>

namespace Kestrel {

// The set must be an element of the recipe's own list, since it is recognized by its address; a
// copy would leave own_ empty.
CUnit::CUnit(const CRecipe& recipe, const CSampleSet& set, std::string folder)
    : folder_(std::move(folder)), dataName_(set.name)
{
    bool isLater = false;
    for (const CSampleSet& unit : recipe.patternSets) {
        if (unit.name != set.name)
            continue;
        // A grapheme belongs to the first unit that lists it: if one unit has a and b and the next
        // b and c, the second gets only c.
        const CGridSet graphemes = CTypeCase(unit).ListGraphemes() - others_ - own_;
        if (&unit == &set) {
            own_ = graphemes;
            isLater = true;
            continue;
        }
        others_ |= graphemes;
        if (isLater)
            later_ |= graphemes;
    }
}

template <class Store>
auto CUnit::LoadAll() const
{
    Store store(dataName_);
    const std::string path = folder_ + '/' + GetPatternsFileName(Store::Kind, dataName_);
    // With no other units, or before the file is first made, the result is the data of a store
    // into which nothing was loaded.
    if (!others_.IsEmpty() && std::filesystem::exists(path)) {
        const Vsk::CMappedFile file(path);
        Vsk::CArchive archive = file.Archive();
        store.Load(archive, nullptr);
    }
    return store.Data();
}

CGeometryTable CUnit::KeepOthers(const CGeometryTable& geometry) const
{
    CGeometryTable kept;
    // Graphemes without recorded ranges are left out rather than set to empty ones.
    for (const GridId grid : others_)
        if (geometry[grid] != CGeometryRanges{})
            kept.Set(grid, geometry[grid]);
    return kept;
}

// The rule for graphemes of two units belongs to the later one.
COmnifontDifPatterns CUnit::KeepOthers(const COmnifontDifPatterns& rules) const
{
    COmnifontDifPatterns kept = rules;
    const CPatList filter(others_);
    kept.Keep(&filter);
    // Puts back the rules between this unit's graphemes and those of later units, which this unit
    // must not discard.
    for (const GridId own : own_) {
        for (const GridId later : later_) {
            // The smaller id comes first, so that a pair is looked up the same way whichever unit
            // owns which half.
            const CCompactPatIdPair pair{ { static_cast<int16_t>(std::min(own, later)) },
                                          { static_cast<int16_t>(std::max(own, later)) } };
            if (const CDiffPattern* rule = rules.Find(pair))
                kept.Insert(pair) = *rule;
        }
    }
    return kept;
}

COmnifontData CUnit::LoadOmnifont() const
{
    const COmnifontData all = LoadAll<COmnifontPatterns>();
    const CPatList filter(others_);
    COmnifontData data{ .patterns = all.patterns.Filtered(&filter),
                        .differences = KeepOthers(all.differences),
                        .geometry = KeepOthers(all.geometry),
                        .normalizedWeights = all.normalizedWeights };
    data.normalizedWeights.Keep(&filter);
    // The limits are indexed by grapheme, so the ids must ascend, or the resize would cut off
    // earlier entries. Graphemes 3 and 7 make the size 4, then 8, with default limits in the gap.
    for (const GridId grid : data.patterns.Graphemes()) {
        data.limits.resize(grid + 1);
        data.limits.back() = all.limits.at(grid);
    }
    return data;
}

CContourData CUnit::LoadContour() const
{
    CContourData data = LoadAll<CContourPatterns>();
    const CPatList filter(others_);
    data.patterns = data.patterns.Filtered(&filter);
    data.normalizedWeights.Keep(&filter);
    return data;
}

CRasterData CUnit::LoadRaster() const
{
    CRasterData data = LoadAll<CRasterPatterns>();
    const CPatList filter(others_);
    data.table = data.table.Filtered(&filter);
    data.geometry = KeepOthers(data.geometry);
    data.normalizedWeights.Keep(&filter);
    return data;
}

CFeaturePatternSet CUnit::Merge(const CFeaturePatternSet& others, const CFeaturePatternSet& learnt) const
{
    std::vector<CFeaturePattern> merged;
    // Walks both groups as one set, so that the patterns of a grapheme stay together and come from
    // just one of the two sources.
    for (const GridId grid : others_ | own_)
        std::ranges::copy((own_.Has(grid) ? learnt : others).PatternsOf(grid), std::back_inserter(merged));
    return CFeaturePatternSet(std::move(merged));
}

CRasterPatternTable CUnit::Merge(const CRasterPatternTable& others, const CRasterPatternTable& learnt) const
{
    const int recordSize = learnt.Shape().GetRecordSize();
    std::vector<uint8_t> merged;
    for (const GridId grid : others_ | own_) {
        const CRasterPatternTable& table = own_.Has(grid) ? learnt : others;
        const auto [first, end] = table.Index()[grid];
        // The index counts records, not bytes: with records of 300 bytes, patterns 2 to 4 are the
        // 900 bytes from 600 on. Both tables must therefore have the same record size.
        std::ranges::copy(table.Bytes().subspan(first * recordSize, (end - first) * recordSize),
                          std::back_inserter(merged));
    }
    return { learnt.Shape(), std::move(merged) };
}

} // namespace Kestrel
