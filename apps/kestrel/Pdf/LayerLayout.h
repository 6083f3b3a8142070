// The layout of a PDF page. Its blocks come from its text layer and lie in its picture as it was rendered, since the
// layer says where each letter is and in which colour.
#pragma once

#include "Layout/PageLayout.h"
#include "Pdf/CodeRecord.h"
#include "Pdf/PdfDocument.h"

#include <functional>

namespace Kestrel {

CPix ToPix(const CPdfPage& page);

class CLayerLayout {
public:
    CLayerLayout(CPdfPage page, std::string documentKey, Lettering lettering);

    bool HasText() const { return !blocks_.empty() || TurnedTextCount() > 0; }
    // The ways that text runs on it, beside that of the blocks.
    size_t TurnedTextCount() const { return page_.turnedTexts.size(); }
    CLayerLayout LayOutTurnedText(size_t index) const;

    // In reading order, complete but for their parameter sets. None on a page without visible text.
    std::vector<CPageBlock>& Blocks() { return blocks_; }
    const CTextLayer& Layer() const { return page_.layer; }
    CPoint Size() const { return page_.size; }
    int Resolution() const { return page_.resolution; }

    // After recognition: adds the page to the record of its document, and lets the sound fonts correct the text.
    void ProofreadBlocks(CCodeRecord& codes);

    CPix GetPicture() const;
    // What may be text beside the blocks, to be read as a scan is. Null if there is none.
    CPix GetRest() const;
    // Puts blocks that were read apart from these in their places. The function, which is kept, tells where those are.
    void InsertBlocks(std::span<const CPageBlock> others, const std::function<CRect(size_t, const CRect&)>& toPage);
    void InsertTurnedText(const CLayerLayout& text);
    // From the coordinates of a block to those of the page.
    CRect ToPage(size_t block, const CRect& rect) const;

private:
    struct CLinePlace {
        // The index after its last run.
        size_t end;
        bool isInitial;
    };

    // The library reads Thai, ideographs and some signs without the layer, and does not say which glyphs it has read.
    void LocateCharacters();
    std::optional<CLayerPosition> FindPlace(const CRect& rect, size_t firstRun, size_t endRun) const;

    CPdfPage page_;
    Lettering lettering_;
    std::unique_ptr<IPageImageSource> image_;
    std::vector<CPageBlock> blocks_;
    // Of each block; empty for those of the layer.
    std::vector<std::function<CRect(const CRect&)>> mappings_;
    // For each line of the page.
    std::vector<CLinePlace> lines_;
};

} // namespace Kestrel
