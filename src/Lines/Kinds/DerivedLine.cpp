/*
 * Sets up a line for one piece of another line by carrying over its base lines and space
 * thresholds, corrected for the new image's position and stroke offset.
 */
#include "Lines/Kinds/DerivedLine.h"

namespace Kestrel {

CDerivedLine::CDerivedLine(CRLEImage image, const CLineParams& params, const CFragmentImageInfo& source)
    : CTypesetLine(std::move(image), params, source.line->TopLevelImage()), source_(source)
{
    const CLine& line = SourceLine();
    VSK_ASSERT(!line.Params().textType.Has(TextType::Italic));
    ErasedRules() = line.ErasedRules();

    const int thinning = params.strokeOffset - line.Params().strokeOffset;
    const int shift = line.Params().top - params.top - thinning;
    const auto [first, second] = line.BaseLines();
    baseLines_ = { (source.isOnSecondBaseLine ? second : first) + shift, second + shift };

    // Keeps 0 <= lower <= upper: thresholds 1 and 3 with a thinning of -4 both become 0.
    const int lower = std::max(0, line.SpaceThresholds().lower + thinning);
    const std::optional<int> meanSpace = line.MeanSpaceWidth();
    SetSpaceThresholds({ .upper = std::max(line.SpaceThresholds().upper + thinning, lower), .lower = lower },
                       meanSpace ? std::optional(*meanSpace + thinning) : std::nullopt);
}

CLineParams CDerivedLine::GetPieceParams(const CFragmentImageInfo& source)
{
    CLineParams params = source.line->Params();
    params.MoveImage(source.offset);
    params.flags.Clear(LineFlag::WholeLine).Set(LineFlag::JoinsNext, source.Piece().joinsNext);
    params.textType.Clear(TextType::FixedPitch);
    return params;
}

} // namespace Kestrel
