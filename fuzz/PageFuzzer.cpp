// Whole small pages in up to three sets of parameters: words in the languages that these name, strokes and blots over
// them, and arbitrary lines and rules. A page may be refused, but nothing may crash, hang or raise an internal error.
#include "Rendering/RenderedText.h"

#include <Kestrel/RecognizerSession.h>

#include <fuzzer/FuzzedDataProvider.h>

namespace Kestrel {
namespace {

// Each input pays for one page, drawn and read in a fixed order. Print renders the phrases once
// per process, and CPageMaker stamps their runs into a bit plane and a grey plane that show the
// same picture, while nextRow_ moves down from line to line across the blocks. Each set of
// parameters is made, registered and given a block, then the first set gets another. Strokes come
// last, over the finished print, and only then do the blocks receive the image and go to
// RecognizePage together.
constexpr int MaxWidth = 480;
constexpr int MaxHeight = 360;
// Repeated entries are weights: 300 is picked three times in six, and Normal below three times in
// eleven.
constexpr int Resolutions[] = { 300, 300, 300, 75, 150, 1200 };
constexpr TextStyle Styles[] = { TextStyle::Normal, TextStyle::Normal, TextStyle::Normal, TextStyle::Typewriter,
                                 TextStyle::Matrix, TextStyle::Index,  TextStyle::OcrA,   TextStyle::OcrB,
                                 TextStyle::E13B,   TextStyle::Cmc7,   TextStyle::Gothic };

struct CPhrase {
    const char* language;
    std::u32string_view text;
    const char* face = "PTF55F.ttf";
    float dotSize = 0;
};

constexpr CPhrase Phrases[] = {
    { "English", U"a long under-" },
    { "English", U"standing (1984)" },
    { "German", U"größer als 4.075,50" },
    { "French", U"« où est-il ? »" },
    { "Russian", U"щедрый съезд" },
    { "Greek", U"το καΐκι", "FreeSerif.otf" },
    { "Armenian", U"շատ լավ է։", "FreeSerif.otf" },
    { "Vietnamese", U"Người Việt", "GentiumBookPlus-Regular.ttf" },
    { "Hebrew", U"הספרן הזקן", "FreeSerif.otf:hebrew" },
    { "Arabic", U"عاد الأولاد", "FreeSerif.otf:arabic" },
    { "Thai", U"เสียงลม", "Laksaman.otf:thai" },
    { "Japanese", U"時計が急に", "wqy-microhei.ttc" },
    { "zh", U"图书馆 A4", "wqy-microhei.ttc" },
    { "zh_Hant", U"圖書館將", "wqy-microhei.ttc" },
    { "Korean", U"오래된 책방", "wqy-microhei.ttc" },
    { "English", U"as typed, 25%", "PTM55F.ttf" },
    { "English", U"in dots 25%", "PTM55F.ttf", 1.1F },
    { "English", U"FORM 0815", "OCRA.ttf" },
    { "OldGerman", U"Der alte Mann", "Blankenburg_UNZ1A.ttf" },
    { "French", U"0123456789", "CMC7.glyphs" },
};

const CRenderedText& Print(size_t phrase)
{
    // Rendered on the first call only and kept in the order of Phrases, so an index into that
    // table is also an index here.
    static const std::vector<CRenderedText> printed = [] {
        std::vector<CRenderedText> texts;
        for (const CPhrase& phrase : Phrases)
            texts.push_back(RenderText(CTypeface(phrase.face), phrase.text,
                                       { .pointSize = 10, .dotSize = phrase.dotSize, .margin = 4 }));
        return texts;
    }();
    return printed[phrase];
}

struct CPrintedParams {
    CRecognizerParams params;
    // In the languages of the parameters.
    std::vector<size_t> phrases;
    // Stays 0 until the caller has registered params. MakeBlock copies it into the block, so
    // registration has to come first.
    int id = 0;
};

class CPageMaker {
public:
    CPageMaker(const uint8_t* data, size_t size) : input_(data, size) {}

    // Both ends are included, and least must not exceed most. Once the input is used up the answer
    // is least, which lets the counted loops end early.
    int Number(int least, int most) { return input_.ConsumeIntegralInRange(least, most); }

    CPrintedParams MakeParams()
    {
        CPrintedParams made;
        std::string languages;
        for (int count = Number(1, 4); count > 0; --count) {
            made.phrases.push_back(Number(0, std::size(Phrases) - 1));
            languages += Phrases[made.phrases.back()].language + std::string(" ");
        }
        CRecognizerParams& params = made.params;
        // Replaces the whole structure, so it has to come before the flags are set.
        params = { CTextLanguage::FromNames(languages), input_.PickValueInArray(Styles) };
        if (input_.ConsumeBool()) {
            params.flags = CParamsFlags::FromWord(input_.ConsumeIntegral<uint32_t>());
            params.processingFlags = CProcessingFlags::FromWord(input_.ConsumeIntegral<uint32_t>());
            params.markedCellCount = Number(0, 20);
        }
        // Bit 0 detects languages and bit 1 restricts words to the dictionary. Only 6 and 7 exceed
        // 5, and both have bit 1 set, so letters serve as punctuation only together with
        // dictionaryWordsOnly.
        const int choices = Number(0, 7);
        params.flags.Set(ParamsFlag::DetectLanguages, choices & 1);
        for (CRecognitionLanguage& language : params.textLanguage.languages) {
            language.dictionaryWordsOnly = choices & 2;
            // A host may take letters for punctuation too, and then a word may begin at any of them.
            if (choices > 5)
                language.leadingPunctuation += language.letters;
        }
        return made;
    }

    // Prints its lines below those of the blocks before it.
    CPageBlock MakeBlock(const CPrintedParams& params)
    {
        CPageBlock block{ .area = Number(0, 15) < 15 ? page_ : MakeRect(), .paramsId = params.id };
        block.kind = static_cast<BlockKind>(Number(1, 4));
        block.flags.Set(BlockFlag::CleanPaper, input_.ConsumeBool()).Set(BlockFlag::Vertical, Number(0, 7) == 7);
        for (int count = Number(1, 4); count > 0; --count) {
            const CBlockLine line = PrintLine(Print(params.phrases[Number(0, params.phrases.size() - 1)]));
            // Print that starts below the page is dropped: on a page of 100 rows, a line starting
            // at row 110 gets top 110 and bottom 100. A block may therefore end up without lines.
            // One kept line in eight is replaced by an arbitrary one, though its ink stays.
            if (line.top < line.bottom)
                block.lines.push_back(Number(0, 7) < 7 ? line : MakeLine());
        }
        // A drop cap needs the index of a line, and without lines the range for it would end at
        // -1.
        for (int count = Number(0, 3); count > 0 && !block.lines.empty(); --count) {
            const CRect rect = MakeRect();
            switch (Number(0, 3)) {
            case 0:
                block.horizontalSeparators.push_back({ rect, rect.Height() });
                break;
            case 1:
                block.verticalSeparators.push_back({ rect, rect.Width() });
                break;
            case 2:
                block.objects.push_back({ rect, Number(0, 3), Number(0, 20), Number(0, 20) });
                break;
            default:
                block.dropCaps.push_back({ rect, Number(0, block.lines.size() - 1) });
            }
        }
        return block;
    }

    // Strokes and blots laid over each other reach further into the library than noise does.
    void AddStrokes()
    {
        for (int count = input_.ConsumeBool() ? Number(0, 200) : 0; count > 0; --count) {
            // The corner may lie just past the last column or row; Invert then clips the stroke
            // away entirely.
            const CPoint corner{ Number(0, page_.right), Number(0, page_.bottom) };
            Invert(CRect(0, 0, Number(1, 24), Number(1, 32)).Shifted(corner.x, corner.y));
        }
    }

    CPageImage MakeImage()
    {
        // The stride is that of the widest page, even when page_ is narrower, because Invert lays
        // out the rows that way.
        CPageImage image(page_.right, page_.bottom, input_.PickValueInArray(Resolutions),
                         { bits_.data(), BytesPerRow });
        if (Number(0, 3) == 3)
            image.SetGray({ gray_.data(), MaxWidth });
        return image;
    }

private:
    // MaxWidth has to stay a multiple of 8, or the last pixels of a row would run into the next.
    static constexpr size_t BytesPerRow = MaxWidth / 8;

    CBlockLine PrintLine(const CRenderedText& print)
    {
        const CRenderedLine& line = print.lines.front();
        const int top = nextRow_;
        for (const CRLERow& row : print.image.Rows()) {
            for (const CRLERun run : row)
                Invert({ run.start, nextRow_, run.end, nextRow_ + 1 });
            ++nextRow_;
        }
        // Ideographs stand on the lower edge of their line and are as high as it is.
        const bool isIdeographic = line.letters.front().character > U'\u2E80';
        const int baseLine = top + (isIdeographic ? line.box.bottom : line.baseLine);
        const int height = isIdeographic ? line.box.Height() : line.xHeight;
        return { top, baseLine - height, baseLine, std::min(nextRow_, page_.bottom) };
    }

    CBlockLine MakeLine()
    {
        const int top = Number(0, page_.bottom - 1);
        const int bottom = Number(top + 1, page_.bottom);
        // The base line may lie outside the line's own rows: with top 100 and bottom 120 it falls
        // between 80 and 125.
        const int baseLine = bottom - Number(-5, 40);
        return { top, baseLine - Number(1, 70), baseLine, bottom };
    }

    CRect MakeRect()
    {
        // The corner stops one short of each edge, so the rectangle has at least one pixel even on
        // a page of one pixel.
        const CPoint corner{ Number(0, page_.right - 1), Number(0, page_.bottom - 1) };
        return { corner.x, corner.y, Number(corner.x + 1, page_.right), Number(corner.y + 1, page_.bottom) };
    }

    void Invert(const CRect& rect)
    {
        // The clipping keeps both writes below inside their buffers, which are sized for the
        // largest page.
        const CRect ink = rect & page_;
        for (int y = ink.top; y < ink.bottom; ++y) {
            for (int x = ink.left; x < ink.right; ++x) {
                // The leftmost pixel is the highest bit: x = 10 changes 0x20 in byte 1 of the row.
                bits_[y * BytesPerRow + x / 8] ^= 0x80 >> x % 8;
                // Turns the paper value 230 into 38 and back, so ink laid over ink becomes paper
                // in both planes.
                gray_[y * MaxWidth + x] ^= 0xC0;
            }
        }
    }

    FuzzedDataProvider input_;
    // These initializers already draw from input_, which must therefore be declared before page_.
    // Each side is full size in at least three cases of four.
    const CRect page_{ 0, 0, Number(0, 3) < 3 ? MaxWidth : Number(1, MaxWidth),
                       Number(0, 3) < 3 ? MaxHeight : Number(1, MaxHeight) };
    std::vector<uint8_t> bits_ = std::vector<uint8_t>(BytesPerRow * MaxHeight);
    std::vector<uint8_t> gray_ = std::vector<uint8_t>(size_t{ MaxWidth } * MaxHeight, 230);
    int nextRow_ = 0;
};

} // namespace
} // namespace Kestrel

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    using namespace Kestrel;
    static const auto session = OpenSession();
    // Keeps the analyzers and the pattern stores alive from one page to the next.
    [[maybe_unused]] static const bool areRegistered = [] {
        for (const CPhrase& phrase : Phrases)
            session->RegisterParams({ CTextLanguage::FromNames(phrase.language) });
        return true;
    }();

    CPageMaker maker(data, size);
    std::vector<CPrintedParams> sets;
    std::vector<CPageBlock> blocks;
    for (int count = maker.Number(1, 3); count > 0; --count) {
        sets.push_back(maker.MakeParams());
        sets.back().id = session->RegisterParams(sets.back().params);
        blocks.push_back(maker.MakeBlock(sets.back()));
    }
    blocks.push_back(maker.MakeBlock(sets.front()));
    maker.AddStrokes();
    const CPageImage image = maker.MakeImage();
    for (CPageBlock& block : blocks)
        block.image = &image;
    try {
        // Only a refusal of the page is accepted. Any other exception leaves the function and
        // stops the fuzzer.
        session->RecognizePage(blocks);
    } catch (const Vsk::CCheckException& refusal) {
        if (refusal.Error() != ERR_KS_BAD_PAGE)
            throw;
    }
    for (const CPrintedParams& set : sets)
        session->ReleaseParams(set.id);
    return 0;
}
