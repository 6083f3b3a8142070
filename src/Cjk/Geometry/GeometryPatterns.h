// The sizes and places that each grapheme, or each group of graphemes, may have in a CJK line. Only these tell 。 from
// o, or half an ideograph from a whole one.
#pragma once

#include "Cjk/Geometry/GeometryFeatures.h"
#include "Cjk/Geometry/GeometryGroups.h"
#include "Graphemes/Results/RecVariant.h"
#include "Patterns/Stores/Patterns.h"

#include <map>

namespace Kestrel {

enum class GeometryItemFlag : std::uint32_t { NotInLines = 0x1, NotInColumns = 0x2 };
using GeometryItemFlags = Vsk::CFlags<GeometryItemFlag>;

// An interval that admits a feature.
struct CGeometryPatternItem {
    GeometryFeature feature{};
    // The larger, the less it costs to lie outside.
    std::uint8_t tolerance = 0;
    std::uint8_t low = 0;
    std::uint8_t high = 0;
    GeometryItemFlags flags;

    bool operator==(const CGeometryPatternItem&) const = default;
};

// Items of one feature are alternatives.
using CGeometryPattern = std::vector<CGeometryPatternItem>;

inline constexpr int MaxGeometryScore = 256;

// From 0 for a cell that fits up to MaxGeometryScore. Items with a flag of `ignored` do not count.
int GetGeometryPatternScore(const CGeometryFeatures& features, const CGeometryPattern& pattern,
                            GeometryItemFlags ignored);
// The cell must carry the geometry of its line.
int GetGeometryPatternScore(const CRecognizerImage& cell, const CGeometryPattern& pattern);
bool IsSuperscriptNumeralCell(const CRecognizerImage& cell);

struct CGeometryEstimate {
    // That of a group has the unknown grapheme, and the group as its number.
    CPatId pattern;
    int score = 0;
};

// Whether numerals and brackets in a small raised cell become superscripts.
enum class SuperscriptNumerals { Ignore, Find };

class CGeometryPatterns final : public CPatterns {
public:
    static constexpr PatternsKind Kind = PatternsKind::Geometry;

    explicit CGeometryPatterns(std::string name) : CPatterns(std::move(name)) {}
    // The filter applies to the patterns of single graphemes only.
    CGeometryPatterns(const CGeometryPatterns& source, const CPatList* filter);

    PatternsKind GetKind() const override { return Kind; }
    CGridSet GetGraphemes() const override;
    // Reads what Write or Save wrote.
    void Load(Vsk::CArchive& archive, const CPatList* filter) override;
    void Save(Vsk::CArchive& archive) const override;
    // Without the banner, for the file of a store that holds this one.
    void Write(Vsk::CArchive& archive) const;
    std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const override;

    void SetGroupPattern(GeometryGroup group, CGeometryPattern pattern);
    void SetGraphemePattern(GridId grid, CGeometryPattern pattern);
    // Null when there is none.
    const CGeometryPattern* FindGroupPattern(GeometryGroup group) const;
    const CGeometryPattern* FindGraphemePattern(GridId grid) const;
    // In any drawing manner.
    bool HasAnyGraphemePattern(GridId grid) const;

    // By the grapheme's own pattern, or else by the best of its groups'. The cell must carry the geometry of its line.
    std::optional<CGeometryEstimate> EstimateGrapheme(const CRecognizerImage& cell, GridId grid) const;
    // Gives the variants their geometry penalties, once. Does nothing for a cell without the geometry of its line.
    void EstimateResult(std::span<CRecVariant> variants, const CRecognizerImage& cell,
                        SuperscriptNumerals numerals = SuperscriptNumerals::Ignore) const;

private:
    void KeepAdmitted(const CPatList* filter);

    std::map<GeometryGroup, CGeometryPattern> groupPatterns_;
    // The high byte of a key is a drawing manner.
    std::map<std::uint32_t, CGeometryPattern> graphemePatterns_;
};

} // namespace Kestrel
