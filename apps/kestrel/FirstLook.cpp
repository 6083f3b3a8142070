/*
 * Spends little time on print before deciding how to read it. Both functions hand the session a
 * CLookout, which stands between it and the caller's callback and stops the recognition when a
 * test on the characters read so far is met. ReadSample works on copies of a few lines and returns
 * just the counts, while RecognizeOrSkim fills the caller's own blocks and may read them up to
 * three times.
 */
#include "FirstLook.h"

#include <functional>

namespace Kestrel {
namespace {

// Stops the recognition once enough has been seen.
class CLookout final : public IRecognizerCallback {
public:
    using CTest = std::function<bool(RecognitionStage)>;

    CLookout(IRecognizerCallback& callback, bool passesTips, CTest hasSeenEnough)
        : callback_(callback), passesTips_(passesTips), hasSeenEnough_(std::move(hasSeenEnough))
    {
    }

    bool HasStopped() const { return hasStopped_; }

    bool OnProgress(RecognitionStage stage, int percent, int blockIndex, const CRect& line) override
    {
        // A stop by the caller leaves hasStopped_ false. RecognizeOrSkim needs this to tell it
        // from a stop by the test.
        if (!callback_.OnProgress(stage, percent, blockIndex, line))
            return false;
        hasStopped_ = hasSeenEnough_(stage);
        return !hasStopped_;
    }

    void OnTip(Tip tip, const std::string& text, int blockIndex) override
    {
        if (passesTips_)
            callback_.OnTip(tip, text, blockIndex);
    }

private:
    IRecognizerCallback& callback_;
    bool passesTips_;
    CTest hasSeenEnough_;
    bool hasStopped_ = false;
};

// Picks at most eight lines, spread evenly, as copies that leave the layout unchanged. The index
// runs on from block to block. Of 20 lines a place is kept where place * 8 / 20 grows with the
// next place: first at 2, where it goes from 0 to 1, then at 4, 7, 9, 12, 14, 17 and 19. Eight
// lines or fewer are all kept.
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
            return total > LineCount && place * LineCount / total == (place + 1) * LineCount / total;
        });
        part.dropCaps.clear();
        if (!part.lines.empty())
            sample.push_back(std::move(part));
    }
    return sample;
}

} // namespace

CCharacterCounts ReadSample(const CPageLayout& layout, IRecognizerSession& session, const CRecognizerParams& params,
                            IRecognizerCallback& callback)
{
    constexpr int EnoughCharacters = 150;
    constexpr int EnoughOfRubbish = 50; // which is the slowest of all to read
    constexpr double MinTrustedShare = 0.1;
    std::vector<CPageBlock> blocks = ChooseLines(layout.Blocks());
    if (blocks.empty())
        return {};

    // The changes are made to a copy, registered under an id of its own that is released after the
    // reading.
    CRecognizerParams trial = params;
    trial.flags.Set(ParamsFlag::FastMode);
    trial.flags.Clear(ParamsFlag::TrainUserPatterns);
    // What is learned from rubbish would spoil the page.
    trial.processingFlags.Set(ProcessingFlag::NoUserPatternCache);
    const int paramsId = session.RegisterParams(trial);
    for (CPageBlock& block : blocks)
        block.paramsId = paramsId;
    // With 60 characters read, a trusted share of 0.05 ends the sample, while a share of 0.5 lets
    // it go on to 150. Tips are held back, since they would speak of a few lines in fast mode and
    // not of the page.
    CLookout lookout(callback, false, [&](RecognitionStage) {
        const CCharacterCounts counts = CountCharacters(blocks);
        return counts.read >= (counts.TrustedShare() < MinTrustedShare ? EnoughOfRubbish : EnoughCharacters);
    });
    session.RecognizePage(blocks, &lookout);
    session.ReleaseParams(paramsId);
    return CountCharacters(blocks);
}

bool RecognizeOrSkim(IRecognizerSession& session, const CRecognizerParams& params, int paramsId,
                     std::span<CPageBlock> blocks, const CTextLayer* layer, IRecognizerCallback& callback)
{
    constexpr int CharactersToJudge = 200;
    const auto recognize = [&](IRecognizerCallback& listener) {
        return !session.RecognizePage(blocks, &listener, layer).Has(PageFlag::Stopped);
    };
    // The judgement is made once, at the first call in the Recognition stage with 200 characters
    // or more. If it finds hope, the reading runs to its end.
    bool isJudged = false;
    CLookout lookout(callback, true, [&](RecognitionStage stage) {
        if (isJudged || stage != RecognitionStage::Recognition || CountCharacters(blocks).read < CharactersToJudge)
            return false;
        isJudged = true;
        return IsHopeless(blocks);
    });
    // Returns true for a finished reading and false for a stop by the caller. Just a stop by the
    // lookout goes on to the fast mode.
    if (const bool isComplete = recognize(lookout); isComplete || !lookout.HasStopped())
        return isComplete;

    // Blocks with other parameters keep them, and the given id is put back after the fast reading
    // even if that was stopped, because the caller's blocks must not keep a released id.
    const auto replaceParams = [&](int from, int to) {
        for (CPageBlock& block : blocks)
            if (block.paramsId == from)
                block.paramsId = to;
    };
    CRecognizerParams fast = params;
    fast.flags.Set(ParamsFlag::FastMode);
    const int fastId = session.RegisterParams(fast);
    replaceParams(paramsId, fastId);
    const bool isComplete = recognize(callback);
    replaceParams(fastId, paramsId);
    session.ReleaseParams(fastId);
    const bool wasAlreadyFast = fastId == paramsId;
    // The full reading is repeated only if the fast one ended, there is no text layer, the given
    // parameters were not fast already, and the result is no longer hopeless. Otherwise the fast
    // result stands.
    return isComplete && (layer || wasAlreadyFast || IsHopeless(blocks) || recognize(callback));
}

} // namespace Kestrel
