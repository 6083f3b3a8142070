// The store of the scripts behind the structural patterns: an assembly, and the records that say which of its modules
// judges which grapheme or pair of graphemes. See docs/formats.md.
#pragma once

#include "Patterns/Stores/GraphemeIndex.h"
#include "Patterns/Stores/Patterns.h"
#include "Patterns/Structural/StructDiffPattern.h"
#include "Patterns/Structural/StructPattern.h"

namespace Kestrel {

namespace Qel {
class CAssembly;
}

// What the file of the store holds. The records point into the assembly.
struct CStructCodeData {
    std::shared_ptr<Qel::CAssembly> assembly;
    std::vector<CStructPattern> patterns;                // by grapheme
    std::vector<CStructDiffPatternCode> differenceCodes; // by pair
    // Those that are called by name, or by other modules.
    std::vector<const Qel::CModule*> modules;
};

class CStructCode final : public CPatterns {
public:
    static constexpr PatternsKind Kind = PatternsKind::StructCode;

    // With an assembly that holds nothing.
    explicit CStructCode(std::string name);
    CStructCode(std::string name, CStructCodeData data);

    const CStructCodeData& Data() const { return data_; }
    const Qel::CAssembly& GetAssembly() const { return *data_.assembly; }
    // Both answer null when there is none.
    const CStructPattern* FindPattern(const CPatId& id) const;
    const CStructDiffPatternCode* FindDiffPatternCode(const CCompactPatIdPair& pair) const;

    PatternsKind GetKind() const override { return Kind; }
    // Those that have a first-level pattern.
    CGridSet GetGraphemes() const override { return index_.Graphemes(); }
    void Load(Vsk::CArchive& archive, const CPatList* filter) override;
    void Save(Vsk::CArchive& archive) const override;
    // The code is always shared whole, so this is an internal error.
    std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const override;

private:
    CStructCodeData data_;
    CGraphemeIndex index_;
};

} // namespace Kestrel
