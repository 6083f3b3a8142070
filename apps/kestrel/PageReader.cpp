/*
 * Turns a scan or a PDF page into recognized blocks and hands them to the document. A scan passes
 * through LayOut, which picks the script, Read, which recognizes the blocks, and FinishText, which
 * repairs or thins out the text. A PDF page with a text layer is read along with that layer, but
 * may still end in ReadScan. All steps share one session and the list of writings, so a session
 * must be open before a page is read, and the ids in the list belong to that session alone.
 */
#include "PageReader.h"

#include "Advice.h"
#include "FirstLook.h"
#include "Layout/Picture/PictureSteps.h"
#include "Passages.h"
#include "Posture.h"
#include "Text/Cjk/EuropeanRuns.h"
#include "Text/InkChecks/InkChecks.h"
#include "Text/RightToLeft/LogicalOrder.h"
#include "Text/Typography.h"
#include "Trust.h"

#include <Kestrel/Settings.h>
#include <Kestrel/Utf8.h>

#include <sstream>

namespace Kestrel {
namespace {

std::vector<CUserWord> ReadWords(const std::string& path)
{
    constexpr std::string_view ByteOrderMark = "\xEF\xBB\xBF";
    const std::string bytes = ReadFile(path);
    // Without this, the mark would stick to the first word of the list.
    std::istringstream text(bytes.substr(bytes.starts_with(ByteOrderMark) ? ByteOrderMark.size() : 0));
    std::vector<CUserWord> words;
    for (std::string word; text >> word;) {
        words.push_back({ Vsk::FromUtf8(word) });
        // Bytes that are not UTF-8 are expected to show up as U+FFFD, so one such word rejects the
        // whole file.
        if (words.back().text.find(u'\uFFFD') != std::u16string::npos)
            throw std::runtime_error("not a list of words in UTF-8");
    }
    return words;
}

} // namespace

CPageReader::CPageReader(const COptions& options, CProgress& progress)
    : options_(options),
      progress_(progress),
      tellsOnlyLines_(Vsk::GetSetting("LinesExtractionOnly") == "true"),
      writings_(FindWritings(options.params))
{
}

void CPageReader::OpenSession()
{
    session_ = Kestrel::OpenSession();
    session_->SetTrainingHost(options_.trainingHost);
    // Ids from an earlier session mean nothing to the new one. Zero makes Register prepare each
    // writing again.
    for (CWriting& writing : writings_)
        writing.paramsId = 0;
    // LayOut returns the first writing without registering it when there is no choice to make, so
    // it has to be ready from the start.
    Register(writings_.front());
    for (const std::string& tip : AdviseOnLanguages(options_.params.textLanguage))
        progress_.Say(tip);
}

void CPageReader::Register(CWriting& writing)
{
    // Zero stands for "not registered in this session", so calling this again for the same writing
    // costs nothing.
    if (writing.paramsId != 0)
        return;
    if (writing.script.lettering == Lettering::Ideographic)
        writing.europeanParamsId = session_->RegisterParams(WithoutIdeographs(writing.params));
    writing.paramsId = session_->RegisterParams(writing.params);
}

void CPageReader::AddUserWords()
{
    if (options_.wordsFile.empty())
        return;
    const std::vector<CUserWord> words = ReadWords(options_.wordsFile);
    // Words are added to a registered id, so a words file gives up the saving of Register and
    // prepares every writing at once.
    for (CWriting& writing : writings_) {
        Register(writing);
        session_->AddUserWords(writing.paramsId, words);
        if (writing.script.lettering == Lettering::Ideographic)
            session_->AddUserWords(writing.europeanParamsId, words);
    }
}

void CPageReader::EnsureSession()
{
    if (session_)
        return;
    OpenSession();
    AddUserWords();
}

void CPageReader::SaveUserPatterns()
{
    if (session_)
        session_->SaveUserPatterns();
}

void CPageReader::ReadScan(const std::string& name, const CScannedPage& page, CDocument& document)
{
    auto [layout, writing] = LayOut(page.pix.get(), page.resolution);
    Read(layout, *writing);
    const bool isHopeless = !tellsOnlyLines_ && !FinishText(page, layout, *writing);
    // The page is added before the throw below, so its certain lines reach the document although
    // the caller gets an error. If FinishText throws, no page is added.
    progress_.ClearStatus();
    document.AddPage({ name, page.fileSize, layout.Resolution(), layout.Blocks(),
                       [&](size_t block, const CRect& rect) { return page.ToFile(layout.ToPicture(block, rect)); } });
    if (isHopeless)
        throw std::runtime_error("most of the page could not be read; only the lines that are certain were written");
}

// The letters with capitals come first, because their words read nearly as well in every other writing. Any other wins
// only with words in letters without capitals, and these count twice as long as the best so far has none.
std::pair<CPageLayout, const CWriting*> CPageReader::LayOut(PIX* picture, std::optional<int> resolution)
{
    constexpr double GoodShare = 0.85;
    constexpr double MinGain = 0.05;
    std::pair best(CPageLayout(picture, resolution, writings_.front().script), &std::as_const(writings_).front());
    if (writings_.size() == 1 || tellsOnlyLines_)
        return best;
    CCharacterCounts bestCounts;
    // That of the writing before, which may serve for the next.
    std::optional<CPageLayout> other;
    for (CWriting& writing : writings_) {
        if (bestCounts.TrustedShare() >= GoodShare)
            break;
        // Any writing that can be returned from here on has its id, which Read passes on to the
        // layout.
        Register(writing);
        const bool isLaidOut = writing.script == best.first.Script();
        // Writings with the same script share a layout. A new one is made only if neither the best
        // nor the spare one fits.
        if (!isLaidOut && (!other || writing.script != other->Script()))
            other.emplace(picture, resolution, writing.script);
        const CCharacterCounts counts =
            ReadSample(isLaidOut ? best.first : *other, *session_, writing.params, progress_);
        const double ownShare = double(counts.uncased) / std::max(counts.read, 1);
        // With a best share of 0.60 and no uncased letters, a writing that reaches 0.50 with an
        // own share of 0.40 gains -0.10 + 0.40 = 0.30 and wins. Once the best has uncased letters,
        // only the difference in trusted shares counts.
        const double gain =
            counts.TrustedShare() - bestCounts.TrustedShare() + (bestCounts.uncased == 0 ? ownShare : 0);
        // The first writing is taken whatever its counts, so that the others have something to
        // beat.
        if (&writing == &writings_.front() || (ownShare > MinGain && gain > MinGain)) {
            bestCounts = counts;
            best.second = &writing;
            // The swap keeps the beaten layout as the spare one, where a later writing of its
            // script can still use it.
            if (!isLaidOut)
                std::swap(best.first, *other);
        }
    }
    // The words that a fast reading has learned would count as known on the page.
    if (options_.wordsFile.empty())
        for (const CWriting& writing : writings_)
            if (writing.paramsId != 0)
                session_->ClearUserWords(writing.paramsId);
    return best;
}

void CPageReader::Read(CPageLayout& layout, const CWriting& writing)
{
    // The ids must be in the blocks before recognition, and LayOut does not put them there.
    layout.SetParams(writing.paramsId, writing.europeanParamsId);
    RecognizeFastIfHopeless(layout.Blocks(), writing);
    if (tellsOnlyLines_)
        return;
    if (writing.script.lettering == Lettering::Ideographic)
        MendEuropeanRuns(layout, writing.europeanParamsId, [&](std::span<CPageBlock> runs) { Recognize(runs); });
    layout.JoinSplitLines();
    CheckInk(layout);
}

// A passage in another script than the rest of the page reads badly.
void CPageReader::ReadOtherScripts(const CScannedPage& page, CPageLayout& layout, const CWriting& writing)
{
    constexpr int MinGain = 10; // a word or two may look right by chance
    constexpr int MaxFailures = 3;
    // Nobody should be asked about the same letters twice.
    if (writings_.size() == 1 || options_.trainingHost != nullptr)
        return;
    int failures = 0;
    // Going from the last block to the first keeps the remaining indexes valid, however many
    // blocks Replace puts in the place of one. Failures add up over the page and need not follow
    // one another.
    for (size_t block = layout.Blocks().size(); block-- > 0 && failures < MaxFailures;) {
        std::vector<std::pair<CPageLayout, CPoint>> parts;
        std::vector<const CWriting*> writings;
        for (const auto& [place, isStrange] : FindPassages(layout, block)) {
            const CPix picture = Clip(page.pix, place);
            // Only strange passages pay for a new choice of script. The others keep the writing of
            // the page.
            auto [part, own] =
                isStrange ? LayOut(picture.get(), layout.Resolution())
                          : std::pair(CPageLayout(picture.get(), layout.Resolution(), writing.script), &writing);
            parts.emplace_back(std::move(part), place.TopLeft());
            writings.push_back(own);
        }
        // Also true when no passages were found, as 0 equals 0. Such blocks do not count as
        // failures.
        if (std::ranges::count(writings, &writing) == std::ssize(writings))
            continue;
        // Starts from what would be lost. If the block has 40 trusted characters and its parts 12
        // and 45, the gain is -40 + 57 = 17 and the parts replace it. With 49 in the parts, the
        // gain of 9 is too small.
        int gain = -CountCharacters({ &layout.Blocks()[block], 1 }).trusted;
        for (size_t part = 0; part < parts.size(); ++part) {
            Read(parts[part].first, *writings[part]);
            gain += CountCharacters(parts[part].first.Blocks()).trusted;
        }
        if (gain >= MinGain)
            layout.Replace(block, std::move(parts));
        else
            ++failures;
    }
}

bool CPageReader::FinishText(const CScannedPage& page, CPageLayout& layout, const CWriting& writing)
{
    constexpr int MinGain = 2; // some rubbish looks like words by chance
    const auto readSample = [&](PIX* turned) {
        const auto [lines, own] = LayOut(turned, layout.Resolution());
        return ReadSample(lines, *session_, own->params, progress_).TrustedShare();
    };
    // A page without print is a success with no blocks, not an error, so it is still added to the
    // document.
    if (!ShowsPrint(page.pix.get(), layout, readSample)) {
        layout.Blocks().clear();
        return true;
    }
    // What looks like noise may be words in another script.
    ReadOtherScripts(page, layout, writing);
    layout.DropNoise();
    bool isHopeless = IsHopelessOrLost(page, layout);
    // Each remedy starts from the picture of the page, not from the result of the other, and is
    // tried only while the text is still hopeless.
    for (const auto& mend : { WhitenDesk, SmoothRaggedPrint }) {
        const CPix picture = isHopeless ? mend(page.pix.get()) : nullptr;
        if (!picture)
            continue;
        CPageLayout other(picture.get(), page.resolution, writing.script);
        Read(other, writing);
        other.DropNoise();
        // If the text so far has 30 trusted characters, the new one needs at least 61. A second
        // remedy is measured against the first if that one won.
        if (CountCharacters(other.Blocks()).trusted > MinGain * CountCharacters(layout.Blocks()).trusted) {
            layout = std::move(other);
            isHopeless = IsHopelessOrLost(page, layout);
        }
    }
    // This comes before the steps on lists and typography, so they see only the lines that stay.
    if (isHopeless && !KeepCertainLines(layout.Blocks()))
        throw std::runtime_error("nothing on the page could be read; is it too faint or too small, or in another "
                                 "language than -l names?");
    progress_.Advise(layout);
    OrderNumberedLists(layout.Blocks());
    RefineTypography(layout.Blocks());
    PutInLogicalOrder(layout.Blocks());
    return !isHopeless;
}

// What is taught is read well only from the next page on.
bool CPageReader::IsHopelessOrLost(const CScannedPage& page, const CPageLayout& layout) const
{
    // While a person teaches the library this is false for every page, so FinishText neither tries
    // the remedies nor drops lines.
    return options_.trainingHost == nullptr && (IsHopeless(layout.Blocks()) || IsPrintLost(page.pix.get(), layout));
}

void CPageReader::ReadPdfPage(const std::string& name, CPdfPage page, const std::string& documentKey,
                              CCodeRecord& codes, CDocument& document)
{
    // A scan without text is laid out later.
    const bool isDoubtful = writings_.size() > 1 && !page.layer.runs.empty();
    // This must come before the page is moved into the layer layout below. Only the writing is
    // kept from this trial; its layout and picture are dropped.
    const CWriting& writing = isDoubtful ? *LayOut(ToPix(page).get(), page.resolution).second : writings_.front();
    const Lettering lettering = writing.script.lettering;
    CLayerLayout layout(std::move(page), documentKey, lettering);
    if (layout.HasText())
        ReadTextLayer(layout, writing, codes);
    // Layout analysis finds the marks of these scripts, which the boxes of a text layer do not hold.
    const bool hasLooseMarks = lettering != Lettering::Cased && lettering != Lettering::Ideographic;
    // The record covers all pages added to it so far, and needs more than four fifths of its
    // readings to agree: 801 of 1000 will do, 800 will not. An empty record does not pass either.
    // ReadScan then chooses the writing anew from the picture.
    if (!layout.HasText() || (hasLooseMarks && !codes.IsMostlyConfirmed()))
        return ReadScan(name, { layout.GetPicture(), layout.Resolution(), layout.Size() }, document);

    std::optional<CPageLayout> rest;
    // What the layer does not cover is recognized as a picture and put among the blocks of the
    // layer.
    if (const CPix picture = layout.GetRest()) {
        rest.emplace(picture.get(), layout.Resolution(), writing.script);
        rest->SetParams(writing.paramsId, writing.europeanParamsId);
        Recognize(rest->Blocks());
        rest->JoinSplitLines();
        rest->DropNoise();
        layout.InsertBlocks(rest->Blocks(),
                            [&](size_t block, const CRect& rect) { return rest->ToPicture(block, rect); });
    }
    for (size_t index = 0; index < layout.TurnedTextCount(); ++index) {
        CLayerLayout text = layout.LayOutTurnedText(index);
        ReadTextLayer(text, writing, codes);
        layout.InsertTurnedText(text);
    }
    // Only the quotes are settled here. RefineTypography runs in FinishText, so text taken from a
    // layer does not pass through it.
    CloseLowQuotes(layout.Blocks());
    PutInLogicalOrder(layout.Blocks());
    progress_.ClearStatus();
    document.AddPage({ name, layout.Size(), layout.Resolution(), layout.Blocks(),
                       [&](size_t block, const CRect& rect) { return layout.ToPage(block, rect); } });
}

void CPageReader::ReadTextLayer(CLayerLayout& layout, const CWriting& writing, CCodeRecord& codes)
{
    for (CPageBlock& block : layout.Blocks())
        block.paramsId = writing.paramsId;
    if (!layout.Blocks().empty())
        RecognizeFastIfHopeless(layout.Blocks(), writing, &layout.Layer());
    // Runs even when the layer gave no blocks to recognize.
    layout.ProofreadBlocks(codes);
}

// Both ways end in CStopped when the recognition is interrupted, so a caller never goes on with
// half-read blocks.
void CPageReader::RecognizeFastIfHopeless(std::span<CPageBlock> blocks, const CWriting& writing,
                                          const CTextLayer* layer)
{
    // Hopeless print is just what a person may want to teach, so it is not skimmed then.
    if (!options_.params.userPatternsFile.empty())
        Recognize(blocks, layer);
    else if (!RecognizeOrSkim(*session_, writing.params, writing.paramsId, blocks, layer, progress_))
        throw CStopped();
}

void CPageReader::Recognize(std::span<CPageBlock> blocks, const CTextLayer* layer)
{
    if (blocks.empty())
        return;
    const CPageFlags flags = session_->RecognizePage(blocks, &progress_, layer);
    // Comes before the check for a stop, so that training is switched off even if both flags are
    // set.
    if (flags.Has(PageFlag::TrainingCancelled))
        StopTraining();
    if (flags.Has(PageFlag::Stopped))
        throw CStopped();
}

// The library would ask again on the next page.
void CPageReader::StopTraining()
{
    for (CWriting& writing : writings_) {
        // Cleared for writings without an id as well, so that a later Register does not bring
        // training back.
        writing.params.flags.Clear(ParamsFlag::TrainUserPatterns);
        // The new parameters are registered before the old id is released, because the arguments
        // of the exchange are evaluated first.
        if (writing.paramsId != 0)
            session_->ReleaseParams(std::exchange(writing.paramsId, session_->RegisterParams(writing.params)));
    }
}

} // namespace Kestrel
