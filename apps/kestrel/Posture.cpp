#include "Posture.h"

#include "Trust.h"

namespace Kestrel {
namespace {

struct CWay {
    int quarters;          // by which the picture is turned; none for the other side of the page
    const char* fault;     // of a page that reads better so; none if that is just its empty back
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
    constexpr const char* OnItsSide = "the page lies on its side";
    const CWay left{ 1, OnItsSide }, around{ 2, "the page is upside down" }, right{ 3, OnItsSide };
    // Squares line up either way.
    if (layout.Script().lettering == Lettering::Ideographic)
        return { left, around, right };
    const auto [upright, sideways] = layout.PrintedLetters();
    if (sideways > upright)
        return { left, right };
    return IsFaint(picture) ? std::vector{ around, CWay{ 0, nullptr, 0.2 } } : std::vector{ around };
}

} // namespace

bool ShowsPrint(PIX* picture, const CPageLayout& layout, const std::function<double(PIX*)>& readSample)
{
    constexpr int MinLetters = 30;
    constexpr double MinGain = 1.25;
    if (CountPrint(layout) < MinLetters || GetTrustedShareOfPrint(layout) >= GoodTrustedShare)
        return true;
    // A single good word says little for a page of which nothing else was read.
    double bestShare =
        MinGain * std::min(CountCharacters(layout.Blocks()).TrustedShare(), GetTrustedShareOfPrint(layout));
    std::optional<CWay> best;
    for (const CWay& way : ChooseWays(picture, layout)) {
        const CPix turned = Own(way.quarters > 0 ? pixRotateOrth(picture, way.quarters) : pixFlipLR(nullptr, picture));
        const double share = readSample(turned.get());
        if (share > std::max(bestShare, way.minShare)) {
            bestShare = share;
            best = way;
        }
    }
    if (best && best->fault)
        throw std::runtime_error(best->fault);
    return !best;
}

} // namespace Kestrel
