/*
 * Collects the characters of a page that belong to one line of a block, as glyphs in the
 * coordinates of the block's image, and finds the glyph that fits a given cell. Characters are
 * filtered and sorted first; the steps that remove overlaps, fit spaces and join ligatures rely on
 * that order. The finder keeps a cursor between calls, so cells asked for from left to right are
 * found without starting over.
 */
#include "TextLayer/LineGlyphs.h"

#include "Platform/Vsk/Arithmetic.h"
#include "TextLayer/CoordsConverter.h"

namespace Kestrel {

namespace {

using Vsk::RoundDivide;
using CGlyphs = std::vector<CXGlyph>;

constexpr size_t MaxLigatureLength = 5;

CXGlyph ToGlyph(const CXChar& character, const CPageBlock& block)
{
    constexpr uint32_t White = 0xFFFFFF;
    const CImageMapping mapping(block);
    CXGlyph glyph{ character, std::u16string(1, character.code) };
    glyph.layerBox = mapping.FromPage(glyph.layerBox);
    glyph.box = mapping.FromPage(glyph.box);
    glyph.origin = mapping.FromPage(glyph.origin);
    // An inverted image needs inverted colours as well. Only the copy changes; the page's
    // character keeps its own.
    if (glyph.fillColor && block.image->GetCapabilities().Has(ImageCapability::Inverted))
        *glyph.fillColor ^= White;
    return glyph;
}

bool LiesOnLine(const CXGlyph& glyph, const CRect& line, const CRegion& area)
{
    const auto [x, y] = glyph.origin;
    const CRect& box = glyph.box;
    // At least 55 percent of the height has to reach into the line: a box 20 high needs 11 rows.
    const int most = RoundDivide(55 * box.Height(), 100);
    const int slack = RoundDivide(35 * box.Width(), 100);
    if (line.top > box.bottom - most || box.top + most > line.bottom || line.left >= box.right
        || box.left >= line.right)
        return false;
    if (line.top > y || y - most / 2 > line.bottom || line.left > x + slack || x - slack > line.right)
        return false;
    const int inset = line.Height() / 4;
    const CPoint probe{ std::min(x + inset, (box.right + x) / 2), y - inset };
    return line.Contains(probe)
           && std::ranges::any_of(area.GetRectangles(), [&](const CRect& rect) { return rect.Contains(probe); });
}

// `choose(a, b)` gets the glyphs of different runs whose columns meet, and returns the one to be removed, if any.
template <class Choose>
void RemoveOverlapped(CGlyphs& glyphs, Choose choose)
{
    // An empty text marks a glyph as removed, which works because ToGlyph gives each one a
    // character. Erasing waits until the loops are done, so their iterators stay valid.
    const auto isRemoved = [](const CXGlyph& glyph) { return glyph.text.empty(); };
    // The inner loop may stop at the first box beyond the right edge only because the glyphs are
    // sorted by their left edges.
    for (auto a = glyphs.begin(); a != glyphs.end(); ++a)
        for (auto b = a + 1; b != glyphs.end() && b->box.left <= a->box.right && !isRemoved(*a); ++b)
            if (CXGlyph* const loser = a->run != b->run && !isRemoved(*b) ? choose(*a, *b) : nullptr)
                loser->text.clear();
    std::erase_if(glyphs, isRemoved);
}

int Luma(const CXGlyph& glyph)
{
    // A glyph without a fill is treated as white.
    const uint32_t color = glyph.fillColor.value_or(0xFFFFFF);
    return static_cast<int>((77 * (color & 0xFF) + 150 * (color >> 8 & 0xFF) + 29 * (color >> 16)) >> 8);
}

CXGlyph* FindUnderpainted(CXGlyph& a, CXGlyph& b)
{
    constexpr int MinContrast = 10;
    const CRect common = a.box & b.box;
    // Boxes 22 and 30 wide have to share at least 10 columns. Glyphs of similar brightness both
    // stay, as do those with the same paint order.
    if (common.IsEmpty() || common.Width() < RoundDivide(5 * std::min(a.layerBox.Width(), b.layerBox.Width()), 11)
        || std::abs(Luma(a) - Luma(b)) < MinContrast || a.run->paintOrder == b.run->paintOrder)
        return nullptr;
    return a.run->paintOrder < b.run->paintOrder ? &a : &b;
}

CXGlyph* FindCoveredSpace(CXGlyph& a, CXGlyph& b)
{
    if (a.IsSpace() == b.IsSpace())
        return nullptr;
    CXGlyph& space = a.IsSpace() ? a : b;
    const CXGlyph& letter = a.IsSpace() ? b : a;
    // With a glyph height of 24, the letter may fall short of the space by 3 at either side and
    // still cover it.
    const int slack = RoundLength(a.run->glyphHeight / 8);
    const bool reachesEnd =
        space.box.right - slack <= letter.box.right
        || (letter.Has(GlyphStyle::LigaturePart) && letter.box.left + letter.box.right < 2 * space.box.right);
    return letter.box.left <= space.box.left + slack && reachesEnd ? &space : nullptr;
}

// A very wide space is a tab, whose true end is where the text goes on.
void FitWideSpaces(CGlyphs& glyphs)
{
    // For a box 20 high this starts at a width of 41. The last glyph has nothing to be fitted to
    // and keeps its width.
    for (size_t index = 0; index + 1 < glyphs.size(); ++index)
        if (CXGlyph& glyph = glyphs[index]; glyph.IsSpace() && 2 * glyph.layerBox.Height() < glyph.box.Width())
            glyph.box.right = glyphs[index + 1].box.left;
}

CGlyphs JoinLigatures(const CGlyphs& parts)
{
    CGlyphs glyphs;
    for (const CXGlyph& part : parts) {
        // Parts of a ligature share one box, so sorting has put them side by side in the order of
        // their run. The first part gives the glyph its code and origin; text beyond
        // MaxLigatureLength is dropped.
        const bool continues = !glyphs.empty() && glyphs.back().Has(GlyphStyle::LigaturePart)
                               && part.Has(GlyphStyle::LigaturePart) && part.box == glyphs.back().box;
        if (!continues)
            glyphs.push_back(part);
        else if (glyphs.back().text.size() < MaxLigatureLength)
            glyphs.back().text += part.code;
    }
    return glyphs;
}

// The column that stands for the middle of a cell, were the glyph upright.
int GetCellMiddle(const CRect& cell, const CXGlyph& glyph)
{
    const int rise = glyph.origin.y - cell.bottom;
    // Only a cell high above the base line is corrected. With a glyph height of 24 and a rise of
    // 20, 60 exceeds 48 and the middle moves 8 to the left.
    const bool leans = glyph.Has(GlyphStyle::Italic) && rise > 1 && 3 * rise > 2 * glyph.run->glyphHeight;
    return cell.left + cell.Width() / 2 - (leans ? 2 * rise / 5 : 0);
}

bool FitsIntoGlyph(const CRect& cell, const CXGlyph& glyph, bool isSlanted)
{
    const int width = cell.Width();
    const bool overhangs = std::u16string_view(u"fjJ").find(glyph.code) != std::u16string_view::npos;
    // The cell may stick out further for letters that overhang. A cell 16 wide gets 2 on the left
    // and 6 on the right, or 8 on both sides for f, j and J; italics double the left side.
    int left = std::max(1, RoundDivide(width, overhangs ? 2 : 7));
    const int right = overhangs ? left : std::max(1, RoundDivide(3 * width, 8));
    left += glyph.Has(GlyphStyle::Italic) ? left : isSlanted ? left / 2 : 0;
    return cell.right - glyph.box.right <= right && glyph.box.left - cell.left <= left;
}

} // namespace

CXLineGlyphs BuildLineGlyphs(const CXTextPreprocessor& page, const CPageBlock& block, const CRect& line,
                             const Vsk::CUnicodeSet& alphabet)
{
    const CRect onPage = CImageMapping(block).ToPage(line);
    const CCovering covering = page.FindCoveringPictures(onPage);
    bool hasOtherInk = covering.hasThinPath;
    CGlyphs glyphs;
    for (const CXChar* character : page.FindCharacters(onPage)) {
        // A picture painted later covers this character, so the layer is given up for the whole
        // line, not just for the one glyph.
        if (!character->run->isImageOnly && character->run->paintOrder < covering.lastPictureOrder
            && character->box.Intersects(onPage))
            return {};
        CXGlyph glyph = ToGlyph(*character, block);
        if (!LiesOnLine(glyph, line, block.area))
            continue;
        // Characters that are only part of an image give no glyph, but their ink is reported to
        // the caller.
        if (character->run->isImageOnly)
            hasOtherInk = true;
        else
            glyphs.push_back(std::move(glyph));
    }
    std::ranges::sort(
        glyphs, {},
        [](const CXGlyph& glyph) {
            return std::tuple(glyph.box.left, glyph.box.right, glyph.run->index, glyph.indexInRun);
        });

    // Taken before anything is removed, so a glyph that is painted over still counts.
    const bool hasUnfilledGlyph = std::ranges::any_of(glyphs, [](const CXGlyph& glyph) { return !glyph.fillColor; });
    RemoveOverlapped(glyphs, FindUnderpainted);
    // This also holds for an empty list, so a line without glyphs returns here.
    if (std::ranges::all_of(glyphs, &CXGlyph::IsSpace))
        return {};
    // Spaces get their true width before FindCoveredSpace compares their right edges with the
    // letters.
    FitWideSpaces(glyphs);
    RemoveOverlapped(glyphs, FindCoveredSpace);
    glyphs = JoinLigatures(glyphs);

    // One code outside the alphabet ends the trust in a font. The flag sits on the font itself, so
    // it also applies to lines read later.
    for (const CXGlyph& glyph : glyphs)
        if (glyph.code != u' ' && !alphabet.Has(glyph.code) && glyph.Font().IsTrusted())
            glyph.Font().isUntrusted = true;
    return { std::move(glyphs), hasOtherInk, hasUnfilledGlyph };
}

bool CGlyphFinder::ReachesIntoNext(const CRect& cell, size_t index) const
{
    if (cell.right - glyphs_[index].box.right <= 1 || index + 1 == glyphs_.size())
        return false;
    const CXGlyph& next = glyphs_[index + 1];
    // For a next box at 30 to 42, the cell has to end right of column 34.
    return !next.IsSpace() && cell.right > next.box.left + RoundDivide(next.box.Width(), 3);
}

std::optional<int> CGlyphFinder::FindLayerCharForCell(const CRect& cell, bool overlapsNext, bool isSlanted)
{
    VSK_ASSERT(!glyphs_.empty());
    std::optional<int> best;
    int bestOverlap = 0;
    // A cell left of the cursor's glyph restarts the search at the first glyph, so going back is
    // allowed and only costs time.
    for (size_t index = glyphs_[cursor_].origin.x <= cell.left ? cursor_ : 0; index < glyphs_.size(); ++index) {
        const CXGlyph& glyph = glyphs_[index];
        const int middle = GetCellMiddle(cell, glyph);
        if (middle < glyph.box.left)
            break;
        // For a cell 20 high and 10 wide and a glyph box 30 high the reach is 15, so the middle
        // may lie up to 16 right of the origin.
        const int reach =
            std::max({ RoundDivide(75 * cell.Height(), 100), cell.Width(), RoundDivide(glyph.box.Height(), 5) });
        if (middle > glyph.box.right || middle < glyph.origin.x || middle > glyph.origin.x + reach + 1
            || (!overlapsNext && ReachesIntoNext(cell, index)) || !FitsIntoGlyph(cell, glyph, isSlanted))
            continue;
        const int overlap = std::min(glyph.box.right, cell.right) - std::max(glyph.box.left, cell.left);
        // On equal overlap the later glyph wins if its origin lies left of the cell's middle.
        if (overlap > bestOverlap || (overlap == bestOverlap && middle > glyph.origin.x)) {
            best = static_cast<int>(index);
            bestOverlap = overlap;
        }
    }
    // When nothing fits, the cursor stays where it was for the next cell.
    cursor_ = best.value_or(cursor_);
    return best;
}

} // namespace Kestrel
