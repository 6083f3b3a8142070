/*
 * Reads blocks with the full parameters, but gives up early on hopeless text and starts again in
 * the fast mode. CLookout passes each call on to the caller's callback and judges the blocks as
 * they fill; RecognizeOrSkim then decides which readings follow.
 */
#include "Skimming.h"

#include "Trust.h"

namespace Kestrel {
namespace {

constexpr int CharactersToJudge = 200;

// Stops the recognition if the first lines are hopeless.
class CLookout final : public IRecognizerCallback {
public:
    CLookout(std::span<const CPageBlock> blocks, IRecognizerCallback& callback) : blocks_(blocks), callback_(callback)
    {
    }

    bool HasGivenUp() const { return isHopeless_.value_or(false); }

    bool OnProgress(RecognitionStage stage, int percent, int blockIndex, const CRect& line) override
    {
        if (!callback_.OnProgress(stage, percent, blockIndex, line))
            return false;
        // The verdict is reached once, at the first call with 200 characters or more, and then
        // stands.
        if (stage == RecognitionStage::Recognition && !isHopeless_)
            if (CountCharacters(blocks_).read >= CharactersToJudge)
                isHopeless_ = IsHopeless(blocks_);
        return !HasGivenUp();
    }
    void OnTip(Tip tip, const std::string& text, int blockIndex) override { callback_.OnTip(tip, text, blockIndex); }

private:
    std::span<const CPageBlock> blocks_;
    IRecognizerCallback& callback_;
    std::optional<bool> isHopeless_;
};

} // namespace

bool RecognizeOrSkim(IRecognizerSession& session, const CRecognizerParams& params, int paramsId,
                     std::span<CPageBlock> blocks, const CTextLayer* layer, IRecognizerCallback& callback)
{
    // Remembers which id the blocks carry now, so that a later call can switch the same ones again
    // and leave blocks with other parameters alone.
    auto recognize = [&, current = paramsId](int id, IRecognizerCallback& listener) mutable {
        for (CPageBlock& block : blocks)
            block.paramsId = block.paramsId == current ? id : block.paramsId;
        current = id;
        return !session.RecognizePage(blocks, &listener, layer).Has(PageFlag::Stopped);
    };
    CLookout lookout(blocks, callback);
    // A stop that the lookout did not cause came from the caller, so nothing more is tried.
    if (const bool isComplete = recognize(paramsId, lookout); isComplete || !lookout.HasGivenUp())
        return isComplete;
    CRecognizerParams fast = params;
    fast.flags.Set(ParamsFlag::FastMode);
    // With a text layer the fast reading is final. Otherwise, if it is no longer hopeless, the
    // full reading is repeated without a lookout.
    return recognize(session.RegisterParams(fast), callback)
           && (layer || IsHopeless(blocks) || recognize(paramsId, callback));
}

} // namespace Kestrel
