/*
 * Builds glyph outlines from a text drawing, out of rectangles, discs and polygons.
 * ReadDrawnGlyphs feeds the lines in order to a CDrawing, whose keyword lines set the state that
 * later rows and strokes use; a line without a known keyword is a row of pictures. Coordinates
 * stay in the units of the drawing until Finish aligns and scales the glyphs, so the x-height and
 * the advance may stand anywhere in the file.
 */
#include "Rendering/DrawnGlyphs.h"

#include "Platform/Vsk/Files.h"
#include "Platform/Vsk/Strings.h"
#include <Kestrel/Utf8.h>

#include <cmath>
#include <optional>
#include <utility>

namespace Kestrel {
namespace {

using CWords = std::vector<std::string_view>;

// For a word that is no number, stof throws a logic_error, as at() does for a missing word;
// ReadDrawnGlyphs catches both.
float ToNumber(std::string_view word)
{
    return std::stof(std::string(word));
}

class CDrawing {
public:
    void ReadLine(const CWords& words);
    std::map<char32_t, COutline> Finish();

private:
    std::map<char32_t, COutline> glyphs_;
    float xHeight_ = 1;
    float advance_ = 1;
    float pen_ = 1;
    float columnWidth_ = 1;
    float shortInterval_ = 1;
    float longInterval_ = 1;
    // Of the pictures that are being read; the first word is the keyword.
    CWords characters_;
    // Empty if the file gives none, and then all intervals are short.
    CWords intervals_;

    // Makes an empty glyph at the first use, so later rows and strokes add to the same one.
    COutline& GetGlyph(std::string_view character) { return glyphs_[Vsk::FromUtf8(character).at(0)]; }
    void AddPictureRow(const CWords& words);
    void AddStroke(const CWords& words);
};

void CDrawing::ReadLine(const CWords& words)
{
    if (words.empty() || words[0] == ";")
        return;
    if (words[0] == "x-height") {
        xHeight_ = ToNumber(words.at(1));
    } else if (words[0] == "advance") {
        advance_ = ToNumber(words.at(1));
    } else if (words[0] == "pen") {
        pen_ = ToNumber(words.at(1));
    } else if (words[0] == "bars") {
        columnWidth_ = ToNumber(words.at(1));
        shortInterval_ = ToNumber(words.at(2));
        longInterval_ = ToNumber(words.at(3));
    } else if (words[0] == "pictures") {
        characters_ = words;
    } else if (words[0] == "intervals") {
        intervals_ = words;
    } else if (words[0] == "stroke") {
        AddStroke(words);
    } else {
        AddPictureRow(words);
    }
}

void CDrawing::AddPictureRow(const CWords& words)
{
    for (size_t i = 0; i < words.size(); ++i) {
        COutline& glyph = GetGlyph(characters_.at(i + 1));
        // Rows are read from the top down. Each new one lifts what is there and takes its place at
        // the bottom, so the first of three rows ends between 2 and 3.
        glyph.Move(0, 1);
        const std::string_view intervals = intervals_.empty() ? "" : intervals_.at(i + 1);
        float x = 0;
        for (size_t column = 0; column < words[i].size(); ++column) {
            if (words[i][column] == '#')
                glyph.AddRectangle({ x, 0, x + columnWidth_, 1 });
            // Intervals run from left edge to left edge, whether or not the column is black. With
            // "bars 1 2 4" and the intervals 01, the first three columns start at 0, 2 and 6.
            x += column < intervals.size() && intervals[column] == '1' ? longInterval_ : shortInterval_;
        }
    }
}

void CDrawing::AddStroke(const CWords& words)
{
    COutline& glyph = GetGlyph(words.at(1));
    // Points are shifted by the radius, so that the ink of a stroke along 0 starts at 0 instead of
    // half a pen below it.
    const float radius = pen_ / 2;
    std::optional<COutlinePoint> last;
    for (const std::string_view word : std::span(words).subspan(2)) {
        const CWords coordinates = Vsk::Split(word, ",");
        const COutlinePoint to{ ToNumber(coordinates.at(0)) + radius, ToNumber(coordinates.at(1)) + radius };
        // The discs round the ends and fill the corners between the straight pieces.
        glyph.AddDisc(to, radius);
        // The first point has no predecessor and gets only its disc.
        if (const std::optional<COutlinePoint> from = std::exchange(last, to)) {
            // Gives the sideways vector the length of the radius. From 0,0 to 3,4 with radius 1
            // the scale is 0.2, and left becomes -0.8,0.6.
            const float scale = radius / std::hypot(to.x - from->x, to.y - from->y);
            const COutlinePoint left{ (from->y - to.y) * scale, (to.x - from->x) * scale };
            glyph.AddPolygon({ { from->x + left.x, from->y + left.y },
                               { to.x + left.x, to.y + left.y },
                               { to.x - left.x, to.y - left.y },
                               { from->x - left.x, from->y - left.y } });
        }
    }
}

std::map<char32_t, COutline> CDrawing::Finish()
{
    // Adds a blank space unless the file draws one; the loop then gives it the common advance.
    glyphs_.try_emplace(U' ');
    for (auto& [character, glyph] : glyphs_) {
        // The cheque standards align characters by their right edges.
        glyph.Move(advance_ - glyph.GetBox().right, 0);
        glyph.advance = advance_;
        glyph.Scale(1 / xHeight_, 1 / xHeight_);
    }
    // Hands the glyphs over, so a drawing is finished only once.
    return std::move(glyphs_);
}

} // namespace

std::map<char32_t, COutline> ReadDrawnGlyphs(const std::string& path)
{
    const Vsk::CMappedFile file(path);
    CDrawing drawing;
    try {
        for (const std::string_view line :
             Vsk::Split({ reinterpret_cast<const char*>(file.Bytes().data()), file.Bytes().size() }, "\n"))
            drawing.ReadLine(Vsk::Split(line));
    } catch (const std::logic_error&) {
        // A bad number or a missing word is reported with the path of the drawing.
        Vsk::GenerateCheck(Vsk::ERR_BAD_ARCHIVE, path);
    }
    return drawing.Finish();
}

} // namespace Kestrel
