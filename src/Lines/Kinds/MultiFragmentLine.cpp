/*
 * Prepares a piece of a line to be read again, and settles whether the result still counts as
 * derived. The public constructors that break or retype the piece adjust its parameters first and
 * then delegate to the one taking an image. FindSpaces makes no inner gap a space by width.
 */
#include "Lines/Kinds/MultiFragmentLine.h"

#include "Lines/Graph/FragmentImageInfo.h"

namespace Kestrel {

CMultiFragmentLine::CMultiFragmentLine(CRLEImage image, const CLineParams& params, const CFragmentImageInfo& source)
    : CDerivedLine(std::move(image), params, source)
{
    allowsBold_ = false;
}

CMultiFragmentLine::CMultiFragmentLine(const CFragmentImageInfo& source, std::span<const int> forcedBreaks,
                                       bool mayBecomeBase)
    : CMultiFragmentLine(source.image, GetBrokenPieceParams(source, mayBecomeBase), source)
{
    forcedBreaks_.assign(forcedBreaks.begin(), forcedBreaks.end());
}

CMultiFragmentLine::CMultiFragmentLine(const CFragmentImageInfo& source, TextTypes extraTypes)
    : CMultiFragmentLine(source.image, GetRetypedPieceParams(source, extraTypes), source)
{
}

CLineParams CMultiFragmentLine::GetBrokenPieceParams(const CFragmentImageInfo& source, bool mayBecomeBase)
{
    CLineParams params = GetPieceParams(source);
    const bool isUntouched = params.flags.Has(LineFlag::Derived) && !params.flags.Has(LineFlag::Retouched);
    // Derived is cleared only when the caller allows it and the flags show Derived without
    // Retouched; in all other cases it is set, even if it was absent.
    params.flags.Set(LineFlag::Derived, !(mayBecomeBase && isUntouched));
    return params;
}

CLineParams CMultiFragmentLine::GetRetypedPieceParams(const CFragmentImageInfo& source, TextTypes extraTypes)
{
    CLineParams params = GetPieceParams(source);
    params.textType |= extraTypes;
    // More text types alone do not make a line derived; only retouched ink does.
    params.flags.Set(LineFlag::Derived, params.flags.Has(LineFlag::Retouched));
    return params;
}

bool CMultiFragmentLine::FindSpaces()
{
    ClassifyGaps(MaxRLEImageSide, GetNarrowGapLimit(MaxRLEImageSide));
    ApplyLetterSpacing({ .upper = MaxRLEImageSide, .lower = SpaceThresholds().lower });
    return true;
}

} // namespace Kestrel
