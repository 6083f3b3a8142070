// Says which combinations of drawing manner and grapheme share one entry of a store's statistics.
#pragma once

#include "Graphemes/Cjk/DrawingManners.h"
#include "Graphemes/Containers/GridSet.h"

#include <Kestrel/Flags.h>

#include <optional>

namespace Kestrel {

enum class ApportionMode : std::uint32_t {
    EntryPerGrapheme = 1,
    EntryPerManner = 2,
    // The group's own graphemes are ignored. Excludes EntryPerGrapheme.
    CoversAllGraphemes = 4,
};

// One group of entries. They are numbered manner by manner, and within a manner by ascending grapheme.
class CApportion {
public:
    CApportion(CGridSet graphemes, DrawingManners::MannerSet manners, Vsk::CFlags<ApportionMode> mode);
    static CApportion Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;

    const CGridSet& Graphemes() const;
    bool Has(ApportionMode mode) const { return mode_.Has(mode); }
    int EntryCount() const;
    std::optional<int> FindLocalIndex(int manner, GridId grapheme) const;

private:
    int EntriesPerManner() const;

    CGridSet graphemes_;
    DrawingManners::MannerSet manners_;
    Vsk::CFlags<ApportionMode> mode_;
    CGridArray sortedGraphemes_;
};

// The groups in order of priority, with their entries numbered through.
class CApportionArray {
public:
    // Its entries start disabled.
    void AddGroup(CApportion group);
    const std::vector<CApportion>& Groups() const { return groups_; }
    int GetGroupOffset(int group) const;

    int EntryCount() const { return static_cast<int>(isEnabled_.size()); }
    bool IsEnabled(int index) const;
    void Enable(int index);
    // The enabled entry of the first group that has one for the combination.
    std::optional<int> FindGlobalIndex(int manner, GridId grapheme) const;

    void Serialize(Vsk::CArchive& archive);

private:
    void Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;

    std::vector<CApportion> groups_;
    std::vector<bool> isEnabled_;
};

} // namespace Kestrel
