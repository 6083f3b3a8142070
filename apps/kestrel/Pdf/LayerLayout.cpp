/*
 * Lays out a PDF page from its text layer and leads what was read back to that layer. The
 * constructor sorts the visible characters into lines and blocks, and rewrites the runs of the
 * layer in the same order, so that blocks, lines and runs can be walked side by side.
 * ProofreadBlocks makes that walk after recognition. It has to come before InsertBlocks and
 * InsertTurnedText, as inserted blocks have no entry among the lines. Each block has its mapping
 * at the same index, by which ToPage finds its place on the page.
 */
#include "Pdf/LayerLayout.h"

#include "Pdf/LayerSteps.h"

namespace Kestrel {
namespace {

// No font of a PDF file gets it.
constexpr uint32_t SpaceFontId = 0x80000000;
// In ems: the room for accents, tails and overhangs around the boxes of a line.
constexpr double RoomAbove = 0.12;
constexpr double RoomBelow = 0.03;
constexpr double RoomBeside = 0.25;
constexpr double TailOfInitial = 0.08;
// In ems too. A line of these scripts is measured by whole characters, which reach below the base line of their font.
constexpr double IdeographHeight = 0.9;
constexpr double IdeographDescent = 0.08;

CBlockLine ToBlockLine(const CLayerLine& line, CPoint pageSize, Lettering lettering)
{
    const auto ems = [&](double count) { return Round(count * line.fontSize); };
    CRect rect = line.box;
    if (line.isInitial) {
        // The text around it leaves it no room.
        rect.bottom = line.baseLine + ems(TailOfInitial);
    } else {
        rect = rect.Inflated(ems(RoomBeside), 0);
        rect.top -= ems(RoomAbove);
        rect.bottom += ems(RoomBelow);
    }
    rect &= CRect(0, 0, pageSize.x, pageSize.y);
    const bool isIdeographic = lettering == Lettering::Ideographic;
    const int baseLine = line.baseLine + (isIdeographic ? ems(IdeographDescent) : 0);
    const int height = isIdeographic ? ems(IdeographHeight) : Round(line.xHeight);
    // Ideographic text of size 50 has its base line moved down by 4 and a height of 45, so it
    // spans from 41 over the old base line to 4 under it. A height of at least 1 keeps the band
    // from being empty.
    return { rect.top, baseLine - std::max(1, height), baseLine, rect.bottom, rect.left, rect.right };
}

std::vector<CPageBlock> GroupLines(const std::vector<CLayerLine>& lines, const IPageImageSource& image,
                                   Lettering lettering)
{
    std::vector<CPageBlock> blocks;
    for (size_t index = 0; index < lines.size(); ++index) {
        if (index == 0 || !ContinuesPassage(lines, index))
            blocks.push_back({ .image = &image, .flags = BlockFlag::GrayInFastMode });
        CPageBlock& block = blocks.back();
        block.lines.push_back(ToBlockLine(lines[index], { image.GetWidth(), image.GetHeight() }, lettering));
        block.area = block.area.GetRect() | block.lines.back().Rect();
    }
    return blocks;
}

// Puts an initial before the rest of its word.
void JoinInitial(CBlockText& initial, CBlockText& text)
{
    // Nothing tells whether these are words of their own.
    constexpr std::u16string_view ShortWords = u"AIOYÀ";
    std::list<CRecognizerTextWord>& letters = initial.lines.front().words;
    if (letters.empty())
        return;
    const bool mayBeWord = ShortWords.find(letters.back().Best().Text()) != ShortWords.npos;
    // D before ie is marked as continued, while A may stay a word of its own.
    letters.back().variants.front().flags.Set(TextWordFlag::Continued, !mayBeWord);
    std::list<CRecognizerTextWord>& words = text.lines.front().words;
    words.splice(words.begin(), letters);
}

std::unique_ptr<CPageImage> ToPageImage(const CPdfPage& page)
{
    constexpr int Threshold = 160;
    const CPix bilevel = Binarize(ToPix(page), Threshold);
    auto image = std::make_unique<CPageImage>(page.size.x, page.size.y, page.resolution, ToBytes(bilevel));
    image->SetGray({ page.gray.data(), size_t(page.size.x) });
    return image;
}

} // namespace

CPix ToPix(const CPdfPage& page)
{
    CPix pix = Own(pixCreateNoInit(page.size.x, page.size.y, 8));
    for (int y = 0; y < page.size.y; ++y) {
        // The rows of a Pix are padded to whole 32-bit words, so each is copied by itself: 10
        // pixels take 3 words.
        l_uint32* const row = pixGetData(pix.get()) + size_t(y) * pixGetWpl(pix.get());
        std::copy_n(&page.gray[size_t(y) * page.size.x], page.size.x, reinterpret_cast<uint8_t*>(row));
    }
    // Leptonica keeps the first pixel in the highest byte of a word. Without the swap, every four
    // pixels would be reversed on a little-endian machine.
    pixEndianByteSwap(pix.get());
    return pix;
}

CLayerLayout::CLayerLayout(CPdfPage page, std::string documentKey, Lettering lettering)
    : page_(std::move(page)), lettering_(lettering)
{
    KeepVisibleText(page_);
    DropSharedCodes(page_.layer);
    CTextLayer& layer = page_.layer;
    // The lines point into the runs of the layer, which must stay as they are until the new runs
    // have been built.
    const std::vector<CLayerLine> lines = PutInReadingOrder(FindLayerLines(layer, page_.rulings));
    if (lines.empty())
        return;

    // On the heap, so that the pointers in the blocks still hold when the layout is moved.
    image_ = ToPageImage(page_);
    blocks_ = GroupLines(lines, *image_, lettering);
    mappings_.resize(blocks_.size());
    layer.documentKey = std::move(documentKey);
    std::vector<CLayerRun> runs;
    for (const CLayerLine& line : lines) {
        // The spaces get the index that the next font will have, so the font for them must be the
        // first one added afterwards.
        AppendSpacedRuns(line, static_cast<int>(layer.fonts.size()), runs);
        lines_.push_back({ runs.size(), line.isInitial });
    }
    layer.runs = std::move(runs);
    layer.fonts.push_back({ .id = SpaceFontId });
}

CLayerLayout CLayerLayout::LayOutTurnedText(size_t index) const
{
    return { page_.turnedTexts[index](), Layer().documentKey, lettering_ };
}

void CLayerLayout::LocateCharacters()
{
    auto place = lines_.begin();
    size_t firstRun = 0;
    for (CPageBlock& block : blocks_) {
        block.text.lines.resize(block.lines.size());
        for (CRecognizerTextLine& line : block.text.lines) {
            for (CRecognizerTextWord& word : line.words) {
                std::vector<CTextCharacter>& characters = word.variants.front().characters;
                // One known position is enough to leave the whole word as it is.
                if (std::ranges::none_of(characters, [](const auto& known) { return known.layerPosition.has_value(); }))
                    for (CTextCharacter& character : characters)
                        character.layerPosition = FindPlace(character.rect, firstRun, place->end);
            }
            firstRun = place++->end;
        }
    }
}

std::optional<CLayerPosition> CLayerLayout::FindPlace(const CRect& rect, size_t firstRun, size_t endRun) const
{
    const int middle = (rect.left + rect.right) / 2;
    for (size_t run = firstRun; run < endRun; ++run) {
        const std::vector<CLayerCharacter>& characters = Layer().runs[run].characters;
        // Only the place across counts, since the runs are those of one line. Boxes exclude their
        // right edge: a middle of 15 lies in a box from 15 to 22, not in one from 8 to 15.
        const auto place = std::ranges::find_if(characters, [&](const CLayerCharacter& character) {
            return character.box.left <= middle && middle < character.box.right;
        });
        if (place != characters.end())
            return CLayerPosition{ static_cast<int>(run), static_cast<int>(place - characters.begin()) };
    }
    return std::nullopt;
}

void CLayerLayout::ProofreadBlocks(CCodeRecord& codes)
{
    LocateCharacters();
    // Before any correction, so that the record gets what was read and not what Proofread made of
    // it.
    codes.AddPage(Layer(), blocks_);
    auto place = lines_.begin();
    size_t first = 0;
    CPageBlock* initial = nullptr;
    for (CPageBlock& block : blocks_) {
        const bool isInitial = place->isInitial;
        for (size_t line = 0; line < block.lines.size(); ++line, first = place++->end)
            Proofread(block.text.lines[line], block.lines[line],
                      std::span(Layer().runs).subspan(first, place->end - first), Layer(), codes);
        // Only after both have been proofread, each against the runs of its own line.
        if (initial)
            JoinInitial(initial->text, block.text);
        initial = isInitial ? &block : nullptr;
    }
}

CPix CLayerLayout::GetPicture() const
{
    return ToPix(page_);
}

CPix CLayerLayout::GetRest() const
{
    if (blocks_.empty())
        return ToPix(page_);
    // Beside the text of the layer, only pictures and outlines are searched for more.
    const std::vector<CLayerDrawing>& pictures = Layer().pictures;
    return pictures.empty() && page_.outlines.empty() ? nullptr
                                                      : FindOtherText(ToPix(page_), blocks_, pictures, page_.outlines);
}

void CLayerLayout::InsertBlocks(std::span<const CPageBlock> others,
                                const std::function<CRect(size_t, const CRect&)>& toPage)
{
    size_t place = 0;
    for (size_t index = 0; index < others.size(); ++index) {
        const CRect rect = toPage(index, others[index].area.GetRect());
        const auto isBelow = [&](size_t block) {
            const CRect other = ToPage(block, blocks_[block].area.GetRect());
            return other.top > rect.top && other.left < rect.right && rect.left < other.right;
        };
        // The search goes on behind the last insertion, so the others keep their order. One with
        // its top at 300 goes between blocks at 100 and 500 that it overlaps across; with nothing
        // below it, it goes to the end.
        while (place < blocks_.size() && !isBelow(place))
            ++place;
        // The copy must not keep pointing to a picture that this layout does not own.
        blocks_.insert(blocks_.begin() + place, others[index])->image = nullptr;
        mappings_.insert(mappings_.begin() + place, [=](const CRect& part) { return toPage(index, part); });
        ++place;
    }
}

void CLayerLayout::InsertTurnedText(const CLayerLayout& text)
{
    // The mapping holds its own copies of the function and the size, not a reference to the other
    // layout. It clips to the turned page before it goes over to the coordinates of this one.
    InsertBlocks(
        text.blocks_, [toPage = text.page_.toPage, size = text.page_.size](
                          size_t, const CRect& rect) { return toPage(rect & CRect(0, 0, size.x, size.y)); });
}

CRect CLayerLayout::ToPage(size_t block, const CRect& rect) const
{
    return mappings_[block] ? mappings_[block](rect) : rect & CRect(0, 0, page_.size.x, page_.size.y);
}

} // namespace Kestrel
