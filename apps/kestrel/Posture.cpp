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

std::vector<int> ChooseTurns(const CPageLayout& layout, CPageScript script)
{
    // Squares line up either way.
    if (script.lettering == Lettering::Ideographic)
        return { 1, 2, 3 };
    const auto [upright, sideways] = layout.PrintedLetters();
    return sideways > upright ? std::vector{ 1, 3 } : std::vector{ 2 };
}

} // namespace

Posture FindPosture(PIX* picture, const CPageLayout& layout, CPageScript script, IRecognizerSession& session,
                    const CRecognizerParams& params, IRecognizerCallback& callback)
{
    constexpr int MinLetters = 30;
    constexpr double MinShare = 0.4;
    constexpr double MinGain = 1.25;
    if (CountPrint(layout) < MinLetters || GetTrustedShare(layout) >= GoodTrustedShare)
        return Posture::Upright;

    CRecognizerParams trial = params;
    trial.flags.Set(ParamsFlag::FastMode);
    trial.flags.Clear(ParamsFlag::TrainUserPatterns);
    const int paramsId = session.RegisterParams(trial);
    // A single good word says little for a page of which nothing else was read.
    const double share = std::min(TrustedShareOfText(layout.Blocks()), GetTrustedShare(layout));
    double bestShare = std::max(MinShare, MinGain * share);
    Posture posture = Posture::Upright;
    for (const int quarters : ChooseTurns(layout, script)) {
        CPageLayout turned(Own(pixRotateOrth(picture, quarters)).get(), layout.Resolution(), script);
        turned.SetParams(paramsId, paramsId);
        CSample sample(turned.Blocks(), callback);
        if (!turned.Blocks().empty())
            session.RecognizePage(turned.Blocks(), &sample);
        if (const double turnedShare = TrustedShareOfText(turned.Blocks()); turnedShare > bestShare) {
            bestShare = turnedShare;
            posture = quarters == 2 ? Posture::UpsideDown : Posture::OnItsSide;
        }
    }
    session.ReleaseParams(paramsId);
    return posture;
}

} // namespace Kestrel
