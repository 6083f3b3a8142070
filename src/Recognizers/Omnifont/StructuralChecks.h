// Decides when the structural patterns are asked about a cell's result, and what their answer changes. Each check does
// nothing unless the request's mode asks for it, and a script that is missing or fails has no opinion.
#pragma once

#include "Images/Cell/RecognizerImage.h"
#include "Patterns/Structural/StructuralExpert.h"
#include "Recognizers/CellRequest.h"

namespace Kestrel {

class CStructuralChecks {
public:
    CStructuralChecks(const CRecognizerImage& image, const CCellRequest& request, CRecResult& result,
                      const CRecVariant& referenceVariant);

    // Orders two close leaders by their difference pattern.
    void SortLeaders();
    // Has the leader's pattern approve or reject it.
    void ApplyPatterns();
    // Whether the leader is two letters that touch.
    bool CheckMerge() const;
    bool CheckComma() const;
    bool CheckHelveticOne() const;
    // Turns an O into the letter or the digit of the OCR-B font.
    void CheckOcrBZeroO();

private:
    const CStructuralSubject subject_;
    const CCellRequest& request_;
    CRecResult& result_;
    const CRecVariant& reference_;

    bool Has(RecognizerMode mode) const { return request_.mode.Has(mode); }
    const IStructuralExpert& Expert() const;
    bool IsLeaderConfirmed() const;
    bool IsMergeSuspicious() const;
    bool IsApprovalSuspicious() const;
    bool IsWorthChecking(bool isSuspicious) const;
    // Returns whether the variant earned the approval bonus.
    bool Judge(int index);
    std::optional<bool> Ask(const CScriptProcedureName& name, std::optional<bool> onFailure) const;
};

// Whether the image is a stem on the right with a flag at its top left, and no foot.
bool IsHelveticOneShape(const CRLEImage& image);

} // namespace Kestrel
