// Turns recognized pages into the UTF-8 of an output format. A document is its opening, its pages and its closing.
#pragma once

#include <Kestrel/PageBlock.h>

#include <functional>
#include <memory>
#include <span>

namespace Kestrel {

struct CRecognizedPage {
    std::string imageName;
    CPoint size;
    int resolution = 0;
    std::span<const CPageBlock> blocks;
    // From the coordinates of a block to those of the image file.
    std::function<CRect(size_t block, const CRect&)> toFile;
};

class IDocumentWriter {
public:
    virtual ~IDocumentWriter() = default;

    virtual std::string Opening() const { return {}; }
    // `index` counts the pages of the document from 0.
    virtual std::string Page(const CRecognizedPage& page, int index) const = 0;
    virtual std::string Closing() const { return {}; }
    virtual std::string FileExtension() const = 0;
};

// Keeps the lines, with a blank line between blocks and a form feed between pages.
std::unique_ptr<IDocumentWriter> CreateTextWriter();
std::unique_ptr<IDocumentWriter> CreateHocrWriter();

} // namespace Kestrel
