/*
 * Carries out one run: plans the output files, opens the recognizer session, reads each image page
 * by page into a document, and saves the user patterns. Each step goes through Attempt, which
 * turns an exception into a reported line and a false result. These calls are nested, so a failure
 * ends the innermost step, be it a page, an image or the run. An interruption makes the steps that
 * follow do nothing, and the exit code is taken from the shared progress object at the end.
 */
#include "Batch.h"

#include "Heap.h"
#include "Output/OutputFiles.h"
#include "PageReader.h"

#include <filesystem>

namespace Kestrel {
namespace {

namespace fs = std::filesystem;

class CBatch {
public:
    // Members are built in the order of their declaration, so progress_ must stay declared before
    // reader_, which is given it here.
    explicit CBatch(const COptions& options)
        : options_(options),
          progress_(options.images.size()),
          reader_(options, progress_),
          writer_(options.format == OutputFormat::Hocr ? CreateHocrWriter() : CreateTextWriter())
    {
    }

    ExitCode Run()
    {
        if (!Attempt({}, [&] { output_ = PlanOutputFiles(options_, writer_->FileExtension()); }))
            return ExitCode::WrongUsage;
        // This must come before anything is written, while the files that would be replaced are
        // still there to be examined.
        WarnOfReplacing();
        if (Attempt({}, [&] { reader_.OpenSession(); })
            && Attempt(options_.wordsFile, [&] { reader_.AddUserWords(); })) {
            // The result is ignored on purpose: what was learned is saved even if the writing
            // failed. After an interruption Attempt skips the saving too.
            Attempt(
                {}, [&] { output_.folder.empty() ? WriteAllInOne() : WriteEach(); });
            Attempt({}, [&] { reader_.SaveUserPatterns(); });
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
        // Interruption is tested before the action, so that nothing new starts, and after it, so
        // that a step cut off midway does not count as done. CStopped ends a step without a
        // message.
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
            // After such a failure the session is not used further. ReadEachPage calls
            // EnsureSession before each page, so the next one can still be read.
            if (dynamic_cast<const Vsk::CSehException*>(&error))
                reader_.CloseSession();
            return false;
        }
    }

    void WarnOfReplacing()
    {
        for (COutputFile& file : output_.files)
            file.replacesOther = WouldBeLost(file);
        const auto count = std::ranges::count(output_.files, true, &COutputFile::replacesOther);
        // Names the first file and counts the others: three files give the first path "and 2
        // more".
        if (count > 0)
            progress_.Say("warning: " + std::ranges::find(output_.files, true, &COutputFile::replacesOther)->path
                          + (count > 1 ? " and " + std::to_string(count - 1) + " more" : "")
                          + " will be replaced, though it may come from elsewhere or have been changed since");
    }

    void WriteAllInOne()
    {
        CDocument document(*writer_, output_.files.empty() ? COutputFile() : output_.files.front());
        for (const std::string& image : options_.images)
            ReadImage(image, document);
        // Images that failed do not prevent this, so the text of the others is still written.
        // After an interruption the document is left unfinished.
        if (!CProgress::IsInterrupted())
            document.Finish();
    }

    void WriteEach()
    {
        std::error_code error;
        // The error is tested and not the returned value, which is also false when the folder
        // exists already.
        if (fs::create_directories(output_.folder, error); error)
            throw std::system_error(error, output_.folder);

        // Files and images are matched by index, so the plan must hold one file for each image, in
        // the same order.
        for (size_t index = 0; index < options_.images.size(); ++index) {
            CDocument document(*writer_, output_.files[index]);
            // Failed pages are caught within ReadEachPage and leave the result true, so their
            // document is still finished. It is false when the image could not be opened or the
            // run was interrupted.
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
            // A PDF that the test of the name did not find is known by its first bytes. They
            // belong to the image file object, which outlives the reading.
            if (HasPdfSignature(file.Bytes()))
                return ReadPdf(image, *OpenPdf(image, file.Bytes()), document);
            ReadEachPage(image, file.PageCount(), [&](int number) {
                const CScannedPage page = file.DecodePage(number);
                reader_.ReadScan(image, page, document);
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
            // The page number is named only if there are several pages.
            Attempt(count > 1 ? name + ": page " + std::to_string(number) : name, [&] {
                reader_.EnsureSession();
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

    void ReadPdf(const std::string& name, IPdfDocument& pdf, CDocument& document)
    {
        constexpr int PagesBetweenTrims = 10;
        // The first PDF of a run gets "1", the next "2". Key and code record stay the same for all
        // pages of one document.
        const std::string key = std::to_string(++pdfCount_);
        CCodeRecord codes;
        ReadEachPage(name, pdf.PageCount(), [&](int number) {
            // The heap is trimmed at pages 10, 20, 30 and so on, which leaves short documents
            // alone.
            if (number % PagesBetweenTrims == 0)
                TrimHeap();
            reader_.ReadPdfPage(name, pdf.RenderPage(number), key, codes, document);
            CheckCompleteness(pdf.IsPageIncomplete());
        });
    }

    const COptions& options_;
    CProgress progress_;
    CPageReader reader_;
    std::unique_ptr<IDocumentWriter> writer_;
    COutputFiles output_;
    // Tells the documents apart, whose fonts may have the same ids.
    int pdfCount_ = 0;
};

} // namespace

ExitCode RunBatch(const COptions& options)
{
    // Leptonica would otherwise print messages of its own among the lines on standard error.
    setMsgSeverity(L_SEVERITY_NONE);
    return CBatch(options).Run();
}

} // namespace Kestrel
