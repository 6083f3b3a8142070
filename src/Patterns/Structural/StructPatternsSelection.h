// The structural store as the recognizers get it: the difference patterns trained for one text type, with the code that
// they and the first-level patterns run.
#pragma once

#include "Patterns/Structural/StructPatternSet.h"
#include "Patterns/Structural/StructuralExpert.h"

namespace Kestrel {

class CStructPatternsSelection final : public CPatterns, public IStructuralExpert {
public:
    static constexpr PatternsKind Kind = PatternsKind::Structural;

    // Until it is initialized, it is bound to empty code.
    explicit CStructPatternsSelection(std::string name);
    CStructPatternsSelection(std::string name, CStructPatternSet patterns);

    const CStructPatternSet& GetPatternSet() const { return *patterns_; }

    StructuralPatternKind FindPattern(GridId grid) const override;
    void ApplyPattern(CRecVariant& variant, const CStructuralSubject& subject) const override;
    void SortLeaders(CRecResult& result, const CStructuralSubject& subject,
                     const std::optional<CStructuralSortHints>& hints) const override;
    std::optional<int> CompareGraphemes(GridId first, GridId second, const CStructuralSubject& subject) const override;
    std::optional<bool> CallPredicate(const CScriptProcedureName& name,
                                      const CStructuralSubject& subject) const override;
    std::optional<CFixedNumber> CallFunction(const CScriptProcedureName& name,
                                             const CStructuralSubject& subject) const override;
    std::optional<CFixedNumber> CallFunctionOfPieces(const CScriptProcedureName& name,
                                                     const CStructuralSubject& subject, const CRecognizerImage& left,
                                                     const CRecognizerImage& right) const override;

    PatternsKind GetKind() const override { return Kind; }
    CGridSet GetGraphemes() const override { return Code().GetGraphemes(); }
    void Initialize(CPatternsManager& manager, const CPatList* filter) override;
    void Load(Vsk::CArchive& archive, const CPatList* filter) override;
    void Save(Vsk::CArchive& archive) const override;
    // It shares all the patterns: those of graphemes that no classifier proposes are never asked for.
    std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const override;

private:
    std::shared_ptr<const CStructPatternSet> patterns_;

    const CStructCode& Code() const { return patterns_->GetCode(); }
    template <class Result, class... Images>
    std::optional<Result> Call(const CScriptProcedureName& name, const CStructuralSubject& subject,
                               const Images&... images) const;
};

} // namespace Kestrel
