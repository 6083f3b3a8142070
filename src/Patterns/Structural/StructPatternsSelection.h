// The structural store as the recognizers get it: the difference patterns trained for one text type, bound to the code
// that they run. While that code holds no procedures, the store has no opinion on anything.
#pragma once

#include "Patterns/Structural/StructCode.h"
#include "Patterns/Structural/StructuralExpert.h"

namespace Kestrel {

class CStructPatternsSelection final : public CPatterns, public IStructuralExpert {
public:
    static constexpr PatternsKind Kind = PatternsKind::Structural;

    // Until it is initialized, it is bound to empty code.
    explicit CStructPatternsSelection(std::string name);

    StructuralPatternKind FindPattern(GridId) const override { return StructuralPatternKind::None; }
    void ApplyPattern(CRecVariant&, const CStructuralSubject&) const override {}
    void SortLeaders(CRecResult&, const CStructuralSubject&, const std::optional<CStructuralSortHints>&) const override
    {
    }
    std::optional<bool> CallPredicate(const CScriptProcedureName&, const CStructuralSubject&) const override
    {
        return std::nullopt;
    }
    std::optional<CFixedNumber> CallFunction(const CScriptProcedureName&, const CStructuralSubject&) const override
    {
        return std::nullopt;
    }

    PatternsKind GetKind() const override { return Kind; }
    CGridSet GetGraphemes() const override { return code_->GetGraphemes(); }
    void Initialize(CPatternsManager& manager, const CPatList* filter) override;
    void Load(Vsk::CArchive& archive, const CPatList* filter) override;
    void Save(Vsk::CArchive& archive) const override;
    std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const override;

private:
    std::shared_ptr<const CStructCode> code_;
};

} // namespace Kestrel
