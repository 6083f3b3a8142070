#include "Lines/Kinds/TypesetLine.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Lines/Spaces/SpaceThresholdFinder.h"
#include "Lines/Spaces/SpacingAnalyzer.h"

namespace Kestrel {

CTypesetLine::CTypesetLine(CRLEImage image, const CLineParams& params, Vsk::CPtr<CTopLevelLineImage> topLevelImage)
    : CRasterLine(std::move(image), params, std::move(topLevelImage))
{
    VSK_ASSERT(!params.textType.Has(TextType::FixedPitch));
}

bool CTypesetLine::FindSpaces()
{
    CSpaceThresholds thresholds = CreateThresholdFinder().Find().value();
    // In a mere piece of dot-matrix print, the gaps between the dots would pass for the letter gaps.
    if (params_.textType.Has(TextType::Printer) && !params_.flags.Has(LineFlag::WholeLine)
        && CurrentParams().params.textStyle == TextStyle::Matrix)
        thresholds.upper = std::max(thresholds.upper, XHeight() / 2);
    SetSpaceThresholds(thresholds, std::nullopt);

    ClassifyGaps(thresholds.upper, GetNarrowGapLimit(thresholds.upper));
    DemoteNarrowSpaces();
    PromoteIsolatedGaps();
    ApplyLetterSpacing(thresholds);
    ComputeMeanSpaceWidth();
    return true;
}

CSpaceThresholdFinder CTypesetLine::CreateThresholdFinder() const
{
    return { params_, gapFinder_, 0, LastGap(), Leaders() };
}

void CTypesetLine::ApplyLetterSpacing(CSpaceThresholds thresholds)
{
    if (!params_.textType.Has(TextType::NoSpacingRules))
        CSpacingAnalyzer(gapFinder_, CutFinder().RawProfiles(), params_, thresholds).Run();
}

// A narrow space that hardly exceeds the letter gap next to it is a letter gap too.
void CTypesetLine::DemoteNarrowSpaces()
{
    const int narrowSpace = 3 * XHeight() / 5;
    const auto letterGapWidth = [&](int index) {
        const int width = index > 0 && index < LastGap() ? gapFinder_.GetGapWidth(index) : 0;
        return width <= SpaceThresholds().upper ? width : 0;
    };
    for (int index = 1; index < LastGap(); ++index) {
        CGap& gap = gapFinder_.Gaps()[index];
        const int width = gapFinder_.GetGapWidth(index);
        if (gap.kind == GapKind::Space && width <= narrowSpace
            && 3 * std::max(letterGapWidth(index - 1), letterGapWidth(index + 1)) >= 2 * width)
            gap.SetKind(GapKind::Letter);
    }
}

// A gap that is far wider than both its neighbours, and about the widest of the line, is a space.
void CTypesetLine::PromoteIsolatedGaps()
{
    int widest = 0;
    for (int index = 1; index < LastGap(); ++index)
        widest = std::max(widest, Gaps()[index].Width());
    for (int index = 2; index + 1 < LastGap(); ++index) {
        CGap& gap = gapFinder_.Gaps()[index];
        const auto [narrower, wider] = std::minmax({ Gaps()[index - 1].Width(), Gaps()[index + 1].Width() });
        const int width = gap.Width();
        if (gap.kind != GapKind::Space && gap.allowsPossibleSpace && narrower > 1 && 20 * width >= 7 * XHeight()
            && 7 * width >= 20 * wider && gap.narrowestPassage < XHeight() && 2 * widest < 3 * width)
            gap.SetKind(GapKind::Space);
    }
}

} // namespace Kestrel
