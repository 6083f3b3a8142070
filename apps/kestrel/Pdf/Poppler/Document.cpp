// Opens a PDF file with Poppler, and renders its pages.
#include "Input/DecoderMessages.h"
#include "Pdf/PdfDocument.h"
#include "Pdf/Poppler/LayerDevice.h"
#include "Pdf/Poppler/Painters.h"

#include <Annot.h>
#include <ErrorCodes.h>
#include <GlobalParams.h>
#include <PDFDoc.h>
#include <Stream.h>
#include <splash/SplashBitmap.h>

#include <cmath>
#include <ranges>
#include <stdexcept>

namespace Kestrel {
namespace {

constexpr double PointsPerInch = 72;
constexpr double TextResolution = 300;
// A scan outside this range is rendered as text is.
constexpr double MinScanResolution = 50;
constexpr double MaxScanResolution = 1300;
constexpr double MaxSide = 16000;
constexpr double MaxPixels = 150e6;
// Fewer outlines than this are bullets and ornaments.
constexpr int MinShapesForText = 12;

// Poppler tells of damage only through a callback, and goes on. Many sound pages have slips of syntax too.
struct CComplaints {
    bool hasSlip = false;
    bool hasBrokenData = false;
} complaints;

void NoteError(ErrorCategory category, Goffset, const char* message)
{
    constexpr std::string_view SignsOfLoss[] = {
        "flate stream",        "LZW stream",         "CCITTFax",        "JBIG2",
        "Unterminated string", "End of file inside", "No font in show", "Couldn't create a font",
    };
    if (category != errSyntaxError && category != errIO)
        return;
    complaints.hasSlip = true;
    for (const std::string_view sign : SignsOfLoss)
        complaints.hasBrokenData |= std::string_view(message).find(sign) != sign.npos;
}

// How a page is laid on the device.
struct CView {
    double across = TextResolution;
    double down = TextResolution;
    // In degrees, clockwise.
    int rotation = 0;

    bool operator==(const CView&) const = default;
};

// The turns that make text upright, beginning with that for most of the text.
std::vector<int> FindRotations(const CPageContents& contents)
{
    std::vector<int> rotations;
    for (int direction = 0; direction < std::ssize(contents.glyphCounts); ++direction)
        if (contents.glyphCounts[direction] > 0)
            rotations.push_back((360 - 90 * direction) % 360);
    std::ranges::stable_sort(rotations, std::greater(),
                             [&](int rotation) { return contents.glyphCounts[(360 - rotation) % 360 / 90]; });
    return rotations;
}

// The view in which the main picture gets a pixel of the device for each of its own, if it fills the page.
std::optional<CView> FitViewToScan(const CMainPicture& picture, const Page& page)
{
    const double pageArea = page.getCropWidth() * page.getCropHeight() * std::pow(TextResolution / PointsPerInch, 2);
    // Poppler gives a picture every pixel that it touches, which is one more than it is wide.
    constexpr double Shortfall = 0.999;
    const double across = TextResolution * (picture.pixels.x - Shortfall) / picture.width;
    const double down = TextResolution * (picture.pixels.y - Shortfall) / picture.height;
    const double finer = std::max(across, down);
    if (2 * static_cast<double>(picture.bounds.Area()) < pageArea
        || !(finer >= MinScanResolution && finer <= MaxScanResolution))
        return std::nullopt;
    // The pixels of a fax are not square.
    return std::min(across, down) < 0.95 * finer ? CView{ finer, finer } : CView{ across, down };
}

CView ChooseView(const CPageContents& contents, const Page& page)
{
    // A stamp or a running head on a scan is not worth resampling it for.
    constexpr int MaxGlyphsOnScan = 200;
    constexpr double MinStampResolution = 190;
    const int glyphCount = std::ranges::max(contents.glyphCounts);
    const std::optional<CView> scan = FitViewToScan(contents.mainPicture, page);
    if (scan && (glyphCount == 0 || (glyphCount <= MaxGlyphsOnScan && scan->across >= MinStampResolution)))
        return *scan;
    return { .rotation = glyphCount > 0 ? FindRotations(contents).front() : 0 };
}

void CheckSize(const Page& page, const CView& view)
{
    const double width = page.getCropWidth() * view.across / PointsPerInch;
    const double height = page.getCropHeight() * view.down / PointsPerInch;
    if (!(std::max(width, height) <= MaxSide && width * height <= MaxPixels))
        throw std::runtime_error("the page is too large to be rendered");
}

class CPopplerDocument final : public IPdfDocument {
public:
    CPopplerDocument(const std::string& path, std::string_view bytes)
        : file_(bytes.empty() ? PDFDoc(std::make_unique<GooString>(path))
                              : PDFDoc(new MemStream(bytes.data(), 0, std::ssize(bytes), Object(objNull))))
    {
        if (file_.getErrorCode() == errEncrypted)
            throw std::runtime_error("the PDF file is locked with a password");
        if (!file_.isOk() || (pageCount_ = file_.getNumPages()) == 0)
            throw std::runtime_error("the PDF file is damaged or cut short");
    }

    int PageCount() const override { return pageCount_; }

    CPdfPage RenderPage(int number) override
    {
        complaints = {};
        const Page* const page = file_.getPage(number);
        CPageContents contents = page ? Inspect(number, {}) : CPageContents();
        if (page == nullptr || (complaints.hasSlip && contents.isBlank))
            throw std::runtime_error("the page is damaged");

        // The layout analysis of scans knows such columns.
        if (2 * contents.stackedGlyphs > contents.glyphCounts.front())
            contents = {};

        const CView view = ChooseView(contents, *page);
        CheckSize(*page, view);
        const std::vector<int> rotations = FindRotations(contents);
        const bool hasText = !rotations.empty();
        // The layer must have the coordinates of the picture.
        if (hasText && view != CView())
            contents = Inspect(number, view);
        CPdfPage result = RenderWith(std::move(contents), number, view, hasText);
        // A stamp that runs another way than the scan under it is not worth rendering that once more.
        const bool isScan = view != CView{ .rotation = view.rotation };
        if (!isScan)
            for (const int rotation : std::views::drop(rotations, 1))
                result.turnedTexts.push_back([=, this] { return RenderTurnedText(number, view.rotation, rotation); });
        return result;
    }

    bool IsPageIncomplete() const override { return complaints.hasBrokenData; }

private:
    CPageContents Inspect(int number, const CView& view)
    {
        CLayerDevice device;
        const auto noteAnnotation = [](Annot* annotation, void* data) {
            CLayerDevice& layer = *static_cast<CLayerDevice*>(data);
            layer.EndField();
            if (annotation->getType() == Annot::typeWidget)
                layer.BeginField();
            return true;
        };
        Display(device, number, view, noteAnnotation);
        return device.TakeContents();
    }

    void Display(OutputDev& device, int number, const CView& view, bool (*noteAnnotation)(Annot*, void*) = nullptr)
    {
        // All that the decoder of photographs does is print.
        const CPrintedMessages printed;
        file_.displayPage(&device, number, view.across, view.down, view.rotation, false, true, false, nullptr, nullptr,
                          noteAnnotation, &device);
        complaints.hasBrokenData |= TellsOfLoss(printed.Text());
    }

    CPdfPage RenderTurnedText(int number, int rotationOfPage, int rotation)
    {
        const CView view{ .rotation = rotation };
        CPdfPage text = RenderWith(Inspect(number, view), number, view, true);
        text.turn = (rotation - rotationOfPage + 360) % 360;
        return text;
    }

    CPdfPage RenderWith(CPageContents contents, int number, const CView& view, bool hasText)
    {
        CPdfPage page = Render(number, view, hasText);
        if (contents.letterLikeShapes >= MinShapesForText)
            page.outlines = std::move(contents.shapes);
        page.layer = std::move(contents.layer);
        page.rulings = std::move(contents.rulings);
        return page;
    }

    CPdfPage Render(int number, const CView& view, bool hasText)
    {
        SplashColor white = { 0xFF };
        const std::unique_ptr<SplashOutputDev> device =
            hasText ? std::make_unique<CTextPainter>(splashModeMono8, 1, false, white)
                    : std::make_unique<CPagePainter>(splashModeMono8, 1, false, white);
        // The recognizer takes for ink what has the very colour of the glyph.
        device->setFontAntialias(!hasText);
        device->setVectorAntialias(!hasText);
        device->startDoc(&file_);
        Display(*device, number, view);

        const SplashBitmap& bitmap = *device->getBitmap();
        const CPoint size{ bitmap.getWidth(), bitmap.getHeight() };
        return { size,
                 static_cast<int>(std::lround(view.across)),
                 { bitmap.getDataPtr(), bitmap.getDataPtr() + size_t(size.x) * size.y } };
    }

    PDFDoc file_;
    int pageCount_ = 0;
};

} // namespace

IPdfDocument* KestrelOpenPdf(const std::string& path, std::string_view bytes)
{
    static const GlobalParamsIniter poppler(NoteError);
    return new CPopplerDocument(path, bytes);
}

} // namespace Kestrel
