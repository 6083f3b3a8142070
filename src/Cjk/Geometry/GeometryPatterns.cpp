/*
 * Scores how badly a cell's size and place fit what is expected of a grapheme, and stores those
 * expectations. Patterns are kept in two maps, one for geometry groups and one for single
 * graphemes, where a grapheme's own pattern takes precedence over its groups'. EstimateResult is
 * the way in for recognition: it goes through EstimateGrapheme to the score, which takes the
 * cell's cached features and adds up one penalty per feature, 0 being a perfect fit. Loading,
 * filtering and saving work on the same two maps.
 */
#include "Cjk/Geometry/GeometryPatterns.h"

#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Results/CellQuality.h"
#include "Images/Cell/RecognizerImage.h"
#include "Patterns/Percentiles/ApportionTable.h"
#include "Patterns/Stores/StandardPatternsFile.h"

#include <cmath>

namespace Kestrel {

namespace {

constexpr std::uint32_t FileVersion = 4;
constexpr std::uint32_t VersionWithoutGroups = 3;
// Four single bytes and a 32-bit word of flags.
constexpr std::size_t StoredItemSize = 8;
// A grapheme key holds the manner above bit 24 and the grapheme below it: 0x02000041 is manner 2
// of grapheme 0x41.
constexpr int MannerShift = 24;
constexpr std::uint32_t GraphemeMask = (1u << MannerShift) - 1;

// A feature that lies one spread outside its interval costs DeviationUnit times its weight. With the full weight of
// 100 that scores as much as a perfect reading is worth.
constexpr int DeviationUnit = 512;
constexpr std::int64_t PenaltyUnit = 100 * DeviationUnit;
constexpr std::int64_t MaxPenalty = MaxGeometryScore * PenaltyUnit;

// The cost grows with the square of the gap: at a spread of 5, a gap of 5 costs 512 and a gap of
// 10 costs 2048. Without any spread a miss costs the maximum, which also avoids a division by
// zero.
std::int64_t GetDeviation(int spread, int gap)
{
    return spread == 0 ? MaxPenalty : std::llround(static_cast<double>(DeviationUnit) * gap * gap / (spread * spread));
}

// Ranges that overlap cost nothing. Otherwise the spread is the feature's uncertainty on the side
// of the gap plus the item's tolerance. A feature of 60, 64, 70 against an item of 30 to 50 with
// tolerance 6 has gap 10 and spread 10, so at weight 100 it costs one PenaltyUnit.
std::int64_t GetItemPenalty(const CCjkSizeRange& feature, const CGeometryPatternItem& item)
{
    std::int64_t deviation = 0;
    if (feature.low > item.high)
        deviation = GetDeviation(feature.typical - feature.low + item.tolerance, feature.low - item.high);
    else if (feature.high < item.low)
        deviation = GetDeviation(feature.high - feature.typical + item.tolerance, item.low - feature.high);
    return std::min(feature.weight * deviation, MaxPenalty);
}

CGeometryPattern BuildSuperscriptNumeralPattern()
{
    struct CPercentRange {
        GeometryFeature feature;
        int low;
        int high;
    };
    using enum GeometryFeature;
    constexpr std::uint8_t Tolerance = 5;
    // Places on a line and in a column stand side by side, since a cell has just one kind measured
    // and the other is passed over.
    constexpr CPercentRange Ranges[] = {
        { Height, 45, 70 }, { Width, 20, 70 },        { Middle, 58, 90 },         { Top, 90, 115 },
        { Bottom, 30, 70 }, { ColumnMiddle, 64, 80 }, { ColumnFarSide, 90, 110 }, { ColumnNearSide, 15, 50 },
    };
    CGeometryPattern pattern;
    for (const auto [feature, low, high] : Ranges)
        pattern.push_back({ feature, Tolerance, static_cast<std::uint8_t>(ConvertToGeometryScale(low, feature)),
                            static_cast<std::uint8_t>(ConvertToGeometryScale(high, feature)) });
    return pattern;
}

const CGridSet& SuperscriptNumeralGraphemes()
{
    static const CGridSet grids = "1 2 3 4 5 6 7 8 9 kat_ni j_SAN j_SHI j_GO j_ROKU j_SHICHI j_HACHI j_KU j_JU-"_grids
                                  | BracketGraphemes() | VerticalBracketGraphemes() | EnclosedSymbolGraphemes();
    return grids;
}

CGeometryPattern ReadPattern(Vsk::CArchive& archive)
{
    CGeometryPattern pattern(archive.ReadCount(StoredItemSize));
    for (CGeometryPatternItem& item : pattern) {
        // The braces matter: they fix the reads from left to right, in the order of the file,
        // which the arguments of a function call would not.
        item = { archive.Read<GeometryFeature>(), archive.Read<uint8_t>(), archive.Read<uint8_t>(),
                 archive.Read<uint8_t>(), archive.Read<GeometryItemFlag>() };
        // The feature serves as an array index when a pattern is scored, so a number out of range
        // must not get in.
        archive.Require(static_cast<int>(item.feature) < GeometryFeatureCount);
    }
    return pattern;
}

template <class Key>
std::map<Key, CGeometryPattern> ReadPatterns(Vsk::CArchive& archive)
{
    std::map<Key, CGeometryPattern> patterns;
    for (int count = archive.ReadCount(sizeof(Key) + sizeof(int32_t)); count > 0; --count) {
        const Key key = archive.Read<Key>();
        // If a key is repeated, the last pattern wins.
        patterns[key] = ReadPattern(archive);
    }
    return patterns;
}

// Must mirror ReadPatterns field by field. The map's order makes the keys ascend, so equal
// contents are written alike.
template <class Key>
void WritePatterns(Vsk::CArchive& archive, const std::map<Key, CGeometryPattern>& patterns)
{
    archive.Write<uint32_t>(patterns.size());
    for (const auto& [key, pattern] : patterns) {
        archive.Write<Key>(key);
        archive.Write<uint32_t>(pattern.size());
        for (const CGeometryPatternItem& item : pattern) {
            VSK_ASSERT(static_cast<int>(item.feature) < GeometryFeatureCount);
            archive.WriteBytes(std::array{ static_cast<uint8_t>(item.feature), item.tolerance, item.low, item.high });
            archive.Write<uint32_t>(item.flags.ToWord());
        }
    }
}

// Version 3 has this data where version 4 has the group patterns. It is read and dropped, because
// the grapheme patterns come right after it.
void SkipApportionedPatterns(Vsk::CArchive& archive)
{
    ReadPattern(archive);
    CApportionArray().Serialize(archive);
    for (int count = archive.ReadCount(sizeof(int32_t)); count > 0; --count)
        ReadPattern(archive);
}

// The identity type keeps the key out of template deduction, so a grid converts to the map's key
// type. The pointer is valid until its entry is removed.
template <class Key>
const CGeometryPattern* FindPattern(const std::map<Key, CGeometryPattern>& patterns, std::type_identity_t<Key> key)
{
    const auto found = patterns.find(key);
    return found != patterns.end() ? &found->second : nullptr;
}

} // namespace

int GetGeometryPatternScore(const CGeometryFeatures& features, const CGeometryPattern& pattern,
                            GeometryItemFlags ignored)
{
    std::array<std::optional<std::int64_t>, GeometryFeatureCount> best;
    // Items for the same feature are alternatives, of which the cheapest counts, while different
    // features add up. So a pattern can allow two separate widths.
    for (const CGeometryPatternItem& item : pattern) {
        const int index = static_cast<int>(item.feature);
        if (!item.flags.HasAny(ignored) && features[index].IsMeasured())
            best[index] = std::min(best[index].value_or(MaxPenalty), GetItemPenalty(features[index], item));
    }
    // Features that are not measured, or whose items are all ignored, add nothing. A cell with
    // nothing measured thus scores 0, like a perfect fit.
    std::int64_t sum = 0;
    for (const std::optional<std::int64_t> penalty : best)
        sum += penalty.value_or(0);
    // Half a unit is added to round to the nearest. A sum of one PenaltyUnit gives
    // CellQuality::Perfect.
    return static_cast<int>(
        std::min<std::int64_t>(MaxGeometryScore, (CellQuality::Perfect * sum + PenaltyUnit / 2) / PenaltyUnit));
}

int GetGeometryPatternScore(const CRecognizerImage& cell, const CGeometryPattern& pattern)
{
    const bool isColumn = cell.GetMetricImage().lineGeometry.isVerticalLine;
    return GetGeometryPatternScore(BuildGeometryFeatures(cell), pattern,
                                   isColumn ? GeometryItemFlag::NotInColumns : GeometryItemFlag::NotInLines);
}

bool IsSuperscriptNumeralCell(const CRecognizerImage& cell)
{
    static const CGeometryPattern pattern = BuildSuperscriptNumeralPattern();
    // The score is rounded, so a miss too small to make one point still passes.
    return GetGeometryPatternScore(BuildGeometryFeatures(cell), pattern, {}) == 0;
}

CGeometryPatterns::CGeometryPatterns(const CGeometryPatterns& source, const CPatList* filter)
    : CGeometryPatterns(source)
{
    KeepAdmitted(filter);
}

void CGeometryPatterns::KeepAdmitted(const CPatList* filter)
{
    // Only grapheme patterns are filtered, and all manners of a grapheme stay or go together.
    // Group patterns remain, and no filter keeps everything.
    std::erase_if(
        graphemePatterns_,
        [filter](const auto& entry) {
            return filter != nullptr
                   && filter->GetGraphemeCoverage(entry.first & GraphemeMask) == GraphemeCoverage::None;
        });
}

CGridSet CGeometryPatterns::GetGraphemes() const
{
    CGridSet graphemes;
    for (const auto& [key, pattern] : graphemePatterns_)
        graphemes.Add(key & GraphemeMask);
    for (const auto& [group, pattern] : groupPatterns_)
        graphemes |= GeometryGroups::GetGroupMembers(group);
    return graphemes;
}

void CGeometryPatterns::Load(Vsk::CArchive& archive, const CPatList* filter)
{
    const std::uint32_t version = archive.Read<uint32_t>();
    archive.Require(version == FileVersion || version == VersionWithoutGroups);
    std::map<GeometryGroup, CGeometryPattern> groups;
    if (version == FileVersion)
        groups = ReadPatterns<GeometryGroup>(archive);
    else
        SkipApportionedPatterns(archive);
    // A version 3 file leaves the groups empty, and loading it replaces earlier group patterns
    // with none.
    std::map<std::uint32_t, CGeometryPattern> graphemes = ReadPatterns<std::uint32_t>(archive);
    for (const auto& [group, pattern] : groups)
        archive.Require(IsGeometryGroupRegistered(group));
    for (const auto& [key, pattern] : graphemes)
        archive.Require(IsValidGrid(key & GraphemeMask));

    // The members change only after both maps have been read and checked as locals, so a file that
    // is refused along the way does not leave a mixture.
    groupPatterns_ = std::move(groups);
    graphemePatterns_ = std::move(graphemes);
    KeepAdmitted(filter);
}

void CGeometryPatterns::Write(Vsk::CArchive& archive) const
{
    archive.Write<uint32_t>(FileVersion);
    WritePatterns(archive, groupPatterns_);
    WritePatterns(archive, graphemePatterns_);
}

void CGeometryPatterns::Save(Vsk::CArchive& archive) const
{
    // The banner comes last, since Load expects the version first.
    Write(archive);
    WriteBanner(archive, "Geometry file");
}

std::unique_ptr<CPatterns> CGeometryPatterns::CreateSubset(const CPatList* filter) const
{
    return std::make_unique<CGeometryPatterns>(*this, filter);
}

void CGeometryPatterns::SetGroupPattern(GeometryGroup group, CGeometryPattern pattern)
{
    VSK_ASSERT(IsGeometryGroupRegistered(group));
    groupPatterns_[group] = std::move(pattern);
}

void CGeometryPatterns::SetGraphemePattern(GridId grid, CGeometryPattern pattern)
{
    VSK_ASSERT(IsValidGrid(grid));
    // A bare grid is the key of manner 0. Patterns for other manners are not set here, and
    // FindGraphemePattern does not see them.
    graphemePatterns_[grid] = std::move(pattern);
}

const CGeometryPattern* CGeometryPatterns::FindGroupPattern(GeometryGroup group) const
{
    return FindPattern(groupPatterns_, group);
}

const CGeometryPattern* CGeometryPatterns::FindGraphemePattern(GridId grid) const
{
    return FindPattern(graphemePatterns_, grid);
}

bool CGeometryPatterns::HasAnyGraphemePattern(GridId grid) const
{
    // The shift binds tighter than the bitwise or, so each manner lands above the grapheme's bits.
    for (std::uint32_t manner = 0; manner <= CPatId::MaxKind; ++manner)
        if (graphemePatterns_.contains(grid | manner << MannerShift))
            return true;
    return false;
}

// A grapheme's own pattern decides alone, even if a group would fit better. Otherwise the lowest
// score among its groups wins: with 40 as a capital and 12 as a small letter, the digit 2 gets 12.
// On a tie the group listed first stays, and the estimate names the group in place of a grapheme.
// Without any pattern there is no estimate.
std::optional<CGeometryEstimate> CGeometryPatterns::EstimateGrapheme(const CRecognizerImage& cell, GridId grid) const
{
    if (const CGeometryPattern* own = FindGraphemePattern(grid))
        return CGeometryEstimate{ CPatId(grid), GetGeometryPatternScore(cell, *own) };
    std::optional<CGeometryEstimate> best;
    for (const GeometryGroup group : GeometryGroups::GetGroups(grid)) {
        if (const CGeometryPattern* pattern = FindGroupPattern(group))
            if (const int score = GetGeometryPatternScore(cell, *pattern); !best || score < best->score)
                best = { CPatId(UnknownGrid, static_cast<int>(group)), score };
    }
    return best;
}

void CGeometryPatterns::EstimateResult(std::span<CRecVariant> variants, const CRecognizerImage& cell,
                                       SuperscriptNumerals numerals) const
{
    // The features need the line's geometry, and the first variant is read below, so neither may
    // be missing.
    if (cell.GetMetricImage().lineGeometry.data == nullptr || variants.empty())
        return;
    // The first variant alone decides whether the cell is tried as a raised numeral, and the
    // costlier geometry test runs only if the others pass.
    const bool isRaisedNumeral = numerals == SuperscriptNumerals::Find && !variants[0].Has(VariantFlag::Rotated)
                                 && SuperscriptNumeralGraphemes().Has(variants[0].grid)
                                 && IsSuperscriptNumeralCell(cell);
    for (CRecVariant& variant : variants) {
        // A variant that already has its estimate keeps it, so a second call does not change it.
        // Variants with a script position are left alone too, unless the cell is a raised numeral.
        if (variant.flags.HasAny({ VariantFlag::Rotated, VariantFlag::Geometry })
            || (variant.flags.HasAny(ScriptPositionFlags) && !isRaisedNumeral))
            continue;
        if (isRaisedNumeral && SuperscriptNumeralGraphemes().Has(variant.grid)) {
            // The raised shape is what the cell was just matched against, so it costs nothing
            // here; the ordinary pattern would penalize the small size.
            variant.SetScriptPosition(ScriptPosition::Superscript);
            variant.flags.Set(VariantFlag::Geometry);
            variant.geometryPenalty = 0;
        } else {
            const std::optional<CGeometryEstimate> estimate = EstimateGrapheme(cell, variant.grid);
            // Without a pattern the flag stays off and the penalty is MaxDistance, so the penalty
            // is to be read together with the flag.
            variant.flags.Set(VariantFlag::Geometry, estimate.has_value());
            variant.geometryPenalty = estimate ? estimate->score : MaxDistance;
        }
    }
}

} // namespace Kestrel
