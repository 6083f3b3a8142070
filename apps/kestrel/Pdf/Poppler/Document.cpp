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
constexpr uint8_t White = 255;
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
    // Text that runs another way is read from pictures of its own.
    bool hasOnlyLevelText = false;
    // That such a picture shows.
    const CTurnedText* turnedText = nullptr;

    bool operator==(const CView&) const = default;
};

// Those that are worth a picture of their own, the longest first.
std::vector<CTurnedText> ChooseTurnedTexts(const CPageContents& contents)
{
    // The letters of a text along a curve have a course each, and so has nearly every name on a map.
    constexpr int FewestGlyphs = 3;
    constexpr size_t MostTexts = 12;
    std::vector<CTurnedText> texts;
    for (const auto& [course, text] : contents.texts)
        if (!IsNearlyLevel(course)
            && (text.glyphCount >= FewestGlyphs || (text.glyphCount > 0 && course % CoursesPerQuarter == 0)))
            texts.push_back(text);
    std::ranges::stable_sort(texts, std::greater(), &CTurnedText::glyphCount);
    texts.resize(std::min(texts.size(), MostTexts));
    return texts;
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
    const bool isFax = std::min(across, down) < 0.95 * finer;
    return CView{ .across = isFax ? finer : across, .down = isFax ? finer : down };
}

CView ChooseView(const CPageContents& contents, const Page& page)
{
    // A stamp or a running head on a scan is not worth resampling it for.
    constexpr int MaxGlyphsOnScan = 200;
    constexpr double MinStampResolution = 190;
    constexpr int Quarters[] = { 0, 1, 2, -1 };
    const auto countGlyphs = [&](int quarters) { return contents.CountGlyphs(quarters * CoursesPerQuarter); };
    const int turn = *std::ranges::max_element(Quarters, {}, countGlyphs);
    const int glyphCount = countGlyphs(turn);
    const std::optional<CView> scan = FitViewToScan(contents.mainPicture, page);
    if (scan && (glyphCount == 0 || (glyphCount <= MaxGlyphsOnScan && scan->across >= MinStampResolution)))
        return *scan;
    // Most of the text becomes upright.
    return { .rotation = (4 - turn) % 4 * 90 };
}

// The print on a very large page is large too, as a rule.
void CoarsenToFit(CView& view, const Page& page)
{
    const double width = page.getCropWidth() * view.across / PointsPerInch;
    const double height = page.getCropHeight() * view.down / PointsPerInch;
    const double excess = std::max({ 1.0, width / MaxSide, height / MaxSide, std::sqrt(width * height / MaxPixels) });
    view.across /= excess;
    view.down /= excess;
    if (!(std::min(view.across, view.down) >= MinScanResolution))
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
        const bool mayHaveText = contents.mayHaveText;
        const bool isBlank = !mayHaveText && contents.rulings.empty() && contents.layer.paths.empty();
        if (page == nullptr || (complaints.hasSlip && isBlank))
            throw std::runtime_error("the page is damaged");

        CView view = ChooseView(contents, *page);
        CoarsenToFit(view, *page);
        // The layer must have the coordinates of the picture.
        if (view != CView())
            contents = Inspect(number, view);
        // The layout analysis of scans knows such columns.
        if (2 * contents.stackedGlyphs > contents.CountGlyphs(0))
            contents = {};
        const bool hasText = contents.CountGlyphs(0) > 0;
        const std::vector<CTurnedText> turnedTexts = ChooseTurnedTexts(contents);
        view.hasOnlyLevelText = hasText || !turnedTexts.empty();
        CPdfPage result = Render(number, view, std::move(contents), hasText);
        // The empty boxes of a form would pass for letters.
        if (!mayHaveText)
            std::ranges::fill(result.gray, White);
        for (const CTurnedText& text : turnedTexts)
            result.turnedTexts.push_back(
                [=, this, pageSize = result.size] { return RenderTurnedText(number, view, text, pageSize); });
        return result;
    }

    bool IsPageIncomplete() const override { return complaints.hasBrokenData; }

private:
    CPageContents Inspect(int number, const CView& view)
    {
        CLayerDevice device(view.turnedText);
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
        constexpr CRect WholePage(0, 0, -1, -1);
        const CRect& part = view.turnedText ? view.turnedText->bounds : WholePage;
        file_.displayPageSlice(&device, number, view.across, view.down, view.rotation, false, true, false, 0, 0,
                               part.Width(), part.Height(), nullptr, nullptr, noteAnnotation, &device);
        complaints.hasBrokenData |= TellsOfLoss(printed.Text());
    }

    CPdfPage RenderTurnedText(int number, CView view, CTurnedText text, CPoint pageSize)
    {
        text.Crop(pageSize);
        if (text.bounds.IsEmpty())
            return {};
        view.turnedText = &text;
        CPdfPage result = Render(number, view, Inspect(number, view), true);
        result.toPage = [text](const CRect& part) { return text.ToPage(part); };
        return result;
    }

    CPdfPage Render(int number, const CView& view, CPageContents contents, bool hasText)
    {
        SplashColor white = { White };
        const std::unique_ptr<CPagePainter> device =
            hasText ? std::make_unique<CTextPainter>(view.turnedText, splashModeMono8, 1, false, white)
                    : std::make_unique<CPagePainter>(splashModeMono8, 1, false, white);
        // The recognizer takes for ink what has the very colour of the glyph.
        device->setFontAntialias(!hasText);
        device->setVectorAntialias(!hasText);
        if (view.hasOnlyLevelText)
            device->LeaveOutTurnedText();
        device->startDoc(&file_);
        Display(*device, number, view);

        const SplashBitmap& bitmap = *device->getBitmap();
        const CPoint size{ bitmap.getWidth(), bitmap.getHeight() };
        if (contents.letterLikeShapes < MinShapesForText)
            contents.shapes.clear();
        return { .size = size,
                 .resolution = static_cast<int>(std::lround(view.across)),
                 .gray = { bitmap.getDataPtr(), bitmap.getDataPtr() + size_t(size.x) * size.y },
                 .layer = std::move(contents.layer),
                 .rulings = std::move(contents.rulings),
                 .outlines = std::move(contents.shapes) };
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
