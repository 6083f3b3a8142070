/*
 * Links a cell of the recognized image with the glyph of the text layer that lies there. For an
 * unknown glyph, ReadCode turns the layer's code into a reading, TeachFont compares a reading with
 * the code and updates the font's statistics, and Observe packs it with size and look for
 * learning. For a known glyph, ToVariant goes the other way and makes a learned variant into a
 * candidate for the cell, marked down where cell and glyph fit badly.
 */
#include "TextLayer/CellMatch.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Graphemes/Results/CellQuality.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Lines/Graph/ImageSplitter.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Recognizers/CellRequest.h"
#include "TextLayer/LineFrame.h"

namespace Kestrel {

namespace {

// What a code is worth when nothing but the layer speaks for it.
constexpr int UnprovenConfidence = 43;

CGridSet FindGraphemes(const CTranslationTable& table, const CXGlyph& glyph)
{
    const auto isText = [&](const CTranslation& form) {
        // A weak form counts only if it also carries one of the look-alike flags.
        return form.text == glyph.text && form.ServesCase(glyph.Has(GlyphStyle::Capitals))
               && (!form.flags.Has(TranslationFlag::Weak) || form.flags.HasAny(LookAlikeTranslationFlags));
    };
    CGridSet found;
    for (const GridId grapheme : table.Graphemes())
        if (std::ranges::any_of(table.GetTranslations(grapheme), isText) && !StemRunGrids().Has(grapheme))
            found.Add(grapheme);
    return found;
}

// The candidates must not be empty. When none of them has omnifont patterns, the first one is
// returned.
GridId FindNearestGrapheme(const CGridSet& candidates, const CImageRecognizer& cell)
{
    const COmnifontPatterns& patterns = *CRecognizerStores::ForTextType(cell.GetTextType()).omnifont;
    GridId nearest = *candidates.begin();
    int leastDistance = INT_MAX;
    for (const GridId grapheme : candidates) {
        if (!patterns.HasPatterns(grapheme))
            continue;
        const int distance = patterns.FindBestPatternOfGrapheme(grapheme, cell.RecognizerImage(), false).distance;
        if (distance < leastDistance)
            std::tie(nearest, leastDistance) = std::pair(grapheme, distance);
    }
    return nearest;
}

template <class Predicate>
bool HasTranslation(GridId grapheme, Predicate predicate)
{
    return std::ranges::any_of(GetGlobalTranslationTable().GetTranslations(grapheme), predicate);
}

// The font is sound so far, and the glyph is just where the cell is.
bool IsCodeCredible(const CCellMatch& match)
{
    const auto& [cell, rect, glyph] = match;
    // The sums of the edges are twice the centres, so the centres may differ by less than a
    // quarter of the glyph's width. For a glyph from 100 to 120 and a cell from 104 to 122 the
    // sums differ by 6, and 12 < 20 passes.
    return glyph.code == glyph.glyph && !glyph.Has(GlyphStyle::NamelessFont) && glyph.Font().IsTrusted()
           && 2 * std::abs(rect.left + rect.right - glyph.box.left - glyph.box.right) < glyph.box.Width();
}

// Width in relation to the scaled font size, so that one glyph can be compared across sizes. A
// width of 12 with a product of 240 gives 500. With a product of 100 it would give 1200, which is
// out of range, so the plain width 12 is returned.
int GetSize(const CCellMatch& match)
{
    const int width = std::max(1, match.rect.Width());
    const double size = 10000.0 * width / std::max(match.glyph.run->fontSize * match.glyph.run->horizontalScaling, 1.0);
    return size >= 1.5 && size < 1000.5 ? RoundLength(size) : width;
}

int GetPenalty(const CCellMatch& match, const CXPatternVariant& known)
{
    const auto& [cell, rect, glyph] = match;
    const CImageSplitter& end = cell.EndCut();
    // The cell ends left of the middle of the glyph, so it holds only a part of it.
    const bool endsEarly = end.GetGapWidth() < 0
                           && 2 * CLineFrame(cell.Line()).ToPageX(end.Cut().Right()) < glyph.box.left + glyph.box.right;
    const bool takesInNext = !endsEarly && cell.GetInnerGapCount() > 0 && rect.right > glyph.box.right;
    // Page coordinates grow downwards: a comma or full stop whose top is more than half the glyph
    // height above the origin sits too high for one.
    const bool isHighStop =
        (known.text == u"," || known.text == u".") && 2 * (glyph.origin.y - rect.top) > glyph.run->glyphHeight;
    // The relative difference in size counts 20 points per 100 percent. A known size of 50 against
    // 55 costs 2, an early end adds 3, and each of the other signs adds 5.
    return Vsk::RoundDivide(20 * std::abs(known.Size() - GetSize(match)), known.Size()) + 3 * endsEarly
           + 5 * (takesInNext + isHighStop + known.isReshaped);
}

// Such as a dash or a quote, which may lie at any height.
bool FloatsFreely(const CXPatternVariant& known)
{
    const auto isText = [&](const CTranslation& form) {
        return form.ServesCase(known.isSmallCaps) && form.Holds(known.text.front());
    };
    if (!known.HasText() || !HasTranslation(known.grapheme, isText))
        return false;
    CGeometryList geometries;
    GetGlobalTranslationTable().CollectGeometriesInSet(geometries, known.grapheme, Vsk::CUnicodeSet(known.text),
                                                       known.isSmallCaps);
    // This also holds for an empty list, so a form without geometries counts as floating.
    return std::ranges::all_of(geometries,
                               [](const CGeometryRecord* geometry) { return geometry->bottom == Geometry::AnyBottom; });
}

ScriptPosition GetPosition(const CCellMatch& match, const CXPatternVariant& known)
{
    const CLineImageInfo& line = match.cell.Line().TopLevelImage()->LineInfo();
    const int h = line.XHeight();
    // Positive when the glyph stands above the base line. With an x-height of 40, a rise of 13
    // makes a superscript; a drop of 9 makes a subscript only if the cell is less than 45 high,
    // because taller cells are taken for normal letters.
    const int rise = line.origin.y + line.baseLine - match.glyph.origin.y;
    const bool isRaised = 10 * rise > 3 * h;
    const bool isLowered = -10 * rise > 2 * h && match.rect.Height() - h < h / 8;
    if ((!isRaised && !isLowered) || FloatsFreely(known))
        return ScriptPosition::Normal;
    return isRaised ? ScriptPosition::Superscript : ScriptPosition::Subscript;
}

} // namespace

std::optional<CLayerReading> CCellMatch::ReadCode() const
{
    CContextAnalyzer& analyzer = Vsk::Current<CContextAnalyzer>();
    CGridSet candidates = FindGraphemes(analyzer.TextLayerTranslationTable(), glyph);
    bool isInAlphabet = !candidates.IsEmpty();
    if (!isInAlphabet)
        candidates = FindGraphemes(GetGlobalTranslationTable(), glyph);
    // Looked up before the alphabet mask below, which may remove the ligature from the candidates.
    const auto ligature = std::ranges::find_if(candidates, IsUserGrid);
    const GridId knownLigature = ligature != candidates.end() ? *ligature : NoGrid;

    GridId grapheme = NoGrid;
    candidates &= analyzer.Alphabets().allGraphemes;
    if (!candidates.IsEmpty()) {
        grapheme = FindNearestGrapheme(candidates, cell);
    } else if (glyph.Has(GlyphStyle::LigaturePart)) {
        // Reuses the user grapheme that already stands for this text, so that a ligature does not
        // get a new one each time it is met.
        grapheme = knownLigature != NoGrid ? knownLigature : AddUserGrapheme(glyph.text);
        isInAlphabet = true;
    }
    if (grapheme == NoGrid) {
        glyph.Font().isUntrusted |= glyph.Font().IsTrusted();
        return std::nullopt;
    }

    const bool isCapitals = glyph.Has(GlyphStyle::Capitals);
    const bool isProper = HasTranslation(grapheme, [&](const CTranslation& form) {
        return form.text == glyph.text && form.IsProper() && form.ServesCase(isCapitals);
    });
    const bool isSure = isProper && IsCodeCredible(*this);
    // A text found only in the global table is replaced by a single zero character. That is still
    // not empty, as CXClassifier::Learn requires.
    return CLayerReading{ .confidence = isSure ? CellQuality::Sure : UnprovenConfidence,
                          .grapheme = grapheme,
                          .text = isInAlphabet ? glyph.text : std::u16string(1, 0),
                          .isSmallCaps = isCapitals,
                          .isReshaped = cell.state.isReshaped,
                          .isGuess = !isSure };
}

void CCellMatch::TeachFont(const CLayerReading& reading) const
{
    constexpr int MinWidthForOffset = 6;
    PDFFontExtendedData& font = glyph.Font();
    const bool hasCode =
        HasTranslation(reading.grapheme, [&](const CTranslation& form) { return form.Holds(glyph.code); });
    // A glyph in small capitals that was read as something else speaks against the font, even when
    // the code fits.
    const bool agrees = hasCode && (reading.isSmallCaps || !glyph.Has(GlyphStyle::Capitals));
    font.isUntrusted |= !agrees && font.IsTrusted();
    font.codeBalance += hasCode ? 1 : -1;

    font.slantBalance += cell.GetTextType().Has(TextType::Italic) || glyph.Has(GlyphStyle::Italic) ? 1 : -1;
    // Narrow boxes would give mostly rounding noise. The offset is twice the distance of the
    // centres in percent of the font size: edge sums that differ by 6 at size 40 give 15.
    if (std::min(rect.Width(), glyph.box.Width()) >= MinWidthForOffset && glyph.run->fontSize >= 1)
        font.AddFontOffset(
            RoundLength(100 * (rect.left + rect.right - glyph.box.left - glyph.box.right) / glyph.run->fontSize));
    font.seenCodes.Add(glyph.code);
}

CXObservation CCellMatch::Observe(CLayerReading reading) const
{
    const int shift = cell.Line().Params().scaleShift;
    const CStrokeThickness stroke = cell.GetStrokeWidth();
    reading.layerCode = glyph.code;
    // The rectangle is stored relative to the glyph's origin, and CXClassifier::ApplyToGlyphs
    // shifts it back to wherever the glyph occurs next. The scale of the line is taken out as
    // well, twice for the pixel count because it is an area: with a shift of 1, a thickness of 6
    // becomes 3 and 200 pixels become 50.
    return { std::move(reading),
             GetSize(*this),
             { CTextState(glyph), rect.Shifted(-glyph.origin.x, -glyph.origin.y), std::ldexp(stroke.thickness, -shift),
               ScaleByShift(stroke.blackPixels, -2 * shift) } };
}

CRecVariant CCellMatch::ToVariant(const CXPatternVariant& known) const
{
    // A penalty larger than the confidence ends at 0: 43 less 10 gives 33, and 8 less 10 gives 0.
    CRecVariant variant(known.grapheme,
                        std::clamp<int>(known.confidence - GetPenalty(*this, known), 0, CellQuality::Perfect),
                        VariantFlag::TextLayer);
    variant.SetScriptPosition(GetPosition(*this, known));
    variant.textLayerQuality = variant.quality;
    variant.textLayerId = glyph.Key();
    variant.attribute = static_cast<uint8_t>(known.attribute.value_or(UnknownAttribute));
    return variant;
}

} // namespace Kestrel
