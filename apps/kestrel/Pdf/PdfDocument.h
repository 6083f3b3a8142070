// A PDF file as pictures of pages with their text. Poppler stands behind this, in a module that is loaded only when
// such a file is opened.
#pragma once

#include <Kestrel/TextLayer.h>

#include <functional>
#include <memory>
#include <string_view>

namespace Kestrel {

struct CPdfPage {
    CPoint size;
    int resolution = 0;
    // Rows without padding, 0 for black. The page is turned so that most of its text is upright.
    std::vector<uint8_t> gray;
    // Its upright text, as far as nothing opaque lies over it, with a run for each string. It has no key, and the
    // heights of the letters are unknown.
    CTextLayer layer;
    // The lines and frames of tables and the boxes to be ticked. They are not in the picture.
    std::vector<CRect> rulings;
    // Drawings that may be letters.
    std::vector<CRect> outlines;
    // For each other way that text runs on it: renders that text alone, turned so that it is upright. A plan of a house
    // fills much memory, so none is rendered before its turn to be read.
    std::vector<std::function<CPdfPage()>> turnedTexts;
    // From such a picture to the page that it belongs to.
    std::function<CRect(const CRect&)> toPage;
};

// Failures are thrown, with a message that leaves the names of the file and the page to the caller.
class IPdfDocument {
public:
    virtual ~IPdfDocument() = default;

    virtual int PageCount() const = 0;
    // Pages count from 1.
    virtual CPdfPage RenderPage(int number) = 0;
    // Some data of the last page, as far as it has been rendered, could not be decoded.
    virtual bool IsPageIncomplete() const = 0;
};

// The code for a glyph whose meaning the file does not give: one that no language uses.
constexpr char16_t MakeUpCode(uint32_t glyph)
{
    constexpr char16_t FirstPrivateCode = 0xE000;
    constexpr uint32_t PrivateCodeCount = 6400;
    return static_cast<char16_t>(FirstPrivateCode + glyph % PrivateCodeCount);
}

// Mail programs and servers leave blank lines or headers before a file.
constexpr size_t MaxPdfPreamble = 1024;

constexpr bool HasPdfSignature(std::string_view bytes)
{
    return bytes.substr(0, MaxPdfPreamble).find("%PDF-") != bytes.npos;
}

// False for what is no regular file or cannot be opened.
bool IsPdfFile(const std::string& path);

// The file is read as its pages are, unless its bytes are given; those must outlive the document.
std::unique_ptr<IPdfDocument> OpenPdf(const std::string& path, std::string_view bytes = {});

// The module's side of OpenPdf.
extern "C" IPdfDocument* KestrelOpenPdf(const std::string& path, std::string_view bytes);

} // namespace Kestrel
