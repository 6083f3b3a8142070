/*
 * Turns the words of a text layer into the records that the host reads, and adds what the layer
 * knows to characters read from a cell. A layer word becomes one variant with full confidence, its
 * records built glyph by glyph. Both ways share the same description step, so place, colour and
 * style are taken alike. For a cell, the glyph is looked up in the line of its text strip by the
 * index that the cell carries.
 */
#include "Page/Text/LayerWords.h"

#include "Context/Analyzer/BaseLanguage.h"
#include "Graphemes/Results/CellQuality.h"
#include "Lines/Graph/ImageRecognizer.h"
#include "Lines/Line.h"
#include "TextLayer/TextStrip.h"
#include "TextLayer/XLine.h"

namespace Kestrel {

namespace {

constexpr int MaxMeasure = 32767;
constexpr int FullConfidence = 100;
constexpr uint32_t White = 0xFFFFFF;
constexpr size_t MinLeaderLength = 4;
constexpr int MostReliableClass = 4;

void Describe(const CXGlyph& glyph, CTextCharacter& record)
{
    record.layerPosition = { glyph.run->index, glyph.indexInRun };
    if (glyph.fillColor)
        record.textColor = CMeanColor{ *glyph.fillColor };
    // With neither style given, the weight is unknown and both flags are left alone; otherwise
    // exactly one of the two conditions holds.
    if (glyph.style.HasAny({ GlyphStyle::Bold, GlyphStyle::NormalWeight }))
        record.flags.Set(CharacterFlag::Bold, glyph.Has(GlyphStyle::Bold))
            .Set(CharacterFlag::NotBold, !glyph.Has(GlyphStyle::Bold));
    record.flags.Set(CharacterFlag::Italic, glyph.Has(GlyphStyle::Italic) || glyph.IsFontItalic());
}

CTextCharacter CreateRecord(const CXLine& line, const CXGlyph& glyph)
{
    // Rows grow downwards, so a positive drop lies below the base line. With an x-height of 30,
    // more than 10 below makes a subscript and more than 6 above a superscript.
    const int drop = glyph.origin.y - line.BaseLine();
    const CRect& box = glyph.box;
    CTextCharacter record{ .rect = glyph.inkBox,
                           .quality = CellQuality::Perfect,
                           .confidence = FullConfidence,
                           .attribute = glyph.attribute,
                           .backgroundColor = CMeanColor{ White } };
    // A glyph without ink takes its layer box, widened to at least one pixel each way so that the
    // rectangle is never empty. The flag tells that no ink was measured.
    if (record.rect.IsEmpty()) {
        record.rect = { box.left, box.top, std::max(box.right, box.left + 1), std::max(box.bottom, box.top + 1) };
        record.flags |= CharacterFlag::LayerBox;
    }
    record.flags.Set(CharacterFlag::Subscript, drop > line.XHeight() / 3)
        .Set(CharacterFlag::Superscript, -drop > line.XHeight() / 5);
    // The limits keep both measures at 1 or more and let the stroke width fit its 16 bits.
    record.grayProfile.fill({ 0, static_cast<uint16_t>(std::clamp(glyph.strokeWidthInTenths, 1, MaxMeasure)),
                              std::clamp(glyph.inkArea, 1, MaxMeasure) });
    Describe(glyph, record);
    return record;
}

const CXGlyph& GlyphOf(const CImageRecognizer& cell)
{
    // Both lookups throw when the cell has no glyph or the index is out of range, so callers must
    // know that a glyph is there.
    return CXTextStrip::Of(*cell.Line().Layer()).Line().glyphs.at(cell.layerGlyph.value());
}

} // namespace

CRecognizerTextWordVariant CreateTextLayerWordVariant(const CXLine& line, const CXWord& word)
{
    CRecognizerTextWordVariant variant{ .modelCode = WordModelCode::Emergency,
                                        .languageName = word.language->name,
                                        .coreLength = static_cast<int>(word.glyphs.size()),
                                        .substitutionClass = MostReliableClass,
                                        .baseLine = line.BaseLine(),
                                        .height = line.XHeight() };
    // A run of three glyphs is not reported as a leader, one of four is.
    variant.flags.Set(TextWordFlag::Leader, word.isLeader && word.glyphs.size() >= MinLeaderLength)
        .Set(TextWordFlag::Continued, !word.endsAtBreak);
    for (const CXGlyph& glyph : word.glyphs) {
        CTextCharacter record = CreateRecord(line, glyph);
        record.language = word.language->id;
        // A glyph that stands for two characters gives two records with the same rectangle and
        // layer place; one without text gives none.
        for (const char16_t character : glyph.text) {
            record.character = character;
            variant.characters.push_back(record);
        }
    }
    return variant;
}

bool HasLayerColor(const CImageRecognizer& cell)
{
    return cell.layerGlyph && GlyphOf(cell).fillColor;
}

void DescribeLayerGlyph(const CImageRecognizer& cell, CTextCharacter& record)
{
    Describe(GlyphOf(cell), record);
}

} // namespace Kestrel
