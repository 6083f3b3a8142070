// The store of the script procedures behind the structural patterns. This version runs no scripts, so it takes only a
// file that holds none; see docs/formats.md.
#pragma once

#include "Patterns/Stores/Patterns.h"

#include <Kestrel/Errors.h>

namespace Kestrel {

inline constexpr Vsk::CError ERR_KS_STRUCTURAL_SCRIPTS{ "ERR_KS_STRUCTURAL_SCRIPTS",
                                                        "%0: structural patterns with scripts are not supported" };

// The numbering of the library functions that the byte code was compiled against. The values are those of the file.
enum class ScriptFunctionSet : std::uint8_t { General, Alternative };

class CStructCode final : public CPatterns {
public:
    static constexpr PatternsKind Kind = PatternsKind::StructCode;

    explicit CStructCode(std::string name) : CPatterns(std::move(name)) {}

    ScriptFunctionSet GetFunctionSet() const { return functionSet_; }
    // Trained pattern sets name the assembly of procedures that they belong to by this number.
    std::uint32_t GetAssemblyId() const { return assemblyId_; }

    PatternsKind GetKind() const override { return Kind; }
    CGridSet GetGraphemes() const override { return {}; }
    void Load(Vsk::CArchive& archive, const CPatList* filter) override;
    void Save(Vsk::CArchive& archive) const override;
    // The code is always shared whole, so this is an internal error.
    std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const override;

private:
    ScriptFunctionSet functionSet_ = ScriptFunctionSet::General;
    std::uint32_t assemblyId_ = 0;
};

} // namespace Kestrel
