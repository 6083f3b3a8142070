/*
 * Assembles the groups of rows into two function sets, a general and an alternative one, which
 * differ only in their id. Each set is built on the first call to its getter and kept, so later
 * calls return the same object.
 */
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

namespace {

// The array of groups ends with this call, so the set cannot rely on it afterwards.
CFunctionSet MakeFunctionSet(std::uint32_t id)
{
    // clang-format off
    const CFunctionGroup groups[] = {
        GetConstructFunctions(),
        GetLogicFunctions(),
        GetIntegerFunctions(),
        GetNumberFunctions(),
        GetAngleFunctions(),
        GetCoordinateFunctions(),
        GetPointFunctions(),
        GetRectFunctions(),
        GetSegmentFunctions(),
        GetLineFunctions(),
        GetContourPixelFunctions(),
        GetContourPartFunctions(),
        GetContourMeasureFunctions(),
        GetImageFunctions(),
        GetStickFunctions(),
        GetArcFunctions(),
        GetContextFunctions(),
        GetVerdictFunctions(),
    };
    // clang-format on
    return { id, groups };
}

} // namespace

const CFunctionSet& GetGeneralFunctionSet()
{
    // If building the set throws, the next call tries again.
    static const CFunctionSet functions = MakeFunctionSet(CFunctionSet::GeneralId);
    return functions;
}

const CFunctionSet& GetAlternativeFunctionSet()
{
    static const CFunctionSet functions = MakeFunctionSet(CFunctionSet::AlternativeId);
    return functions;
}

} // namespace Kestrel::Qel
