/*
 * Answers questions about a cell by looking up a pattern or script procedure and running it on an
 * analysis of that cell. The pattern set is shared and constant: Initialize and Load put a new set
 * in its place instead of changing it, so copies made by CreateSubset keep the set they had.
 * Initialize has to come before Load, because it binds an empty set to the manager's code, and a
 * file is accepted only if it matches the code of the set.
 */
#include "Patterns/Structural/StructPatternsSelection.h"

#include "Patterns/Stores/PatternsManager.h"
#include "Patterns/Structural/CellAnalysis.h"
#include "Patterns/Structural/StructDiffSorter.h"
#include "Script/Objects/DiffFeaturesVector.h"
#include "Script/Runtime/CallProcedure.h"

namespace Kestrel {

CStructPatternsSelection::CStructPatternsSelection(std::string name)
    : CStructPatternsSelection(name, CStructPatternSet(std::make_shared<CStructCode>(name)))
{
}

CStructPatternsSelection::CStructPatternsSelection(std::string name, CStructPatternSet patterns)
    : CPatterns(std::move(name)), patterns_(std::make_shared<CStructPatternSet>(std::move(patterns)))
{
}

StructuralPatternKind CStructPatternsSelection::FindPattern(GridId grid) const
{
    const CStructPattern* const pattern = Code().FindPattern(CPatId(grid));
    if (pattern == nullptr)
        return StructuralPatternKind::None;
    // The caller learns here whether a run could do more than approve, and can spare itself a
    // pattern whose approval it has no use for.
    return pattern->mayReject ? StructuralPatternKind::MayReject : StructuralPatternKind::ApprovesOnly;
}

void CStructPatternsSelection::ApplyPattern(CRecVariant& variant, const CStructuralSubject& subject) const
{
    const CStructPattern* const pattern = Code().FindPattern(CPatId(variant.grid));
    VSK_ASSERT(pattern != nullptr);
    // The temporary analysis lives until the end of this statement, so its context stays valid for
    // the whole run of the script.
    pattern->Apply(variant, CCellAnalysis(subject, Name()).Context());
}

void CStructPatternsSelection::SortLeaders(CRecResult& result, const CStructuralSubject& subject,
                                           const std::optional<CStructuralSortHints>& hints) const
{
    CStructDiffSorter(result, *patterns_, subject, Name(), hints).Sort();
}

std::optional<int> CStructPatternsSelection::CompareGraphemes(GridId first, GridId second,
                                                              const CStructuralSubject& subject) const
{
    // Patterns are stored with the smaller grapheme first, so the pair is put in that order for
    // both the lookup and the features. The two graphemes must differ, since Find asserts that the
    // first is smaller.
    CRecVariant smaller(std::min(first, second));
    CRecVariant greater(std::max(first, second));
    const CStructDiffPattern* const pattern = patterns_->Find(smaller.grid, greater.grid);
    if (pattern == nullptr)
        return std::nullopt;
    CCellAnalysis analysis(subject, Name());
    CDiffFeaturesVector features(smaller, greater, analysis.Context());
    const std::optional<int> score = pattern->Evaluate(features);
    // The score speaks for the smaller grapheme, so it changes sign when the caller named the
    // greater one first: for (9,5) the pattern (5,9) is evaluated, and its 30 comes back as -30.
    // An undecided score stays empty.
    return score && first > second ? -*score : score;
}

template <class Result, class... Images>
std::optional<Result> CStructPatternsSelection::Call(const CScriptProcedureName& name,
                                                     const CStructuralSubject& subject, const Images&... images) const
{
    const Qel::CModule* const module = Code().GetAssembly().FindModule(name.module);
    const std::optional<int> procedure = module ? module->FindProcedure(name.procedure) : std::nullopt;
    if (!procedure)
        return std::nullopt;
    // The signature is built from the arguments: the context, then one parameter for each image.
    // Without images it is the context alone. The script receives clones, not the caller's images.
    return Qel::CallProcedure<Result(Qel::CalligraphContext, decltype(images.Clone())...)>(
        *module, *procedure, CCellAnalysis(subject, Name()).Context(), images.Clone()...);
}

std::optional<bool> CStructPatternsSelection::CallPredicate(const CScriptProcedureName& name,
                                                            const CStructuralSubject& subject) const
{
    return Call<Qel::Boolean>(name, subject);
}

std::optional<CFixedNumber> CStructPatternsSelection::CallFunction(const CScriptProcedureName& name,
                                                                   const CStructuralSubject& subject) const
{
    return Call<Qel::Number>(name, subject);
}

std::optional<CFixedNumber> CStructPatternsSelection::CallFunctionOfPieces(const CScriptProcedureName& name,
                                                                           const CStructuralSubject& subject,
                                                                           const CRecognizerImage& left,
                                                                           const CRecognizerImage& right) const
{
    // The whole image goes first and the pieces follow, so the procedure must take a context and
    // three images in this order.
    return Call<Qel::Number>(name, subject, subject.image, left, right);
}

void CStructPatternsSelection::Initialize(CPatternsManager& manager, const CPatList*)
{
    // The new set has no patterns, so whatever was loaded before is dropped here.
    patterns_ = std::make_shared<CStructPatternSet>(manager.Share<CStructCode>(Name()));
}

void CStructPatternsSelection::Load(Vsk::CArchive& archive, const CPatList*)
{
    // The copy is made for the code it is bound to, against which Load checks the file. The member
    // changes after loading has succeeded, so an exception leaves the old set in use.
    const auto loaded = std::make_shared<CStructPatternSet>(*patterns_);
    loaded->Load(archive);
    patterns_ = loaded;
}

void CStructPatternsSelection::Save(Vsk::CArchive& archive) const
{
    patterns_->Save(archive);
}

std::unique_ptr<CPatterns> CStructPatternsSelection::CreateSubset(const CPatList*) const
{
    return std::make_unique<CStructPatternsSelection>(*this);
}

} // namespace Kestrel
