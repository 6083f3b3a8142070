#include "Posture.h"

#include "Trust.h"

namespace Kestrel {
namespace {

// Reads no more than a few lines, and passes no tips on.
class CSample final : public IRecognizerCallback {
public:
    CSample(std::span<const CPageBlock> blocks, IRecognizerCallback& callback) : blocks_(blocks), callback_(callback) {}

    bool OnProgress(RecognitionStage stage, int percent, int blockIndex, const CRect& line) override
    {
        constexpr int EnoughCharacters = 300;
        return callback_.OnProgress(stage, percent, blockIndex, line)
               && CountCharacters(blocks_).read < EnoughCharacters;
    }

private:
    std::span<const CPageBlock> blocks_;
    IRecognizerCallback& callback_;
};

double TrustedShareOfText(std::span<const CPageBlock> blocks)
{
    const auto [read, trusted] = CountCharacters(blocks);
    return read > 0 ? double(trusted) / read : 0;
}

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

std::vector<CWay> ChooseWays(PIX* picture, const CPageLayout& layout, CPageScript script)
{
    const CWay left{ Posture::OnItsSide, 1 }, around{ Posture::UpsideDown, 2 }, right{ Posture::OnItsSide, 3 };
    // Squares line up either way.
    if (script.lettering == Lettering::Ideographic)
        return { left, around, right };
    const auto [upright, sideways] = layout.PrintedLetters();
    if (sideways > upright)
        return { left, right };
    return IsFaint(picture) ? std::vector{ around, CWay{ Posture::Mirrored, 0, 0.2 } } : std::vector{ around };
}

} // namespace

Posture FindPosture(PIX* picture, const CPageLayout& layout, CPageScript script, IRecognizerSession& session,
                    const CRecognizerParams& params, IRecognizerCallback& callback)
{
    constexpr int MinLetters = 30;
    constexpr double MinGain = 1.25;
    if (CountPrint(layout) < MinLetters || GetTrustedShare(layout) >= GoodTrustedShare)
        return Posture::Upright;

    CRecognizerParams trial = params;
    trial.flags.Set(ParamsFlag::FastMode);
    trial.flags.Clear(ParamsFlag::TrainUserPatterns);
    const int paramsId = session.RegisterParams(trial);
    // A single good word says little for a page of which nothing else was read.
    const double share = std::min(TrustedShareOfText(layout.Blocks()), GetTrustedShare(layout));
    double bestShare = MinGain * share;
    Posture posture = Posture::Upright;
    for (const CWay& way : ChooseWays(picture, layout, script)) {
        const CPix turned = Own(way.quarters > 0 ? pixRotateOrth(picture, way.quarters) : pixFlipLR(nullptr, picture));
        CPageLayout trialLayout(turned.get(), layout.Resolution(), script);
        trialLayout.SetParams(paramsId, paramsId);
        CSample sample(trialLayout.Blocks(), callback);
        if (!trialLayout.Blocks().empty())
            session.RecognizePage(trialLayout.Blocks(), &sample);
        const double trialShare = TrustedShareOfText(trialLayout.Blocks());
        if (trialShare > std::max(bestShare, way.minShare)) {
            bestShare = trialShare;
            posture = way.posture;
        }
    }
    session.ReleaseParams(paramsId);
    return posture;
}

} // namespace Kestrel
