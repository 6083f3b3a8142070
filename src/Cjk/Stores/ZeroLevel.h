// Puts thousands of graphemes in the order of their likelihood, at little cost. A zero level has a few hundred patterns
// of no grapheme in particular; each of those that the cell lies near votes for the graphemes that it stands for.
#pragma once

#include "Patterns/General/PatternsNeighbours.h"
#include "Patterns/General/UniversalPatterns.h"

namespace Kestrel {

class CZeroLevel final : public CPatterns {
public:
    static constexpr PatternsKind Kind = PatternsKind::ZeroLevel;

    explicit CZeroLevel(const std::string& name);

    PatternsKind GetKind() const override { return Kind; }
    CGridSet GetGraphemes() const override { return { UnknownGrid }; }
    // It always loads and copies everything.
    void Load(Vsk::CArchive& archive, const CPatList* filter) override;
    void Save(Vsk::CArchive& archive) const override;
    std::unique_ptr<CPatterns> CreateSubset(const CPatList*) const override;

    // The patterns are filed under the unknown grapheme, and each has a list. The distance of a grapheme in a list is
    // the least at which the pattern votes for it; none votes at the threshold or beyond.
    void SetPatterns(CUniversalPatternHolder patterns, CPatternsNeighbours lists, int threshold);
    // How many graphemes of the order are worth a look by the raster templates.
    int CandidateLimit() const { return parameters_[1]; }
    void SetCandidateLimit(int limit) { parameters_[1] = limit; }

    // Says which graphemes the votes are counted for. It must be called before the first vote.
    void BuildVoteTable(const CGraphemeEncodingData& encoding);
    // Adds to the votes, by code. Returns how many patterns have voted.
    int Vote(const CRecognizerImage& cell, std::span<uint16_t> votes) const;

private:
    // The graphemes of a pattern's list and their least distances.
    struct CVoteEntry {
        std::vector<uint16_t> codes;
        std::vector<uint16_t> levels;
    };

    CUniversalPatternHolder holder_;
    CPatternsNeighbours lists_;
    std::vector<int32_t> parameters_{ 35, 1000, 0, 0, 0, 0, 0, 0, 0, 0 };
    // In the order of the patterns.
    std::vector<CVoteEntry> voteTable_;

    int Threshold() const { return parameters_[0]; }
};

class CZeroLevelArray : public std::vector<CZeroLevel> {
public:
    CZeroLevelArray(int count, const std::string& name);

    // The codes, most votes first and then ascending. Empty when no pattern has voted.
    std::vector<uint16_t> Recognize(const CRecognizerImage& cell, const CGraphemeEncodingData& encoding) const;

    // Keeps its own count, whatever the file has.
    void Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;
};

} // namespace Kestrel
