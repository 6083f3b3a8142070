// For some graphemes, a rule that tells the upright letter from the italic one.
#pragma once

#include "Patterns/DFeatures/DiffPattern.h"
#include "Patterns/Stores/Patterns.h"

#include <map>

namespace Kestrel {

class CItalicDiffPatterns final : public CPatterns {
public:
    static constexpr PatternsKind Kind = PatternsKind::DiffItalic;

    explicit CItalicDiffPatterns(std::string name) : CPatterns(std::move(name)) {}

    bool HasPattern(GridId grid) const { return patterns_.contains(grid); }
    CDiffPattern& FindOrAddPattern(GridId grid)
    {
        return patterns_.try_emplace(grid, CDiffPattern::Untrained()).first->second;
    }
    // The source must have a pattern of the grapheme.
    void CopyPatternFrom(const CItalicDiffPatterns& source, GridId grid)
    {
        FindOrAddPattern(grid) = source.patterns_.at(grid);
    }
    // Negative for an italic letter. The cell shows the letter as it is printed, with its slant.
    std::optional<int> Evaluate(GridId grid, const CRecognizerImage& cell,
                                const COmnifontPatterns* partPatterns = nullptr) const;
    // Whether a slant of so many degrees moves the top of the cell by less than a pixel against its base line.
    static bool IsSlantNegligible(const CMetricImage& cell, int numerator, int denominator);

    PatternsKind GetKind() const override { return Kind; }
    CGridSet GetGraphemes() const override;
    void Load(Vsk::CArchive& archive, const CPatList* filter) override;
    void Save(Vsk::CArchive& archive) const override;
    std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const override;

private:
    std::map<GridId, CDiffPattern> patterns_;
};

} // namespace Kestrel
