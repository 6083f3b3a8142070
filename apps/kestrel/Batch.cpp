#include "Batch.h"

#include "Advice.h"
#include "Heap.h"
#include "Input/ImageFile.h"
#include "Layout/PageLayout.h"
#include "Layout/Picture/RaggedPrint.h"
#include "Output/Document.h"
#include "Output/OutputFiles.h"
#include "Pdf/LayerLayout.h"
#include "Posture.h"
#include "Progress.h"
#include "Sampling.h"
#include "Skimming.h"
#include "Text/Cjk/EuropeanRuns.h"
#include "Text/InkChecks/InkChecks.h"
#include "Text/RightToLeft/LogicalOrder.h"
#include "Text/Typography.h"
#include "Trust.h"

#include <Kestrel/Settings.h>
#include <Kestrel/Utf8.h>

#include <filesystem>
#include <sstream>

namespace Kestrel {
namespace {

namespace fs = std::filesystem;

std::vector<CUserWord> ReadWords(const std::string& path)
{
    constexpr std::string_view ByteOrderMark = "\xEF\xBB\xBF";
    const std::string bytes = ReadFile(path);
    std::istringstream text(bytes.substr(bytes.starts_with(ByteOrderMark) ? ByteOrderMark.size() : 0));
    std::vector<CUserWord> words;
    for (std::string word; text >> word;) {
        words.push_back({ Vsk::FromUtf8(word) });
        if (words.back().text.find(u'\uFFFD') != std::u16string::npos)
            throw std::runtime_error("not a list of words in UTF-8");
    }
    return words;
}

// Thrown when the recognition was interrupted.
struct CStopped {};

// One script, and how the session reads it.
struct CReading {
    explicit CReading(CRecognizerParams params) : params(std::move(params)) {}

    CRecognizerParams params;
    CPageScript script = ChoosePageScript(params);
    int paramsId = 0;
    // For the European lines and words among ideographs.
    int europeanParamsId = 0;
};

class CBatch {
public:
    explicit CBatch(const COptions& options)
        : options_(options),
          progress_(options.images.size()),
          writer_(options.format == OutputFormat::Hocr ? CreateHocrWriter() : CreateTextWriter())
    {
        for (CRecognizerParams& params : PartByScript(options.params))
            readings_.emplace_back(std::move(params));
        const bool hasEvenLetters = std::ranges::any_of(readings_, [](const CReading& reading) {
            return reading.script.lettering == Lettering::Square || reading.script.lettering == Lettering::Stacked;
        });
        for (CReading& reading : readings_)
            reading.script.hasEvenLetters = hasEvenLetters;
    }

    ExitCode Run()
    {
        if (!Attempt({}, [&] { output_ = PlanOutputFiles(options_, writer_->FileExtension()); }))
            return ExitCode::WrongUsage;
        WarnOfReplacing();
        if (Attempt({}, [&] { OpenSessionAndRegister(); }) && Attempt(options_.wordsFile, [&] { AddUserWords(); })) {
            Attempt({}, [&] { output_.folder.empty() ? WriteAllInOne() : WriteEach(); });
            if (session_)
                Attempt({}, [&] { session_->SaveUserPatterns(); });
        }
        if (CProgress::IsInterrupted())
            return ExitCode::Interrupted;
        return progress_.HasErrors() ? ExitCode::SomeFailed : ExitCode::AllRead;
    }

private:
    // Reports a failure, under the name of its subject if there is one.
    template <class Action>
    bool Attempt(const std::string& subject, Action action)
    {
        try {
            if (!CProgress::IsInterrupted())
                action();
            return !CProgress::IsInterrupted();
        } catch (const CStopped&) {
            return false;
        } catch (const std::exception& error) {
            const bool isOutOfMemory = dynamic_cast<const std::bad_alloc*>(&error) != nullptr;
            progress_.ReportError((subject.empty() ? "" : subject + ": ")
                                  + (isOutOfMemory ? "not enough memory" : error.what()));
            if (dynamic_cast<const Vsk::CSehException*>(&error))
                session_ = nullptr;
            return false;
        }
    }

    void WarnOfReplacing()
    {
        for (COutputFile& file : output_.files)
            file.replacesOther = WouldBeLost(file);
        const auto count = std::ranges::count(output_.files, true, &COutputFile::replacesOther);
        if (count > 0)
            progress_.Say("warning: " + std::ranges::find(output_.files, true, &COutputFile::replacesOther)->path
                          + (count > 1 ? " and " + std::to_string(count - 1) + " more" : "")
                          + " will be replaced, though it may come from elsewhere or have been changed since");
    }

    void OpenSessionAndRegister()
    {
        session_ = OpenSession();
        session_->SetTrainingHost(options_.trainingHost);
        for (CReading& reading : readings_) {
            reading.paramsId = session_->RegisterParams(reading.params);
            if (reading.script.lettering == Lettering::Ideographic)
                reading.europeanParamsId = session_->RegisterParams(WithoutIdeographs(reading.params));
        }
        for (const std::string& tip : AdviseOnLanguages(options_.params.textLanguage))
            progress_.Say(tip);
    }

    // A processor fault ends the session, but not the batch.
    void EnsureSession()
    {
        if (session_)
            return;
        OpenSessionAndRegister();
        AddUserWords();
    }

    void AddUserWords()
    {
        if (options_.wordsFile.empty())
            return;
        const std::vector<CUserWord> words = ReadWords(options_.wordsFile);
        for (const CReading& reading : readings_) {
            session_->AddUserWords(reading.paramsId, words);
            if (reading.script.lettering == Lettering::Ideographic)
                session_->AddUserWords(reading.europeanParamsId, words);
        }
    }

    void WriteAllInOne()
    {
        CDocument document(*writer_, output_.files.empty() ? COutputFile() : output_.files.front());
        for (const std::string& image : options_.images)
            ReadImage(image, document);
        if (!CProgress::IsInterrupted())
            document.Finish();
    }

    void WriteEach()
    {
        std::error_code error;
        if (fs::create_directories(output_.folder, error); error)
            throw std::system_error(error, output_.folder);

        for (size_t index = 0; index < options_.images.size(); ++index) {
            CDocument document(*writer_, output_.files[index]);
            if (ReadImage(options_.images[index], document))
                Attempt({}, [&] { document.Finish(); });
        }
    }

    bool ReadImage(const std::string& image, CDocument& document)
    {
        progress_.StartImage(image);
        return Attempt(image, [&] {
            if (IsPdfFile(image))
                return ReadPdf(image, *OpenPdf(image), document);
            const CImageFile file(image);
            if (HasPdfSignature(file.Bytes()))
                return ReadPdf(image, *OpenPdf(image, file.Bytes()), document);
            ReadEachPage(image, file.PageCount(), [&](int number) {
                const CScannedPage page = file.DecodePage(number);
                ReadPage(image, page, document);
                CheckCompleteness(page.isIncomplete);
            });
        });
    }

    // A page that fails does not keep the others from being read.
    template <class Action>
    void ReadEachPage(const std::string& name, int count, Action read)
    {
        for (int number = 1; number <= count && !CProgress::IsInterrupted(); ++number) {
            progress_.StartPage(number, count);
            Attempt(count > 1 ? name + ": page " + std::to_string(number) : name, [&] {
                EnsureSession();
                read(number);
            });
        }
    }

    // What could be read of a damaged page is written, but the page has failed.
    static void CheckCompleteness(bool isIncomplete)
    {
        if (isIncomplete)
            throw std::runtime_error("the page is damaged, and some of its text may be missing");
    }

    void ReadPage(const std::string& image, const CScannedPage& page, CDocument& document)
    {
        auto [layout, reading] = LayOut(page.pix.get(), page.resolution);
        Read(layout, *reading);
        const bool isHopeless = !tellsOnlyLines_ && !FinishText(page, layout, *reading);
        progress_.ClearStatus();
        document.AddPage({ image, page.fileSize, layout.Resolution(), layout.Blocks(),
                           [&](size_t block, const CRect& rect) { return page.ToFile(layout.ToInput(block, rect)); } });
        if (isHopeless)
            throw std::runtime_error(
                "most of the page could not be read; only the lines that are certain were written");
    }

    // For the script in which a sample of the lines reads best. Latin words read nearly as well in the others, so that
    // comes first.
    std::pair<CPageLayout, const CReading*> LayOut(PIX* picture, std::optional<int> resolution)
    {
        constexpr double GoodShare = 0.85;
        constexpr double MinGain = 0.05;
        std::pair best(CPageLayout(picture, resolution, readings_.front().script), &std::as_const(readings_).front());
        if (readings_.size() == 1 || tellsOnlyLines_)
            return best;
        double bestShare = 0;
        for (const CReading& reading : readings_) {
            if (bestShare >= GoodShare)
                break;
            std::optional<CPageLayout> layout;
            if (reading.script != best.first.Script())
                layout.emplace(picture, resolution, reading.script);
            const double share = ReadSample(layout ? *layout : best.first, *session_, reading.params, progress_);
            if (share > bestShare + MinGain) {
                bestShare = share;
                best.second = &reading;
                if (layout)
                    best.first = std::move(*layout);
            }
        }
        // The words that a fast reading has learned would count as known on the page.
        if (options_.wordsFile.empty())
            for (const CReading& reading : readings_)
                session_->ClearUserWords(reading.paramsId);
        return best;
    }

    void Read(CPageLayout& layout, const CReading& reading)
    {
        layout.SetParams(reading.paramsId, reading.europeanParamsId);
        RecognizeOrSkim(layout.Blocks(), reading);
        if (tellsOnlyLines_)
            return;
        if (reading.script.lettering == Lettering::Ideographic)
            MendEuropeanRuns(layout, reading.europeanParamsId, [&](std::span<CPageBlock> runs) { Recognize(runs); });
        layout.TidyLines();
        CheckSigns(layout);
    }

    // A passage in another script than the rest of the page reads badly.
    void ReadOtherScripts(const CScannedPage& page, CPageLayout& layout, const CReading& reading)
    {
        constexpr int MinGain = 10; // a word or two may look right by chance
        constexpr int MaxFailures = 3;
        // Nobody should be asked about the same letters twice.
        if (readings_.size() == 1 || options_.trainingHost != nullptr)
            return;
        int failures = 0;
        for (size_t block = layout.Blocks().size(); block-- > 0 && failures < MaxFailures;) {
            const std::vector<CPassage> passages = FindPassages(layout, block);
            std::vector<const CReading*> readings;
            for (const auto& [place, isStrange] : passages)
                readings.push_back(isStrange ? LayOut(Clip(page.pix, place).get(), layout.Resolution()).second
                                             : &reading);
            if (std::ranges::count(readings, &reading) == std::ssize(readings))
                continue;
            int gain = -CountCharacters({ &layout.Blocks()[block], 1 }).trusted;
            std::vector<std::pair<CPageLayout, CPoint>> parts;
            for (size_t passage = 0; passage < passages.size(); ++passage) {
                const CRect& place = passages[passage].place;
                CPageLayout part(Clip(page.pix, place).get(), layout.Resolution(), readings[passage]->script);
                Read(part, *readings[passage]);
                gain += CountCharacters(part.Blocks()).trusted;
                parts.emplace_back(std::move(part), CPoint{ place.left, place.top });
            }
            if (gain >= MinGain)
                layout.Replace(block, std::move(parts));
            else
                ++failures;
        }
    }

    // Returns whether the text can be believed; if not, only its certain lines are left. Throws when there are none.
    bool FinishText(const CScannedPage& page, CPageLayout& layout, const CReading& reading)
    {
        if (!HasPrint(page, layout)) {
            layout.Blocks().clear();
            return true;
        }
        ReadOtherScripts(page, layout, reading);
        bool isHopeless = IsLost(page, layout);
        if (isHopeless) {
            CPageLayout other(SmoothRaggedPrint(page.pix.get()).get(), page.resolution, reading.script);
            Read(other, reading);
            if (CountCharacters(other.Blocks()).trusted > CountCharacters(layout.Blocks()).trusted) {
                layout = std::move(other);
                isHopeless = IsLost(page, layout);
            }
        }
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
    bool IsLost(const CScannedPage& page, const CPageLayout& layout) const
    {
        return options_.trainingHost == nullptr && (IsHopeless(layout.Blocks()) || IsPrintLost(page.pix.get(), layout));
    }

    // Not on the empty back of a page. Throws when the page lies wrongly.
    bool HasPrint(const CScannedPage& page, const CPageLayout& layout)
    {
        const Posture posture = FindPosture(page.pix.get(), layout, [&](PIX* turned) {
            const auto [lines, reading] = LayOut(turned, layout.Resolution());
            return ReadSample(lines, *session_, reading->params, progress_);
        });
        switch (posture) {
        case Posture::OnItsSide:
            throw std::runtime_error("the page lies on its side");
        case Posture::UpsideDown:
            throw std::runtime_error("the page is upside down");
        case Posture::Mirrored:
            return false;
        case Posture::Upright:
            break;
        }
        return true;
    }

    void ReadPdf(const std::string& name, IPdfDocument& pdf, CDocument& document)
    {
        constexpr int PagesBetweenTrims = 10;
        const std::string key = std::to_string(++pdfCount_);
        CCodeRecord codes;
        ReadEachPage(name, pdf.PageCount(), [&](int number) {
            if (number % PagesBetweenTrims == 0)
                TrimHeap();
            CPdfPage page = pdf.RenderPage(number);
            // A scan without text is laid out later.
            const bool isDoubtful = readings_.size() > 1 && !page.layer.runs.empty();
            const CReading& reading =
                isDoubtful ? *LayOut(ToPix(page).get(), page.resolution).second : readings_.front();
            ReadPdfPage(name, { std::move(page), key, reading.script.lettering }, reading, codes, document);
            CheckCompleteness(pdf.IsPageIncomplete());
        });
    }

    void ReadPdfPage(const std::string& name, CLayerLayout layout, const CReading& reading, CCodeRecord& codes,
                     CDocument& document)
    {
        if (!layout.HasText())
            return ReadPage(name, { layout.GetPicture(), layout.Resolution(), layout.Size() }, document);
        ReadTextLayer(layout, reading, codes);
        // Layout analysis finds the marks of these scripts, which the boxes of a text layer do not hold.
        if (reading.script.lettering != Lettering::Cased && reading.script.lettering != Lettering::Ideographic
            && !codes.IsMostlyConfirmed())
            return ReadPage(name, { layout.GetPicture(), layout.Resolution(), layout.Size() }, document);

        std::optional<CPageLayout> rest;
        if (const CPix picture = layout.GetRest()) {
            rest.emplace(picture.get(), layout.Resolution(), reading.script);
            rest->SetParams(reading.paramsId, reading.europeanParamsId);
            Recognize(rest->Blocks());
            rest->TidyLines();
            layout.InsertBlocks(rest->Blocks(),
                                [&](size_t block, const CRect& rect) { return rest->ToInput(block, rect); });
        }
        for (size_t index = 0; index < layout.TurnedTextCount(); ++index) {
            CLayerLayout text = layout.LayOutTurnedText(index);
            ReadTextLayer(text, reading, codes);
            layout.InsertTurnedText(text);
        }
        CloseLowQuotes(layout.Blocks());
        PutInLogicalOrder(layout.Blocks());
        progress_.ClearStatus();
        document.AddPage({ name, layout.Size(), layout.Resolution(), layout.Blocks(),
                           [&](size_t block, const CRect& rect) { return layout.ToPage(block, rect); } });
    }

    void ReadTextLayer(CLayerLayout& layout, const CReading& reading, CCodeRecord& codes)
    {
        for (CPageBlock& block : layout.Blocks())
            block.paramsId = reading.paramsId;
        if (!layout.Blocks().empty())
            RecognizeOrSkim(layout.Blocks(), reading, &layout.Layer());
        layout.ProofreadBlocks(codes);
    }

    void RecognizeOrSkim(std::span<CPageBlock> blocks, const CReading& reading, const CTextLayer* layer = nullptr)
    {
        // Hopeless print is just what a person may want to teach, so it is not skimmed then.
        if (!options_.params.userPatternsFile.empty())
            Recognize(blocks, layer);
        else if (!Kestrel::RecognizeOrSkim(*session_, reading.params, reading.paramsId, blocks, layer, progress_))
            throw CStopped();
    }

    void Recognize(std::span<CPageBlock> blocks, const CTextLayer* layer = nullptr)
    {
        if (blocks.empty())
            return;
        const CPageFlags flags = session_->RecognizePage(blocks, &progress_, layer);
        if (flags.Has(PageFlag::TrainingCancelled))
            StopTraining();
        if (flags.Has(PageFlag::Stopped))
            throw CStopped();
    }

    // The library would ask again on the next page.
    void StopTraining()
    {
        for (CReading& reading : readings_) {
            reading.params.flags.Clear(ParamsFlag::TrainUserPatterns);
            session_->ReleaseParams(std::exchange(reading.paramsId, session_->RegisterParams(reading.params)));
        }
    }

    const COptions& options_;
    // Then the places of the lines stand where their text would be.
    const bool tellsOnlyLines_ = Vsk::GetSetting("LinesExtractionOnly") == "true";
    std::vector<CReading> readings_;
    CProgress progress_;
    std::unique_ptr<IDocumentWriter> writer_;
    COutputFiles output_;
    Vsk::CPtr<IRecognizerSession> session_;
    // Tells the documents apart, whose fonts may have the same ids.
    int pdfCount_ = 0;
};

} // namespace

ExitCode RunBatch(const COptions& options)
{
    setMsgSeverity(L_SEVERITY_NONE);
    return CBatch(options).Run();
}

} // namespace Kestrel
