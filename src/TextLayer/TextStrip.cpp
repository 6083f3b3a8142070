/*
 * Puts the text layer's glyphs for one line at the service of its recognition: they guide
 * binarization, cut zones and spaces, and supply readings for cells. A cell is matched to a glyph
 * by its rectangle on the page, and the glyph's key then looks up a pattern in the classifier. A
 * key without a pattern is learned from the glyph's own code or, through LearnFromCell, from a
 * reading that the caller supplies. The classifier is held by reference, so what one cell teaches
 * is there for later cells with the same key.
 */
#include "TextLayer/TextStrip.h"

#include "Graphemes/Results/CellQuality.h"
#include "Lines/Graph/ImageSplitter.h"
#include "TextLayer/CellMatch.h"
#include "TextLayer/CutZones.h"
#include "TextLayer/StripBinarizer.h"

namespace Kestrel {

namespace {

// The cell is cut out as its glyph is, so the glyph's code may be tried on it.
bool MayTryCode(const CCellMatch& match)
{
    // An italic glyph qualifies only on a line whose slant is not zero, while other glyphs qualify
    // at either slant.
    return match.cell.EndCut().IsLayerCut() && match.glyph.code != Unicode::UnknownSymbol
           && (!match.glyph.Has(GlyphStyle::Italic) || match.cell.Line().GetSlant() != 0);
}

} // namespace

std::optional<CLineLevels> CXTextStrip::Binarize(const CGrayImage& image, const CLineImageInfo& info) const
{
    CXStripBinarizer binarizer(image, line_.glyphs, info);
    if (line_.hasUnfilledGlyph || !binarizer.Binarize())
        return std::nullopt;

    CLineLevels levels{ .binarizedImage = image };
    // Every level starts with the same image. It must be made before CreateImageAboveGapLevel,
    // which changes the binarizer for good; the lower bounds are read last, after that change.
    levels.images.fill(binarizer.CreateImage());
    if (binarizer.AreGapsLighter())
        levels.images[ThinLevel] = binarizer.CreateImageAboveGapLevel();
    levels.thresholds.fill(binarizer.GetLowerBounds());
    return levels;
}

CLayerMatch CXTextStrip::Match(const CLine& line, std::vector<CGap>& gaps)
{
    // The origin comes first because the frame that places the zones is built on it, and the gaps
    // are then marked from those zones.
    CLayerMatch match{ FindLineOrigin(line, line_.glyphs) };
    match.zones = BuildCutZones(line, CLineFrame(line, match.origin), line_.glyphs);
    MarkLineGaps(line, match.zones, line_.glyphs, gaps);
    return match;
}

void CXTextStrip::AdjustSpaces(const CLine& line, std::vector<CGap>& gaps)
{
    MarkLayerSpaces(line, line_.glyphs, gaps);
}

bool CXTextStrip::HasTextBetween(const CLine& line, int left, int right) const
{
    const CLineFrame frame(line);
    return line_.hasOtherInk || std::ranges::any_of(line_.glyphs, [&](const CXGlyph& glyph) {
               // One point stands for the glyph: half its layer box in from the left, but at most
               // one x-height. With an x-height of 20, a layer box 30 wide is tested 15 in and one
               // 60 wide 20 in. Both ends of the range count as inside.
               const int x = glyph.box.left + std::min(glyph.layerBox.Width() / 2, line.XHeight());
               return frame.ToPageX(left) <= x && x <= frame.ToPageX(right);
           });
}

std::optional<int> CXTextStrip::FindGlyph(const CLine& line, const CRect& pageRect, int gapAfter)
{
    return finder_.FindLayerCharForCell(pageRect, gapAfter < 1, line.GetSlant() != 0);
}

bool CXTextStrip::HasGlyphForCell(const CLine& line, const CRect& cell, int gapAfter)
{
    return FindGlyph(line, CLineFrame(line).ToPage(cell), gapAfter).has_value();
}

std::optional<int> CXTextStrip::FindGlyphToLearn(const CImageRecognizer& cell, const CRect& pageRect)
{
    if (!classifier_.CanLearn() || cell.Image().IsEmpty())
        return std::nullopt;
    const std::optional<int> index = FindGlyph(cell.Line(), pageRect, cell.EndCut().Cut().Width());
    // A glyph without a valid key is refused, since patterns are looked up by key.
    return index && line_.glyphs[*index].HasValidKey() ? index : std::nullopt;
}

std::optional<int> CXTextStrip::ClassifyCell(CImageRecognizer& cell, const CGridSet& allowed, CRecResult& result)
{
    const CRect rect = CLineFrame(cell.Line()).ToPage(cell.Image().rect);
    const std::optional<int> index = FindGlyphToLearn(cell, rect);
    if (!index)
        return std::nullopt;
    const CXGlyph& glyph = line_.glyphs[*index];
    cell.layerGlyph = index;
    // A glyph box 16 wide allows 6 columns, so a cell that ends 7 or more past it overreaches.
    // This flag and the glyph's index stay on the cell even when no reading is found below.
    cell.state.overreachesGlyph =
        rect.right - glyph.box.right > std::max(1, Vsk::RoundDivide(3 * glyph.box.Width(), 8));

    const CCellMatch match{ cell, rect, glyph };
    const CXPattern* pattern = classifier_.FindPattern(glyph.Key());
    if (pattern == nullptr) {
        // The first time a key is met, the glyph's code is read and learned, and the new pattern
        // is then handled like a known one. Without a reading nothing is learned, so the key is
        // tried afresh at the next cell.
        const std::optional<CLayerReading> reading = MayTryCode(match) ? match.ReadCode() : std::nullopt;
        if (!reading)
            return std::nullopt;
        pattern = &classifier_.Learn(glyph, match.Observe(*reading));
    }
    // The allowed set limits what is returned, not what is learned: a pattern made just above is
    // kept even if this cell may not use it.
    for (const CXPatternVariant& known : pattern->Variants())
        if (allowed.Has(known.grapheme))
            result.push_back(match.ToVariant(known));
    if (result.empty())
        return std::nullopt;

    // The index returned counts in the result, not among the glyphs. Of equal qualities the first
    // wins.
    const auto best = std::ranges::max_element(result, {}, &CRecVariant::quality);
    if (best->quality > CellQuality::Good && pattern->Variants().front().HasText())
        NoteCharacter(glyph.Key(), pattern->Variants().front().text.front());
    return static_cast<int>(best - result.begin());
}

void CXTextStrip::LearnFromCell(const CImageRecognizer& cell, const CLayerReading& reading)
{
    const CRect rect = cell.GetPageRect();
    if (const std::optional<int> index = FindGlyphToLearn(cell, rect)) {
        const CCellMatch match{ cell, rect, line_.glyphs[*index] };
        match.TeachFont(reading);
        // Unlike ClassifyCell, this learns even when the key already has a pattern.
        classifier_.Learn(match.glyph, match.Observe(reading));
    }
}

void CXTextStrip::NoteCharacter(std::uint64_t textLayerId, char16_t character)
{
    // The upper 32 bits of the key name the font: 0x0000000700000041 belongs to font 7.
    PDFFontExtendedData* const font = classifier_.FindFont(static_cast<uint32_t>(textLayerId >> 32));
    if (font != nullptr && font->GetFontSpaceChar() == character)
        font->VoteFontChar(u' ');
}

std::vector<const CLayerReading*> CXTextStrip::GetReadings(std::uint64_t textLayerId) const
{
    std::vector<const CLayerReading*> readings;
    if (const CXPattern* const pattern = classifier_.FindPattern(textLayerId))
        for (const CXPatternVariant& variant : pattern->Variants())
            readings.push_back(&variant);
    return readings;
}

bool CXTextStrip::IsGlyphKnown(int glyph) const
{
    const CXGlyph& known = line_.glyphs.at(glyph);
    const CXPattern* const pattern = classifier_.FindPattern(known.Key());
    // One variant that is no guess is enough. A pattern without variants leaves the glyph unknown,
    // because all_of holds for an empty list.
    return known.Font().HasLikelyCodes()
           || (pattern != nullptr && !std::ranges::all_of(pattern->Variants(), &CXPatternVariant::isGuess));
}

std::optional<bool> CXTextStrip::IsFontSlanted(int glyph) const
{
    constexpr int ClearBalance = 20;
    const PDFFontExtendedData& font = line_.glyphs.at(glyph).Font();
    // A balance of 21 means slanted and -21 upright, while -20 to 20 leaves the question open. The
    // italic attribute is tested first, so it outweighs even a balance of -30.
    if (font.slantBalance > ClearBalance || font.attributes.Has(GlyphStyle::Italic))
        return true;
    return font.slantBalance < -ClearBalance ? std::optional(false) : std::nullopt;
}

} // namespace Kestrel
