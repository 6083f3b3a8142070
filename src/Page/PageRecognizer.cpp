/*
 * Reads a page in passes over the same blocks: one for drop capitals, one that tries out languages
 * where the parameters leave them open, one for the text, and then the second stage.
 * CBlockRecognizer hands over the lines one by one, and OnLineExtracted takes each from the text
 * layer or gives it to recognizer_. The trial and the real reading share this path, and
 * isDetectingLanguages_ tells them apart. A refusal by the host travels as an exception up to
 * ReadBlock, which turns it into isStopped_ for the loops to see. blockLanguages_ must be settled
 * before RecognizeBlocks, as SetupBlock restricts the session to it.
 */
#include "Page/PageRecognizer.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Images/Scaling.h"
#include "Page/Blocks/BlockRecognizer.h"
#include "Page/LineBuilder.h"
#include "Page/RecognitionMode.h"
#include "Platform/Vsk/Setup.h"
#include "TextLayer/PageLayer.h"

namespace Kestrel {
namespace {

const Vsk::CCacheSetup<bool> LinesExtractionOnly("Kestrel\\Control", "LinesExtractionOnly", false);

// Carries the host's wish to stop out through its own image source.
class CTerminateSignal : public std::exception {};

CRect GetPageRect(const CTopLevelLineImage& image)
{
    const CLineImageInfo& info = image.LineInfo();
    const CRect extent(info.extentLeft, 0, info.extentRight, info.bottom);
    // The origin counts in the same units as the extent, so the shift comes before the scaling: in
    // an upscaled image, a left edge of 40 at an origin of 200 gives 240 and then 120.
    return ScaleByShift(extent.Shifted(info.origin.x, info.origin.y), image.IsUpscaled() ? -1 : 0);
}

} // namespace

// Members are built in the order of their declaration, not of this list: currentPage_ and
// currentDropCaps_ come before recognizer_, so the page context is already current when the
// recognizer is built.
CPageRecognizer::CPageRecognizer(IPageSession& session, std::span<CPageBlock> blocks, IRecognizerCallback* callback,
                                 const CTextLayer* textLayer, CXClassifier& layerClassifier)
    : session_(session),
      callback_(callback),
      layout_(session, blocks),
      layerClassifier_(layerClassifier),
      tips_(layout_, callback),
      writer_(layout_),
      recognizer_(writer_),
      blockLanguages_(layout_.BlockCount())
{
    if (textLayer && layout_.BlockCount() > 0)
        PrepareTextLayer(*textLayer, blocks);
}

// Defined here because the header knows CPageLayer by a forward declaration, and unique_ptr needs
// the whole type to delete it.
CPageRecognizer::~CPageRecognizer() = default;

// A page whose layer makes no sense is read without it.
void CPageRecognizer::PrepareTextLayer(const CTextLayer& layer, std::span<const CPageBlock> blocks)
{
    try {
        // The pointer is assigned after the layer has been built, so a failed check leaves it null
        // and the lines go to the recognizer. Exceptions of other types pass on to the caller.
        textLayer_ = std::make_unique<CPageLayer>(layer, blocks, layerClassifier_);
    } catch (const Vsk::CCheckException&) {
        if (callback_)
            callback_->OnTip(Tip::TextLayerUnusable, {}, 0);
    }
}

bool CPageRecognizer::Recognize()
{
    if (LinesExtractionOnly.Get()) {
        layout_.WriteLineDump();
        return true;
    }
    if (layout_.BlockCount() == 0)
        return true;

    tips_.CheckPage(session_);
    FindDropCaps();
    // The order counts: after a stop in the trial no block is read for its text, and after a stop
    // in either pass there is no second stage.
    if (!DetectLanguages() || !RecognizeBlocks())
        return false;
    recognizer_.RunSecondStage();
    return !isStopped_;
}

void CPageRecognizer::FindDropCaps()
{
    for (int block = 0; block < layout_.BlockCount(); ++block) {
        // The languages of the block are not worked out yet, so this sets it up with the default
        // record.
        SetupBlock(block);
        dropCaps_.FindDropCaps(layout_.Block(block));
    }
}

bool CPageRecognizer::DetectLanguages()
{
    for (int block = 0; block < layout_.BlockCount(); ++block) {
        // A block that its parameters already settle is not tried. The lines of the others are
        // added up first, because the progress of the trial needs the total from its first line
        // on.
        blockLanguages_[block] = CPageLanguageRecognizer::GetBlockLanguages(layout_.Params(block));
        if (blockLanguages_[block].status != DetectionStatus::Confident)
            linesToDetect_ += layout_.Block(block).lines.size();
    }
    if (linesToDetect_ == 0)
        return true;

    // Flags and state are saved before the trial and put back after it, also when the host stops,
    // since the loop ends normally then.
    const RecognizerFlags mode = recognizer_.Flags();
    recognizer_.SaveState();
    isDetectingLanguages_ = true;
    CLanguageIdSet confirmed;
    CLanguageIdSet found;
    for (int block = 0; block < layout_.BlockCount() && !isStopped_; ++block) {
        CBlockLanguages& record = blockLanguages_[block];
        if (record.status == DetectionStatus::Confident)
            continue;
        // Blocks settled earlier in this loop help the later ones: their languages are passed on
        // through the confirmed set.
        record = DetectBlockLanguages(block, confirmed);
        found |= record.languages;
        if (record.status == DetectionStatus::Confident)
            confirmed |= record.languages;
    }
    DistributeLanguages(confirmed, found, blockLanguages_);

    isDetectingLanguages_ = false;
    lastLineWithContent_ = -1;
    recognizer_.SetFlags(mode);
    recognizer_.RestoreState();
    tips_.CheckDetectedLanguages(blockLanguages_);
    // Other blocks may be in languages that the parameters of this one do not name. If none is left, it is read in all.
    for (int block = 0; block < layout_.BlockCount(); ++block) {
        // Keeps what is both named by the parameters and found, and walks a copy because it
        // removes from the set. With A and B named, finding B and C leaves B; finding C alone
        // leaves an empty set.
        CLanguageIdSet languages = GetLanguageIds(layout_.Params(block).textLanguage);
        for (const LanguageId named : CLanguageIdSet(languages))
            if (!blockLanguages_[block].languages.Has(named))
                languages.Remove(named);
        blockLanguages_[block].languages = std::move(languages);
    }
    return !isStopped_;
}

// Reads the block quickly, with nothing learned from it, and then takes its text away again.
CBlockLanguages CPageRecognizer::DetectBlockLanguages(int block, const CLanguageIdSet& confirmed)
{
    // This comes first because it sets the flags and the variants anew, and would undo the trial
    // settings below.
    SetupBlock(block);
    lastLineWithContent_ = 0;
    recognizer_.StartBlock(layout_.FirstLine(block));
    recognizer_.SetFlags(recognizer_.Flags() | LanguageTrialFlags);
    session_.UseScratchCaches(true);
    session_.SetupLanguages(confirmed, true);
    session_.KeepVariants(true, false);

    ReadBlock(block);
    // Lines still held back must reach the text before it is evaluated, and while the scratch
    // caches are still in use.
    recognizer_.RecognizeFragments();
    session_.UseScratchCaches(false);

    CBlockText& result = layout_.Block(block).text;
    // Leaves a pending text of the same style in the block, so the real reading starts afresh.
    const CBlockText text = std::exchange(result, { {}, CBlockText::State::Pending, result.textStyle });
    return isStopped_ ? CBlockLanguages() : CPageLanguageRecognizer(Analyzer().TextLanguage()).Evaluate(text);
}

bool CPageRecognizer::RecognizeBlocks()
{
    for (int block = 0; block < layout_.BlockCount() && !isStopped_; ++block) {
        const bool wasRightToLeft = Analyzer().IsRightToLeft();
        SetupBlock(block);
        // Text held back from the previous block is finished here, so that it is not joined with
        // text of the other direction.
        if (Analyzer().IsRightToLeft() != wasRightToLeft)
            recognizer_.RecognizeFragments();
        ReadBlock(block);
        // The last line waits for the next block only when a word may go on there, which needs equal parameters.
        const int lastLine = layout_.FirstLine(block) + layout_.Block(block).lines.size() - 1;
        // On a stop this also writes what is still held back, so that the lines read so far reach
        // the result.
        if (!layout_.Line(lastLine).isJoined || isStopped_)
            recognizer_.RecognizeFragments();
    }
    return !isStopped_;
}

void CPageRecognizer::ReadBlock(int index)
{
    CPageBlock& block = layout_.Block(index);
    block.text = { {}, CBlockText::State::BeingRecognized, layout_.Params(index).textStyle };
    int lineIndex = layout_.FirstLine(index);
    // Makes the layer current for the length of this call, and just when it accepts the block.
    std::optional<Vsk::CScopedCurrent<IBlockLayer>> currentLayer;
    if (textLayer_ && textLayer_->StartBlock(block))
        currentLayer.emplace(*textLayer_);
    try {
        CBlockRecognizer(block, dropCaps_.GetBlockRegion(block)).Run([&](const Vsk::CPtr<CTopLevelLineImage>& image) {
            OnLineExtracted(image, lineIndex++);
        });
        // Reached when the block has been read to its end; after a stop the state stays at
        // BeingRecognized.
        block.text.state = CBlockText::State::Done;
    } catch (const CTerminateSignal&) {
        isStopped_ = true;
    }
}

void CPageRecognizer::OnLineExtracted(const Vsk::CPtr<CTopLevelLineImage>& image, int lineIndex)
{
    const CLineLayoutRecord& record = layout_.Line(lineIndex);
    if (!TakeLineFromLayer(*image, lineIndex))
        RecognizeLine(image, lineIndex);

    // Counted before the report, so the line in hand is part of the progress.
    linesDetected_ += isDetectingLanguages_;
    const auto stage = isDetectingLanguages_ ? RecognitionStage::LanguageDetection : RecognitionStage::Recognition;
    if (!ReportProgress(stage, record.block, GetPageRect(*image)))
        throw CTerminateSignal();
}

bool CPageRecognizer::TakeLineFromLayer(const CTopLevelLineImage& image, int lineIndex)
{
    // The trial judges text that the recognizer has read itself, and lines with a drop capital are
    // left to the recognizer too.
    if (!textLayer_ || isDetectingLanguages_ || dropCaps_.HasDropCapOnLine(lineIndex))
        return false;
    const std::optional<CXLine> line = textLayer_->CreateTextLayerLine(image);
    if (line) {
        // Earlier lines may still be held back; they have to be written before this one to keep
        // the order.
        recognizer_.RecognizeFragments();
        writer_.WriteTextLayerLine(*line, lineIndex + 1);
    }
    return line.has_value();
}

void CPageRecognizer::RecognizeLine(const Vsk::CPtr<CTopLevelLineImage>& image, int lineIndex)
{
    const Vsk::CPtr<CLine> line = BuildLine(image, layout_, lineIndex, lastLineWithContent_);
    layerClassifier_.NoteXHeight(line->XHeight());
    // An empty line does not move the mark, so the next line is still built against the last one
    // that had pieces.
    if (!line->Pieces().empty())
        lastLineWithContent_ = line->Params().lineNumber;
    const bool isAccepted = recognizer_.Recognize(
        line, { .isEndOfBlock = !layout_.Line(lineIndex).isJoined, .joinsPrevious = true, .joinsNext = true });
    VSK_ASSERT(isAccepted);
}

bool CPageRecognizer::ReportProgress(RecognitionStage stage, int block, const CRect& line)
{
    if (!callback_)
        return true;
    const int lineCount = layout_.LineCount();
    // Trial lines weigh as much as lines of the page. With 20 lines to try and 30 in all, 10 tried
    // lines give 1000 / 50 = 20; later, a recognizer progress of 50 gives (2000 + 1500) / 50 = 70.
    // Reports come with a line in hand, so the divisor is not zero.
    const int work =
        100 * linesDetected_ + (isDetectingLanguages_ ? 0 : recognizer_.GetProgress(lineCount) * lineCount);
    return callback_->OnProgress(stage, work / (linesToDetect_ + lineCount), layout_.HostIndex(block), line);
}

CContextAnalyzer& CPageRecognizer::Analyzer()
{
    return Vsk::Current<CContextAnalyzer>();
}

void CPageRecognizer::ActivateBlockLanguages(int block)
{
    ActivateLanguages(blockLanguages_.at(block).languages);
    // The last line of a block may be written after the next block has become the current one.
    if (const CParamsFlags flags = layout_.Params(block).flags; !isDetectingLanguages_)
        session_.KeepVariants(flags.Has(ParamsFlag::WordVariants), flags.Has(ParamsFlag::CharacterVariants));
}

void CPageRecognizer::ActivateLanguages(const CLanguageIdSet& languages)
{
    session_.SetupLanguages(languages, isDetectingLanguages_);
}

bool CPageRecognizer::KeepsAlternatives() const
{
    return CurrentParams().keepsWordVariants;
}

void CPageRecognizer::OnLineRecognition(const CLine& line)
{
    tips_.CheckFilteredLine(line);
}

void CPageRecognizer::OnHypothesis(const CNormalHypothesis& reading)
{
    tips_.CheckLine(reading, isDetectingLanguages_);
}

void CPageRecognizer::PrepareSecondStage()
{
    session_.ClearMorphologyWords();
}

void CPageRecognizer::SetupBlock(int index)
{
    const CPageBlock& block = layout_.Block(index);
    // Must precede GetRecognitionMode, which takes its flags from the parameters that this call
    // makes current.
    session_.SetupBlock(block, blockLanguages_[index].languages);
    const bool hasGrayImage = block.image->GetCapabilities().Has(ImageCapability::Gray);
    recognizer_.SetFlags(GetRecognitionMode(recognizer_.Flags(), CurrentParams(), hasGrayImage));
}

bool CPageRecognizer::ReportSecondStageProgress(const CLine& line)
{
    const CLineParams& params = line.Params();
    const CLinePiece& piece = line.Pieces().front();
    const CRect rect = CRect(piece.left, 0, piece.right, line.Image().Height()).Shifted(params.left, params.top);
    // The recognizer learns of the stop from the result, and Recognize from isStopped_. The first
    // piece stands for the line, so the line must have one.
    isStopped_ = !ReportProgress(RecognitionStage::SecondStage, params.block, ScaleByShift(rect, -params.scaleShift));
    return !isStopped_;
}

} // namespace Kestrel
