/*
 * Gives a rendered page a text layer that agrees with its true lines, and offers ways to disturb
 * that agreement. The constructor walks the true lines and the source text side by side and makes
 * a run of each pair. ShiftCodes and Paint then alter the runs in place, and Read hands the block
 * and the layer to the session together. SpoilLayer applies a drawn number of changes, and all its
 * chance comes from the caller's `choose`.
 */
#include "Support/Session/LayeredPage.h"

#include "Images/Raster/RasterImage.h"

#include <climits>
#include <cmath>

namespace Kestrel {

namespace {

constexpr int FontSize = 50;
constexpr int SideBearing = 1;

// A box reaches as far as the next letter begins.
CLayerRun DescribeLine(const CRenderedLine& line, std::u32string_view text)
{
    CLayerRun run{ .fontSize = FontSize, .glyphHeight = static_cast<double>(line.xHeight) };
    auto letter = line.letters.begin();
    // The line must have at least one letter, since the first is read before the loop.
    int x = letter->box.left - SideBearing;
    for (size_t index = 0; index < text.size(); ++index) {
        // Moves on to the next drawn letter, so that letter[-1] is the current one; spaces have no
        // entry in line.letters. In "ab c", "a" reaches to the start of "b", "b" to its own right
        // edge, and the space to the start of "c". A space before another space, or at the end of
        // the text, gets a box without width.
        letter += text[index] != U' ';
        const bool endsWord = index + 1 == text.size() || text[index + 1] == U' ';
        const int right = endsWord ? letter[-1].box.right + SideBearing : letter->box.left - SideBearing;
        // With the size of 50 this is 40 rows above the base line and 10 below it.
        const CRect box(x, line.baseLine - 4 * FontSize / 5, right, line.baseLine + FontSize / 5);
        run.characters.push_back({ text[index], static_cast<char16_t>(text[index]), { x, line.baseLine }, box });
        x = right;
    }
    return run;
}

// Makes one random change for each call of Spoil. It keeps a reference to the drawing function,
// which must outlive it.
class CSpoiler {
public:
    explicit CSpoiler(const std::function<int(int, int)>& choose) : choose_(choose) {}

    void Spoil(CTextLayer& layer) const
    {
        // There must be a run, and it must have characters, or the range to draw from would be 0
        // to -1.
        CLayerRun& run = Pick(layer.runs);
        // Five of the ten numbers, 5 to 9, fall to the default and change a single character.
        switch (choose_(0, 9)) {
        case 0:
            SpoilRun(run);
            break;
        case 1:
            // The copy lies exactly over its twin. Growing the vector may invalidate `run`, so the
            // new run is reached through back().
            layer.runs.push_back(CLayerRun(run));
            SpoilRun(layer.runs.back());
            break;
        case 2:
            (Flip() ? layer.pictures : layer.paths).push_back({ Moved(Pick(run.characters).box), Moved(0) });
            break;
        case 3:
            layer.fonts.push_back(
                { static_cast<uint32_t>(choose_(-1, 2)), Flip() ? "Caps Italic" : "", {}, {}, Flip() });
            // The range includes fonts.size(), one more than the last index, so a run may name a
            // font that is not there.
            run.font = choose_(0, static_cast<int>(layer.fonts.size()));
            break;
        case 4:
            ShiftRun(run, { choose_(-40, 40), choose_(-40, 40) });
            break;
        default:
            SpoilCharacter(run, choose_(0, static_cast<int>(run.characters.size()) - 1));
        }
    }

private:
    bool Flip() const { return choose_(0, 1) == 1; }

    // The return type is a reference to the element, so what is picked can be changed in place.
    template <class Items>
    auto Pick(Items& items) const -> decltype(items[0])
    {
        return items[choose_(0, static_cast<int>(std::size(items)) - 1)];
    }

    int Moved(int value) const
    {
        constexpr int Extremes[] = { INT_MIN, -32768, -1, 0, 32767, 65536, INT_MAX };
        // One number in six gives an extreme. Otherwise the remainder is taken before the nudge,
        // so a value that is already extreme cannot overflow: INT_MAX becomes 83647, give or take
        // 60.
        return choose_(0, 5) == 5 ? Pick(Extremes) : value % 100000 + choose_(-60, 60);
    }

    CRect Moved(const CRect& rect) const
    {
        return { Moved(rect.left), Moved(rect.top), Moved(rect.right), Moved(rect.bottom) };
    }

    void ShiftRun(CLayerRun& run, CPoint shift) const
    {
        for (CLayerCharacter& character : run.characters) {
            // Empty boxes and those with far coordinates stay where they are, so adding the shift
            // cannot overflow.
            if (CRect(-9999, -9999, 9999, 9999).Contains(character.box | CRect(0, 0, 1, 1))
                && !character.box.IsEmpty()) {
                character.box = character.box.Shifted(shift.x, shift.y);
                character.origin = { character.box.left, character.box.bottom - FontSize / 5 };
            }
        }
    }

    void SpoilRun(CLayerRun& run) const
    {
        constexpr double Lengths[] = { 0, -1, 0.02, 1e-300, 3, 30, 32767, -32767, 1e300, INFINITY, NAN };
        double* const fields[] = { &run.fontSize,    &run.glyphHeight,       &run.characterSpacing,
                                   &run.wordSpacing, &run.horizontalScaling, &run.strokeWidth };
        // Black stands twice to be drawn more often, and nullopt leaves the run without a colour.
        const std::optional<uint32_t> colors[] = { 0, 0, 0x808080, 0xFEFEFE, 0xFFFFFF, UINT32_MAX, std::nullopt };
        *Pick(fields) = Pick(Lengths);
        run.fillColor = Pick(colors);
        run.paintOrder = Flip() ? 0 : Moved(0);
        run.isSkewed = Flip();
        run.renderMode = static_cast<TextRenderMode>(choose_(0, 3));
        run.direction = static_cast<TextDirection>(Flip() ? 0 : choose_(0, 3));
    }

    void SpoilCharacter(CLayerRun& run, int index) const
    {
        constexpr char16_t Codes[] = {
            0, 1, u' ', u'.', u'-', u'f', u'\u00AD', u'\u2028', 0xD800, u'中', 0xFFFD, 0xFFFF
        };
        CLayerCharacter character = run.characters[index];
        // Both 3 and 4 change the code; 4 also marks the character as part of a ligature.
        const int change = choose_(0, 4);
        if (change == 0)
            character.box = Moved(character.box);
        else if (change == 1)
            character.origin = { Moved(character.origin.x), Moved(character.origin.y) };
        else if (change == 2)
            character.glyph = choose_(-1, 127);
        else
            character.code = Flip() ? Pick(Codes) : static_cast<char16_t>(choose_(0, 0x500));
        character.isLigaturePart = change == 4;
        run.characters[index] = character;
        // For change 4, up to seven equal copies go in front of the character; for the others the
        // count is 0.
        run.characters.insert(run.characters.begin() + index, change == 4 ? choose_(0, 7) : 0, character);
    }

    const std::function<int(int, int)>& choose_;
};

} // namespace

// The base class renders the text first, so truth.lines is ready here. The lines of `text` are
// matched to it by their order.
CLayeredPage::CLayeredPage(std::u32string_view text, const std::string& font)
    : CRenderedPage(text, font), layer{ "document", { { .name = "Demo Regular" } } }
{
    for (const CRenderedLine& line : truth.lines) {
        const std::u32string_view words = text.substr(0, text.find(U'\n'));
        layer.runs.push_back(DescribeLine(line, words));
        // The last line may have no line break after it, and the minimum keeps the cut within the
        // text.
        text.remove_prefix(std::min(text.size(), words.size() + 1));
    }
}

// Counts from the space and wraps after "~": with a shift of 1, "a" becomes "b" and "~" becomes a
// space. Glyphs and boxes keep their values. A negative sum would stay negative under %, so the
// shift must not take a code below the space.
void CLayeredPage::ShiftCodes(int shift)
{
    constexpr int PrintableCount = 95;
    for (CLayerRun& run : layer.runs)
        for (CLayerCharacter& character : run.characters)
            character.code = static_cast<char16_t>(u' ' + (character.code - u' ' + shift) % PrintableCount);
}

// Pixels are appended row by row without padding. The ink is repeated in the three colour bytes of
// the runs, 0x37 giving 0x373737, so that the layer agrees with the print.
void CLayeredPage::Paint(uint8_t ink, const std::function<uint8_t(int x)>& paper)
{
    const CRasterImage print(truth.image);
    std::vector<uint8_t> gray;
    for (int y = 0; y < print.Height(); ++y)
        for (int x = 0; x < print.Width(); ++x)
            gray.push_back(print.IsBlack(x, y) ? ink : paper(x));
    image.SetGray({ gray.data(), static_cast<size_t>(print.Width()) });
    for (CLayerRun& run : layer.runs)
        run.fillColor = ink * 0x010101;
}

// The id must come from the same session. Unlike the base class's Read, this one registers no
// parameters and passes the layer on.
std::string CLayeredPage::Read(IRecognizerSession& session, int paramsId, IRecognizerCallback* callback)
{
    block.paramsId = paramsId;
    session.RecognizePage({ &block, 1 }, callback, &layer);
    return Text();
}

int CLayeredPage::CountRecognizedCharacters() const
{
    int count = 0;
    for (const CRecognizerTextWord& word : Words())
        for (const CTextCharacter& character : word.Best().characters)
            count += character.grapheme >= 0;
    return count;
}

// The first number drawn is the count of changes; 0 leaves the layer as it was.
void SpoilLayer(CTextLayer& layer, const std::function<int(int, int)>& choose)
{
    for (int count = choose(0, 40); count > 0; --count)
        CSpoiler(choose).Spoil(layer);
}

} // namespace Kestrel
