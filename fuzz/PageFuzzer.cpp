// Whole small pages with arbitrary blocks, lines, rules and parameters. A page may be refused, but nothing may crash,
// hang or raise an internal error.

#include <Kestrel/RecognizerSession.h>

#include <fuzzer/FuzzedDataProvider.h>

namespace Kestrel {
namespace {

constexpr int MaxWidth = 400;
constexpr int MaxHeight = 160;
constexpr int Resolutions[] = { 300, 75, 150, 1200 };
constexpr const char* LanguageLists[] = { "English", "English", "English", "ja", "zh,en", "zh_Hant", "ko,en" };
constexpr TextStyle Styles[] = { TextStyle::Normal, TextStyle::Normal, TextStyle::Normal, TextStyle::Typewriter,
                                 TextStyle::Matrix, TextStyle::Index,  TextStyle::OcrA,   TextStyle::OcrB,
                                 TextStyle::E13B,   TextStyle::Cmc7,   TextStyle::Gothic };

class CPageMaker {
public:
    CPageMaker(const uint8_t* data, size_t size) : input_(data, size) {}

    CRecognizerParams MakeParams()
    {
        CRecognizerParams params{ CTextLanguage::FromNames(input_.PickValueInArray(LanguageLists)),
                                  input_.PickValueInArray(Styles) };
        if (input_.ConsumeBool()) {
            params.flags = CParamsFlags::FromWord(input_.ConsumeIntegral<uint32_t>());
            params.processingFlags = CProcessingFlags::FromWord(input_.ConsumeIntegral<uint32_t>());
        }
        return params;
    }

    CPageBlock MakeBlock(const CPageImage& image, int paramsId)
    {
        CPageBlock block{ &image, input_.ConsumeBool() ? MakeRect() : page_, paramsId };
        block.kind = static_cast<BlockKind>(Number(1, 4));
        block.flags.Set(BlockFlag::CleanPaper, input_.ConsumeBool()).Set(BlockFlag::Vertical, input_.ConsumeBool());
        const CRect area = block.area.GetRect();
        for (int count = Number(1, 4); count > 0; --count) {
            CBlockLine& line = block.lines.emplace_back();
            line.top = Number(area.top, area.bottom - 1);
            line.bottom = area.bottom - Number(0, area.bottom - line.top - 1);
            line.baseLine = line.bottom - Number(-5, 40);
            line.meanLine = line.baseLine - Number(1, 70);
        }
        for (int count = Number(0, 3); count > 0; --count) {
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

    // Strokes and blots laid over each other, which reach further into the library than noise does.
    CPageImage MakeImage()
    {
        const int resolution = input_.PickValueInArray(Resolutions);
        const bool isGray = Number(0, 3) == 3;
        const size_t bytesPerRow = (page_.right + 7) / 8;
        std::vector<uint8_t> bits(bytesPerRow * page_.bottom);
        std::vector<uint8_t> gray(page_.Area(), 230);
        for (int count = Number(0, 200); count > 0; --count) {
            const CPoint corner{ Number(0, page_.right), Number(0, page_.bottom) };
            const CRect stroke = CRect(0, 0, Number(1, 24), Number(1, 32)).Shifted(corner.x, corner.y) & page_;
            for (int y = stroke.top; y < stroke.bottom; ++y) {
                for (int x = stroke.left; x < stroke.right; ++x) {
                    bits[y * bytesPerRow + x / 8] ^= 0x80 >> x % 8;
                    gray[y * page_.right + x] ^= 0xC0;
                }
            }
        }
        CPageImage image(page_.right, page_.bottom, resolution, { bits.data(), bytesPerRow });
        if (isGray)
            image.SetGray({ gray.data(), static_cast<size_t>(page_.right) });
        return image;
    }

private:
    int Number(int least, int most) { return input_.ConsumeIntegralInRange(least, most); }

    CRect MakeRect()
    {
        const CPoint corner{ Number(0, page_.right - 1), Number(0, page_.bottom - 1) };
        return { corner.x, corner.y, Number(corner.x + 1, page_.right), Number(corner.y + 1, page_.bottom) };
    }

    FuzzedDataProvider input_;
    const CRect page_{ 0, 0, Number(1, MaxWidth), Number(1, MaxHeight) };
};

} // namespace
} // namespace Kestrel

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    using namespace Kestrel;
    static const auto session = OpenSession();
    // Keeps the analyzer and the pattern stores alive from one page to the next.
    [[maybe_unused]] static const bool areRegistered = [] {
        for (const char* names : LanguageLists)
            session->RegisterParams({ CTextLanguage::FromNames(names) });
        return true;
    }();

    CPageMaker maker(data, size);
    const int paramsId = session->RegisterParams(maker.MakeParams());
    const CPageImage image = maker.MakeImage();
    CPageBlock blocks[] = { maker.MakeBlock(image, paramsId), maker.MakeBlock(image, paramsId) };
    try {
        session->RecognizePage(blocks);
    } catch (const Vsk::CCheckException& refusal) {
        if (refusal.Error() != ERR_KS_BAD_PAGE)
            throw;
    }
    session->ReleaseParams(paramsId);
    return 0;
}
