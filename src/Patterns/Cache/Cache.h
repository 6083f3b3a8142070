// The user-pattern cache: raster patterns of the letters of the documents at hand. It learns a pattern from each cell
// that nothing in it matches, labels it once the reading of that cell is confirmed, and from then on reads such cells
// by itself. A person may also teach it, and what was taught is kept in the user patterns file.
#pragma once

#include "Graphemes/Results/RecResult.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"
#include "Patterns/Cache/CacheMatch.h"

#include <Kestrel/Object.h>

namespace Vsk {
class CArchive;
}

namespace Kestrel {

class CCacheCompareCode;

// What had to be repaired while a file was loaded. The caller may tell the user, and save the repaired cache.
enum class CacheLoadFlag : std::uint8_t { OutOfUserGraphemes = 0x1, InvalidCharacters = 0x2, PartlyRead = 0x4 };
using CacheLoadFlags = Vsk::CFlags<CacheLoadFlag>;
inline constexpr CacheLoadFlags RepairsWorthSaving{ CacheLoadFlag::InvalidCharacters, CacheLoadFlag::PartlyRead };

enum class DamagedFile { Refuse, KeepReadablePatterns };
enum class CacheLearning { Off, On };

// Cells come to it as they were printed: where a line was sheared upright, ShearMetricImage gives them back their
// slant.
class CCache : public Vsk::IObject, private CUserGraphemesCallback {
public:
    static constexpr int AnyResolution = -1;

    CCache();
    ~CCache() override;

    // Reading

    // Appends a variant for each allowed label of the patterns that match, and returns the index of the preferred one.
    std::optional<int> CollectMatches(const CMetricImage& cell, const CGridSet& allowed, bool isItalic,
                                      CacheLearning learning, CRecResult& result);
    // The two halves of it, for a cell that is read several times.
    CCacheMatches FindMatches(const CMetricImage& cell, bool isItalic, CacheLearning learning);
    std::optional<int> AddVariants(const CCacheMatches& matches, const CGridSet& allowed, CRecResult& result) const;
    // A cell farther than this from all patterns is a new shape, which gets a pattern of its own.
    int GetCreateThreshold() const;
    // Whether the cell would have the same matches now.
    bool IsCurrent(const CCacheMatches& matches, bool isItalic) const { return matches.basis == GetBasis(isItalic); }

    // Learning

    // The reading of a cell is final. The label is automatic and has weight 1. The two variants, which may be null,
    // spare a search when the cache made them: the one kept from the first match, and the one that was chosen.
    void Confirm(const CMetricImage& cell, const CRecVariant* cacheVariant, const CRecVariant* chosenVariant,
                 const CCachePatternLabel& label);
    void Teach(const CMetricImage& cell, const CCachePatternLabel& label);
    void AddUserLabel(int patternId, const CCachePatternLabel& label);
    // In place of all the pattern's labels.
    void SetLabel(int patternId, const CCachePatternLabel& label);
    // Overwrites the pattern's label of the same identity, which must exist.
    void ReplaceLabel(int patternId, const CCachePatternLabel& label);

    // Contents

    // Null, or no labels, when the pattern is gone.
    const CCachePattern* FindPattern(int patternId) const;
    const CCachePatternLabels& GetLabels(int patternId) const;
    // In the order in which they are tried.
    std::vector<int> GetPatternIds(bool isItalic) const;
    bool HasLabelFor(GridId grid, bool isItalic) const;
    bool HasUserLabels() const;
    // Patterns that no person has taught.
    bool HasLearnedPatterns() const;
    CGridSet GetUsedUserGraphemes() const override;

    // The resolutions at which patterns were taught; one within 5% is compatible.
    void AddResolution(int resolution);
    bool IsResolutionCompatible(int resolution) const;

    // Maintenance

    // After a pass of recognition: drops stale labels, the patterns left without any, and those over the limits.
    void Trim();
    // Before other text is read: automatic labels lose their standing until they are confirmed again.
    void TrimReliability();
    void Purge(LabelOrigins origins);
    void ExplicitDelete(int patternId);

    // Undo

    // Every change advances the step.
    int GetStep() const { return contents_.GetStep(); }
    // Returns the previous state. Switching off forgets what was recorded.
    bool SetUndoRecording(bool isOn) { return contents_.SetUndoRecording(isOn); }
    void RollBack(int step);

    // The user patterns file

    // A pattern with any user label counts as the user's.
    void Save(Vsk::CArchive& archive, LabelOrigins origins) const;
    void Save(const std::string& path, LabelOrigins origins) const;
    // Adds the labels of these origins, with their patterns. When it throws, the cache is as it was.
    CacheLoadFlags Load(Vsk::CArchive& archive, LabelOrigins origins, DamagedFile onDamage = DamagedFile::Refuse);
    CacheLoadFlags Load(const std::string& path, LabelOrigins origins, DamagedFile onDamage = DamagedFile::Refuse);

private:
    CCacheContents contents_;
    // By label identity.
    std::unordered_map<std::uint64_t, int> confirmations_;
    // Learned since the last maintenance.
    int newPatternCount_ = 0;
    // When the letters of the text vary much, the thresholds are looser.
    bool hasExtendedThresholds_ = false;

    // A pattern as near as this ends the search.
    int GetGoodThreshold() const;
    int CountConfirmations(const CCachePatternLabel& label) const;

    CCacheMatches::CBasis GetBasis(bool isItalic) const;
    void MatchList(const CMetricImage& cell, const CCacheCompareCode& code, bool isItalic, CacheLearning learning,
                   CCacheMatches& matches);
    const CCacheEntry* FindBestPattern(const CMetricImage& cell, bool isItalic, int limit) const;
    const CCacheEntry* FindMatchedPattern(const CRecVariant* variant, bool isItalic) const;
    void AddAutomaticLabel(const CCacheEntry& entry, const CCachePatternLabel& label);
    void PromotePattern(const CCacheEntry& entry);

    void ExpireLabels(const CCacheEntry& entry);
    void ThinLabels(bool isItalic);
    void TrimBurden(bool isItalic);
    bool HasManyPatternsPerLetter() const;
    void DeleteUnlabelledPatterns(bool isItalic);
    void RemoveUnlabelledPatterns();
};

// While it lives, the changes of the cache can be rolled back.
class CUndoRecording {
public:
    explicit CUndoRecording(CCache& cache) : cache_(cache), wasOn_(cache.SetUndoRecording(true)) {}
    ~CUndoRecording() { cache_.SetUndoRecording(wasOn_); }
    CUndoRecording(const CUndoRecording&) = delete;

private:
    CCache& cache_;
    bool wasOn_;
};

} // namespace Kestrel
