/*
 * Keeps one rule for each grapheme in a map and evaluates it on a cell to tell upright from italic
 * print. Loading accepts two versions, which differ in the width of the grapheme id and the form
 * of the terms, and replaces the map only after all patterns have been read. Saving writes the
 * newer version alone. The map keeps the patterns in the file in the order of their graphemes.
 */
#include "Patterns/Omnifont/ItalicDiffPatterns.h"

#include "Patterns/Stores/StandardPatternsFile.h"

#include <cmath>
#include <numbers>

namespace Kestrel {
namespace {

constexpr int32_t Magic = 342855;
constexpr int32_t CurrentVersion = 2;
// Has 16-bit grapheme ids and the old form of terms.
constexpr int32_t FirstVersion = 1;

enum HeaderWord { MagicWord, VersionWord, FeatureScaleWord, PatternCountWord, ExtensionWord = 5 };

} // namespace

std::optional<int> CItalicDiffPatterns::Evaluate(GridId grid, const CRecognizerImage& cell,
                                                 const COmnifontPatterns* partPatterns) const
{
    const auto found = patterns_.find(grid);
    // A pattern that cannot decide is treated like a missing one, so callers get no number to
    // mistake for a verdict.
    if (found == patterns_.end() || !found->second.CanDecide())
        return std::nullopt;
    return found->second.Evaluate(cell, partPatterns);
}

bool CItalicDiffPatterns::IsSlantNegligible(const CMetricImage& cell, int numerator, int denominator)
{
    // The shift is the height over the base line times the tangent of the slant. The product runs
    // from left to right in floating point, so 7 over 2 means 3.5 degrees and not 3: a height of
    // 16 then shifts by 0.98 and is negligible, while 17 shifts by 1.04.
    return std::abs(std::tan(std::numbers::pi / 180 * numerator / denominator) * cell.baseLineOffset) < 1;
}

CGridSet CItalicDiffPatterns::GetGraphemes() const
{
    CGridSet graphemes;
    for (const auto& [grid, pattern] : patterns_)
        graphemes.Add(grid);
    return graphemes;
}

void CItalicDiffPatterns::Load(Vsk::CArchive& archive, const CPatList* filter)
{
    const std::vector<int32_t> header = archive.ReadArray<int32_t>(StandardHeaderWords);
    archive.Require(header[MagicWord] == Magic && header[PatternCountWord] >= 0);
    const bool isOld = header[VersionWord] == FirstVersion;
    RequireVersion(archive, (isOld || header[VersionWord] == CurrentVersion) && header[ExtensionWord] <= 0
                                && header[FeatureScaleWord] == MaxFeatureValue);

    const TermForm form = isOld ? TermForm::Old : TermForm::Current;
    archive.Read<uint32_t>(); // the number of terms
    std::map<GridId, CDiffPattern> patterns;
    for (int i = 0; i < header[PatternCountWord]; ++i) {
        CDiffPattern pattern;
        // The head stands before the grapheme, so it has to be read even for a pattern that is
        // then dropped.
        pattern.ReadHead(archive);
        const GridId grid = isOld ? archive.Read<int16_t>() : archive.Read<int32_t>();
        if (IsValidGrid(grid) && Admits(filter, CPatId(grid))) {
            pattern.ReadTerms(archive, form);
            // If a grapheme occurs twice, its last pattern stays.
            patterns[grid] = std::move(pattern);
        } else {
            // The terms must be passed over in the same form in which they would be read, or the
            // next head would be sought in the wrong place.
            CDiffPattern::SkipTerms(archive, form);
        }
    }
    patterns_ = std::move(patterns);
}

void CItalicDiffPatterns::Save(Vsk::CArchive& archive) const
{
    WriteHeader(archive, StandardHeaderWords,
                { Magic, CurrentVersion, MaxFeatureValue, static_cast<int32_t>(patterns_.size()) });
    // The total stands ahead of the patterns in the file, so it is summed in a pass of its own.
    size_t termCount = 0;
    for (const auto& [grid, pattern] : patterns_)
        termCount += pattern.terms.size();
    archive.Write<uint32_t>(static_cast<uint32_t>(termCount));
    for (const auto& [grid, pattern] : patterns_) {
        pattern.WriteHead(archive);
        archive.Write<int32_t>(grid);
        pattern.WriteTerms(archive);
    }
    WriteStandardBanner(archive);
}

std::unique_ptr<CPatterns> CItalicDiffPatterns::CreateSubset(const CPatList* filter) const
{
    auto subset = std::make_unique<CItalicDiffPatterns>(Name());
    for (const auto& [grid, pattern] : patterns_)
        if (Admits(filter, CPatId(grid)))
            subset->CopyPatternFrom(*this, grid);
    return subset;
}

} // namespace Kestrel
