/*
 * Finds the spaces in a line of boxed digits. FindSpaces fixes the pitch from the ink widths
 * first, since its limits scale with it, then sorts the gaps by width and takes back spaces that
 * only part a digit from its box.
 */
#include "Lines/Kinds/IndexLine.h"

namespace Kestrel {

CIndexLine::CIndexLine(CRLEImage image, const CLineParams& params, Vsk::CPtr<CTopLevelLineImage> topLevelImage)
    : CRasterLine(std::move(image), params, std::move(topLevelImage))
{
    VSK_ASSERT(params.textType.Has(TextType::Index));
}

bool CIndexLine::FindSpaces()
{
    pitch_ = EstimatePitch();
    const int pitch = EffectivePitch();
    ClassifyGaps(3 * pitch / 4, pitch / 6);
    ComputeMeanSpaceWidth();
    // With a pitch of 40, gaps over 30 became spaces; one under 50 turns back if a stroke of at
    // most 13 columns adjoins it.
    for (int index = 1; index < LastGap(); ++index) {
        CGap& gap = gapFinder_.Gaps()[index];
        if (gap.kind == GapKind::Space && gap.Width() < 5 * pitch / 4
            && (IsBesideBoxBorder(index, -1) || IsBesideBoxBorder(index, 1)))
            gap.SetKind(GapKind::Letter);
    }
    return true;
}

std::optional<int> CIndexLine::EstimatePitch() const
{
    int sum = 0;
    int count = 0;
    int left = Gaps().front().end;
    for (int index = 1; index <= LastGap(); ++index) {
        const CGap& gap = Gaps()[index];
        // A crack leaves `left` in place, so the ink on both sides is measured as one digit.
        if (index < LastGap() && IsCrack(gap))
            continue;
        if (const int width = gap.start - std::exchange(left, gap.end); width >= MinCell() && width <= MaxCell()) {
            sum += width;
            ++count;
        }
    }
    return count > 0 ? std::optional(Vsk::RoundDivide(sum, count)) : std::nullopt;
}

// Whether the ink on one side of a gap is a thin stroke that is no part of the digit beyond it.
bool CIndexLine::IsBesideBoxBorder(int gap, int direction) const
{
    const auto inkBeyond = [&](int index) {
        const int left = std::min(index, index + direction);
        return Gaps()[left + 1].start - Gaps()[left].end;
    };
    const int next = gap + direction;
    // The margins are never Narrow, so the kind test also keeps inkBeyond from reading outside the
    // gaps.
    return inkBeyond(gap) <= EffectivePitch() / 3
           && (Gaps()[next].kind != GapKind::Narrow || inkBeyond(next) >= 4 * EffectivePitch() / 5);
}

} // namespace Kestrel
