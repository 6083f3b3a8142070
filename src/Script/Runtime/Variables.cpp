/*
 * Supplies what variables need to outlive the moment: copies of objects for their clones, and the
 * orderly end of a stack.
 */
#include "Script/Runtime/Variables.h"

#include "Script/Objects/DiffFeaturesVector.h"
#include "Script/Objects/StructFirstLevelDecision.h"

namespace Kestrel::Qel {

ContourPart CopyObject(const ContourPart& part)
{
    if (const auto* single = dynamic_cast<const CSingleContourPart*>(part.get()))
        return Vsk::MakeObject<CSingleContourPart>(*single);
    if (const auto* multiple = dynamic_cast<const CMultipleContourParts*>(part.get()))
        return Vsk::MakeObject<CMultipleContourParts>(*multiple);
    // A null, or a part of another class, is handed back as it is and not copied.
    return part;
}

RecognizerImage CopyObject(const RecognizerImage& image)
{
    return image ? image->Clone() : nullptr;
}

std::shared_ptr<CStructFirstLevelDecision> CopyBorrowed(const CStructFirstLevelDecision& decision)
{
    return std::make_shared<CStructFirstLevelDecision>(decision);
}

std::shared_ptr<CDiffFeaturesVector> CopyBorrowed(const CDiffFeaturesVector& pair)
{
    struct CCopy {
        CRecVariant first;
        CRecVariant second;
        CDiffFeaturesVector pair;
    };
    const auto copy = std::make_shared<CCopy>(CCopy{ pair.GetFirstVariant(), pair.GetSecondVariant(), pair });
    // The variants have their final addresses only now, inside the shared block, so the pair is
    // tied to them after the block is made.
    copy->pair.SetVariants(copy->first, copy->second);
    // The result points at the pair but owns the whole block, which keeps both variants alive with
    // it.
    return { copy, &copy->pair };
}

CInterpreterStack::~CInterpreterStack()
{
    // The vector holds bare pointers into the stack's memory, so nothing else would run these
    // destructors. The last variable goes first.
    std::for_each(variables_.rbegin(), variables_.rend(), std::destroy_at<CInterpreterVariableBase>);
}

} // namespace Kestrel::Qel
