// Reads pages: finds out how each is written, has the library read its blocks, and settles what their text is.
#pragma once

#include "Input/ImageFile.h"
#include "Layout/PageLayout.h"
#include "Options.h"
#include "Output/Document.h"
#include "Pdf/LayerLayout.h"
#include "Progress.h"

namespace Kestrel {

// Thrown when the recognition was interrupted.
struct CStopped {};

class CPageReader {
public:
    CPageReader(const COptions& options, CProgress& progress);

    void OpenSession();
    void AddUserWords();
    // A processor fault ends the session, but not the batch.
    void CloseSession() { session_ = nullptr; }
    void EnsureSession();
    void SaveUserPatterns();

    void ReadScan(const std::string& name, const CScannedPage& page, CDocument& document);
    void ReadPdfPage(const std::string& name, CPdfPage page, const std::string& documentKey, CCodeRecord& codes,
                     CDocument& document);

private:
    // Only when it is needed, as the session has to prepare each language.
    void Register(CWriting& writing);
    // For the script in which a sample of the lines reads best.
    std::pair<CPageLayout, const CWriting*> LayOut(PIX* picture, std::optional<int> resolution);
    void Read(CPageLayout& layout, const CWriting& writing);
    void ReadOtherScripts(const CScannedPage& page, CPageLayout& layout, const CWriting& writing);
    // Returns whether the text can be believed; if not, only its certain lines are left. Throws when there are none. A
    // page that was read badly is turned, cleaned and read again here, which takes most of the time for such a page.
    bool FinishText(const CScannedPage& page, CPageLayout& layout, const CWriting& writing);
    bool IsHopelessOrLost(const CScannedPage& page, const CPageLayout& layout) const;
    void ReadTextLayer(CLayerLayout& layout, const CWriting& writing, CCodeRecord& codes);
    void RecognizeFastIfHopeless(std::span<CPageBlock> blocks, const CWriting& writing,
                                 const CTextLayer* layer = nullptr);
    void Recognize(std::span<CPageBlock> blocks, const CTextLayer* layer = nullptr);
    void StopTraining();

    const COptions& options_;
    CProgress& progress_;
    // Then the places of the lines stand where their text would be.
    const bool tellsOnlyLines_;
    std::vector<CWriting> writings_;
    Vsk::CPtr<IRecognizerSession> session_;
};

} // namespace Kestrel
