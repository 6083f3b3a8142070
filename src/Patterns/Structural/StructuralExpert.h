// The second opinion of the structural patterns, which judge a character by its strokes, holes and ends. Whatever the
// patterns do not cover they have no opinion on, and the recognizers then leave their result as it is.
#pragma once

#include "Graphemes/Results/RecResult.h"
#include "Images/Geometry/FixedNumber.h"

#include <optional>
#include <string_view>

namespace Kestrel {

class CContourPatterns;
class COmnifontPatterns;
class CRasterPatterns;
class CRecognizerImage;

// What a pattern may look at.
struct CStructuralSubject {
    const CRecognizerImage& image;
    const CRasterPatterns* rasterPatterns;
    const COmnifontPatterns* omnifontPatterns;
    const CContourPatterns* contourPatterns;
};

// With these the sorting of the leaders spares itself the pairs that are beyond doubt.
struct CStructuralSortHints {
    bool isCutThroughInk = false;
    bool hasInnerGap = false;
    // What the cache or the text layer reads with some confidence, or NoGrid.
    GridId referenceGrapheme = NoGrid;
};

enum class StructuralPatternKind { None, ApprovesOnly, MayReject };

struct CScriptProcedureName {
    std::u16string_view module;
    std::u16string_view procedure;
};

// A script that fails throws a Vsk::CException.
class IStructuralExpert {
public:
    virtual StructuralPatternKind FindPattern(GridId grid) const = 0;
    // Gives a variant whose grapheme has a pattern its verdict, unless it has one already.
    virtual void ApplyPattern(CRecVariant& variant, const CStructuralSubject& subject) const = 0;
    // Reorders the leading variants by the difference patterns between them.
    virtual void SortLeaders(CRecResult& result, const CStructuralSubject& subject,
                             const std::optional<CStructuralSortHints>& hints) const = 0;
    // The score of the difference pattern of two graphemes, positive for the first. Nothing when it does not decide.
    virtual std::optional<int> CompareGraphemes(GridId first, GridId second,
                                                const CStructuralSubject& subject) const = 0;

    // Nothing when there is no such procedure.
    virtual std::optional<bool> CallPredicate(const CScriptProcedureName& name,
                                              const CStructuralSubject& subject) const = 0;
    virtual std::optional<CFixedNumber> CallFunction(const CScriptProcedureName& name,
                                                     const CStructuralSubject& subject) const = 0;
    // The same for a function that looks at the subject's two pieces as well.
    virtual std::optional<CFixedNumber> CallFunctionOfPieces(const CScriptProcedureName& name,
                                                             const CStructuralSubject& subject,
                                                             const CRecognizerImage& left,
                                                             const CRecognizerImage& right) const = 0;

protected:
    ~IStructuralExpert() = default;
};

} // namespace Kestrel
