#include "Posture.h"

#include "Trust.h"

namespace Kestrel {
namespace {

struct CWay {
    Posture posture;
    int quarters;          // by which the picture is turned; none for the other side of the page
    double minShare = 0.4; // of the text that must be trusted
};

// Print that shows through from the other side is never dark.
bool IsFaint(PIX* picture)
{
    constexpr double MostDirt = 0.02;
    constexpr int Sampling = 7;
    const CPix gray = Own(pixConvertTo8(picture, 0));
    return 2 * FindShade(gray, nullptr, MostDirt, Sampling) > FindShade(gray, nullptr, 0.5, Sampling);
}

std::vector<CWay> ChooseWays(PIX* picture, const CPageLayout& layout)
{
    const CWay left{ Posture::OnItsSide, 1 }, around{ Posture::UpsideDown, 2 }, right{ Posture::OnItsSide, 3 };
    // Squares line up either way.
    if (layout.Script().lettering == Lettering::Ideographic)
        return { left, around, right };
    const auto [upright, sideways] = layout.PrintedLetters();
    if (sideways > upright)
        return { left, right };
    return IsFaint(picture) ? std::vector{ around, CWay{ Posture::Mirrored, 0, 0.2 } } : std::vector{ around };
}

} // namespace

Posture FindPosture(PIX* picture, const CPageLayout& layout, const std::function<double(PIX*)>& readSample)
{
    constexpr int MinLetters = 30;
    constexpr double MinGain = 1.25;
    if (CountPrint(layout) < MinLetters || GetTrustedShare(layout) >= GoodTrustedShare)
        return Posture::Upright;

    // A single good word says little for a page of which nothing else was read.
    const double share = std::min(GetTrustedShare(layout.Blocks()), GetTrustedShare(layout));
    double bestShare = MinGain * share;
    Posture posture = Posture::Upright;
    for (const CWay& way : ChooseWays(picture, layout)) {
        const CPix turned = Own(way.quarters > 0 ? pixRotateOrth(picture, way.quarters) : pixFlipLR(nullptr, picture));
        const double trialShare = readSample(turned.get());
        if (trialShare > std::max(bestShare, way.minShare)) {
            bestShare = trialShare;
            posture = way.posture;
        }
    }
    return posture;
}

} // namespace Kestrel
