// Comparators can decide between two variants of a cell, one for each pair of a store's groups of graphemes. Which
// serves which pair is fixed in the code of the store; its file holds only their trained state. Reading a page does not
// ask them: CPatternsWithSecondLevel decides by its own patterns.
#pragma once

#include "Patterns/SecondLevel/CommonDifPattern.h"

#include <Kestrel/Errors.h>

#include <memory>

namespace Kestrel {

class CPatternsWithSecondLevel;

// What has decided. A preference knows only the two graphemes, and nothing of the cell.
enum class VariantsComparison { DifPattern, DefaultDifPattern, Skipped, NoPattern, SpecialPair, Preference };

struct CPairDecision {
    VariantsComparison code = VariantsComparison::NoPattern;
    // The first variant wins unless it is negative.
    int margin = 0;

    bool IsDecided() const { return code != VariantsComparison::Skipped && code != VariantsComparison::NoPattern; }
    bool operator==(const CPairDecision&) const = default;
};

// Pattern files store these values.
enum class PatternsLevel : int32_t { Cjk, Font, Simple, Collection, EuroCjk };

// A store that is made of others.
class IPatternsSourse {
public:
    // A level that the store does not have is an internal error.
    virtual const CPatternsWithSecondLevel& GetPatterns(PatternsLevel level) const = 0;
    // The group of a grapheme.
    virtual std::optional<int> FindGrapheme(GridId grid) const = 0;

protected:
    ~IPatternsSourse() = default;
};

class IRecVariantsComparator {
public:
    virtual ~IRecVariantsComparator() = default;

    virtual CPairDecision Compare(const IPatternsSourse& source, const CRecVariant& first, const CRecVariant& second,
                                  const CRecognizerImage& cell) const = 0;
    // Its own, or that of the comparator that it forwards to. Null when there is none.
    virtual const CCommonDefaultDifPattern* FindDefaultDiffPattern(const IPatternsSourse&) const { return nullptr; }

    virtual std::unique_ptr<IRecVariantsComparator> Clone() const = 0;
    // The version is that of the compound comparator.
    virtual void Read(Vsk::CArchive& /*archive*/, int /*version*/) {}
    virtual void Write(Vsk::CArchive& /*archive*/) const {}
};

// Decides every pair by its default pattern. Its heirs look for a pair pattern first.
class CComparatorWithPatterns : public IRecVariantsComparator {
public:
    // The default pattern starts with one entry, the variants' own confidence, and no weight.
    explicit CComparatorWithPatterns(PatternsLevel level) : level_(level) {}

    CPairDecision Compare(const IPatternsSourse& source, const CRecVariant& first, const CRecVariant& second,
                          const CRecognizerImage& cell) const override;
    const CCommonDefaultDifPattern* FindDefaultDiffPattern(const IPatternsSourse&) const final { return &default_; }
    void SetDefaultDiffPattern(CCommonDefaultDifPattern pattern) { default_ = std::move(pattern); }

    std::unique_ptr<IRecVariantsComparator> Clone() const override;
    void Read(Vsk::CArchive& archive, int version) final;
    void Write(Vsk::CArchive& archive) const final;

protected:
    PatternsLevel Level() const { return level_; }
    // By the pair pattern if there is one that can decide, and else by the default pattern.
    CPairDecision Decide(const CCommonDifPattern* pattern, const CRecVariant& first, const CRecVariant& second,
                         const CInspectedCell& cell) const;

private:
    PatternsLevel level_;
    CCommonDefaultDifPattern default_{ .entries = { {} } };
};

// Forwards to the comparator that the store of another level has for a pair of groups.
class CProxyComparator final : public IRecVariantsComparator {
public:
    CProxyComparator(PatternsLevel level, int firstGroup, int secondGroup)
        : level_(level), groups_(std::minmax(firstGroup, secondGroup))
    {
    }

    CPairDecision Compare(const IPatternsSourse& source, const CRecVariant& first, const CRecVariant& second,
                          const CRecognizerImage& cell) const override;
    const CCommonDefaultDifPattern* FindDefaultDiffPattern(const IPatternsSourse& source) const override;

    std::unique_ptr<IRecVariantsComparator> Clone() const override;
    void Read(Vsk::CArchive& archive, int version) override;
    void Write(Vsk::CArchive& archive) const override;

private:
    PatternsLevel level_;
    std::pair<int, int> groups_;

    const IRecVariantsComparator& GetTarget(const IPatternsSourse& source) const;
};

class CSkipAllComparator final : public IRecVariantsComparator {
public:
    CPairDecision Compare(const IPatternsSourse&, const CRecVariant&, const CRecVariant&,
                          const CRecognizerImage&) const override
    {
        return { VariantsComparison::Skipped };
    }
    std::unique_ptr<IRecVariantsComparator> Clone() const override { return std::make_unique<CSkipAllComparator>(); }
};

class CCompoundComparatorOld final : public IRecVariantsComparator {
public:
    CCompoundComparatorOld() = default;
    // Takes a comparator for each pair of groups, in the order (0, 0), (0, 1) ... (1, 1), (1, 2) ...
    template <class... Comparators>
    CCompoundComparatorOld(int groupCount, const Comparators&... comparators)
        : groupCount_(groupCount), comparators_{ comparators.Clone()... }
    {
        VSK_ASSERT(groupCount > 0 && std::ssize(comparators_) == groupCount * (groupCount + 1) / 2);
    }

    // In either order.
    const IRecVariantsComparator& GetPairComparator(int firstGroup, int secondGroup) const;
    CPairDecision Compare(const IPatternsSourse& source, const CRecVariant& first, const CRecVariant& second,
                          const CRecognizerImage& cell) const override;

    std::unique_ptr<IRecVariantsComparator> Clone() const override;
    // It has a version of its own.
    void Read(Vsk::CArchive& archive, int version = 0) override;
    void Write(Vsk::CArchive& archive) const override;

private:
    int groupCount_ = 0;
    std::vector<std::shared_ptr<const IRecVariantsComparator>> comparators_;
};

} // namespace Kestrel
