/*
 * Estimates how well a page can be read by trying a few of its lines. ChooseLines copies the
 * blocks and thins out their lines, so the layout itself stays as it was. ReadSample has the
 * copies read under parameters of their own, while CSample watches the same blocks fill and ends
 * the reading early.
 */
#include "Sampling.h"

#include "Trust.h"

namespace Kestrel {
namespace {

// Passes no tips on.
class CSample final : public IRecognizerCallback {
public:
    CSample(std::span<const CPageBlock> blocks, IRecognizerCallback& callback) : blocks_(blocks), callback_(callback) {}

    bool OnProgress(RecognitionStage stage, int percent, int blockIndex, const CRect& line) override
    {
        constexpr int EnoughCharacters = 150;
        constexpr int EnoughOfRubbish = 50; // which is the slowest of all to read
        constexpr double MinTrustedShare = 0.1;
        const auto [read, trusted] = CountCharacters(blocks_);
        // The caller's callback is asked first and can stop the reading too. With 50 characters
        // read, 4 trusted ones end it, as 4 is less than 5; with 5 trusted it goes on to 150.
        return callback_.OnProgress(stage, percent, blockIndex, line)
               && read < (trusted < MinTrustedShare * read ? EnoughOfRubbish : EnoughCharacters);
    }

private:
    std::span<const CPageBlock> blocks_;
    IRecognizerCallback& callback_;
};

std::vector<CPageBlock> ChooseLines(std::span<const CPageBlock> blocks)
{
    constexpr int LineCount = 8;
    int total = 0;
    for (const CPageBlock& block : blocks)
        total += int(block.lines.size());
    std::vector<CPageBlock> sample;
    int index = 0;
    for (const CPageBlock& block : blocks) {
        CPageBlock part = block;
        std::erase_if(part.lines, [&](const CBlockLine&) {
            const int place = index++;
            // Keeps a line only where the scaled place reaches a new whole number, which happens
            // eight times. Of 20 lines, those at 2, 4, 7, 9, 12, 14, 17 and 19 remain. The index
            // runs on across blocks, so long blocks give more lines.
            return total > LineCount && place * LineCount / total == (place + 1) * LineCount / total;
        });
        part.dropCaps.clear();
        if (!part.lines.empty())
            sample.push_back(std::move(part));
    }
    return sample;
}

} // namespace

double ReadSample(const CPageLayout& layout, IRecognizerSession& session, const CRecognizerParams& params,
                  IRecognizerCallback& callback)
{
    std::vector<CPageBlock> blocks = ChooseLines(layout.Blocks());
    if (blocks.empty())
        return 0;
    CRecognizerParams trial = params;
    trial.flags.Set(ParamsFlag::FastMode);
    trial.flags.Clear(ParamsFlag::TrainUserPatterns);
    // What is learned from rubbish would spoil the page.
    trial.processingFlags.Set(ProcessingFlag::NoUserPatternCache);
    const int paramsId = session.RegisterParams(trial);
    for (CPageBlock& block : blocks)
        block.paramsId = paramsId;
    CSample sample(blocks, callback);
    session.RecognizePage(blocks, &sample);
    session.ReleaseParams(paramsId);
    // A reading that was cut short is judged by what it had read so far.
    return GetTrustedShare(blocks);
}

} // namespace Kestrel
