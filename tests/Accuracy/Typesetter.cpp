/*
 * Sets source text as lines of glyph outlines and then draws them in columns on a sheet. Add sorts
 * a source line into heading, table row, rule or paragraph, and each of these ends in new entries
 * of lines_. Print and Text only read lines_, so they belong after the last Add. A set line keeps
 * its outlines and its text together, which is why picture and transcript agree. Within a line,
 * places are pixels from the left edge of the column, and Print alone turns them into places on
 * the sheet.
 */
#include "Typesetter.h"

#include "Platform/Vsk/Strings.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace Kestrel {
namespace {

constexpr float Margin = 4; // in ems, as is the next
constexpr float HeadingSize = 1.4F;
// Of the measure: between the right edges of a table's columns, and where the entries of a form begin.
constexpr float ColumnStep = 0.16F;
constexpr float EntryStart = 0.4F;

bool Contains(std::u16string_view text, char16_t character)
{
    return text.find(character) != text.npos;
}

// Ideographs may part anywhere but before a closing mark and after an opening one.
std::vector<std::u16string_view> SplitIdeographs(std::u16string_view text)
{
    constexpr std::u16string_view Closing = u"，。、！？：；」”）ーっゃゅょッャュョ";
    constexpr std::u16string_view Opening = u"「“（";
    std::vector<std::u16string_view> parts;
    // Each step either lets the part grow or cuts it. "「あ」い" gives "「あ」" and "い": no cut after the
    // opening mark, none before the closing one. At the end of the text the rest is taken whatever
    // it is.
    for (size_t start = 0, end = 1; start < text.size(); ++end) {
        if (end < text.size() && (Contains(Closing, text[end]) || Contains(Opening, text[end - 1])))
            continue;
        parts.push_back(text.substr(start, end - start));
        start = end;
    }
    return parts;
}

} // namespace

// measure_ is worked out from setting_ and pixelsPerPoint_, through Gutter, so they must stay
// declared before it. Three columns in 480 points at 8.5 points have gutters of 17, and a column
// is (480 + 17) / 3 - 17, about 148.7 points.
CTypesetter::CTypesetter(const CFamily& family, Script script, const CPageSetting& setting, int resolution)
    : faces_{ CTypeface(family.regular), CTypeface(family.italic), CTypeface(family.bold) },
      script_(script),
      setting_(setting),
      pixelsPerPoint_(resolution / 72.F),
      measure_((setting.width * pixelsPerPoint_ + Gutter()) / setting.columns - Gutter())
{
}

void CTypesetter::Add(std::u16string_view source)
{
    // The heading is tested before the bars, so it may contain them. A paragraph may not, as it
    // would be set as a row.
    if (source == u"---")
        AddRule();
    else if (source.starts_with(u"# "))
        AddParagraph(SetWords(source.substr(2), HeadingSize * Em(), Style::Bold), HeadingSize * Em(), false);
    else if (source.find_first_of(u"|>") != source.npos)
        AddRow(source);
    else
        AddParagraph(SetWords(source, Em(), setting_.isItalic ? Style::Italic : Style::Regular), Em(),
                     setting_.isJustified);
}

std::vector<CTypesetter::CSetWord> CTypesetter::SetWords(std::u16string_view text, float em, Style usual) const
{
    // Lives longer than one word, so a mark may span several. In "*two words* more" the first word
    // switches to bold, the second still is bold and ends it, and "more" has the usual style
    // again.
    Style style = usual;
    std::vector<CSetWord> words;
    for (const std::u16string_view word : script_ == Script::Ideographic ? SplitIdeographs(text) : Vsk::Split(text)) {
        bool isJoined = false;
        for (std::u16string_view part : Vsk::Split(word, u"~")) {
            if (part.starts_with(u'*') || part.starts_with(u'_')) {
                style = part.front() == u'*' ? Style::Bold : Style::Italic;
                // The opening mark goes first, so that a mark found below can only be a closing
                // one.
                part.remove_prefix(1);
            }
            std::u16string letters(part);
            const bool isLast =
                std::erase_if(letters, [](char16_t letter) { return letter == u'*' || letter == u'_'; }) > 0;
            words.push_back(SetWord(letters, em, style));
            // False for the first part of a word and true for those after a ~.
            words.back().isJoined = std::exchange(isJoined, true);
            if (isLast)
                style = usual;
        }
    }
    return words;
}

CTypesetter::CSetWord CTypesetter::SetWord(std::u16string_view text, float em, Style style) const
{
    const CTypeface& face = faces_[static_cast<int>(style)];
    const float xHeight = em * face.GetXHeightPerEm();
    CSetWord word{ .text = std::u16string(text), .style = style };
    for (CShapedGlyph& glyph : face.Shape(std::u32string(text.begin(), text.end()))) {
        glyph.outline.Scale(setting_.glyphWidth * xHeight, xHeight);
        // Adds just the tracking, by the number of glyphs before this one. The places within the
        // word come from shaping.
        glyph.outline.Move(word.glyphs.size() * setting_.tracking * em, 0);
        word.width += glyph.outline.advance + setting_.tracking * em;
        word.glyphs.push_back(std::move(glyph.outline));
    }
    if (word.glyphs.empty())
        throw std::runtime_error("a typeface lacks a letter of the text");
    return word;
}

void CTypesetter::AddParagraph(std::span<const CSetWord> words, float em, bool isJustified)
{
    const float space =
        script_ == Script::Ideographic ? 0 : (setting_.spaceWidth * setting_.glyphWidth + setting_.tracking) * em;
    while (!words.empty()) {
        // The first word is taken even if it is wider than the column, so every turn uses up at
        // least one word and the loop ends.
        float width = words[0].width;
        size_t spaces = 0;
        size_t count = 1;
        for (; count < words.size(); ++count) {
            const float next = (words[count].isJoined ? 0 : space) + words[count].width;
            if (width + next > measure_)
                break;
            width += next;
            spaces += !words[count].isJoined;
        }
        // The last line of a paragraph is not stretched, nor one without gaps, which would divide
        // by zero. With 60 pixels left over and 12 gaps, each gap grows by 5. Ideographs have gaps
        // of no width, which are stretched all the same.
        const bool isStretched = isJustified && spaces > 0 && count < words.size();
        const float stretch = isStretched ? (measure_ - width) / spaces : 0;
        // The line must exist before Append, which writes to the last one.
        lines_.push_back({ .height = setting_.lineSpacing * em });
        float left = 0;
        for (const CSetWord& word : words.first(count)) {
            if (&word != &words[0] && !word.isJoined)
                left += space + stretch;
            // From right to left, left counts from the right edge: a first word of 100 pixels in a
            // column of 1000 is put at 900.
            Append(word, script_ == Script::RightToLeft ? measure_ - left - word.width : left);
            left += word.width;
        }
        const Style style = words[count - 1].style;
        words = words.subspan(count);
        if (!words.empty() && words[0].isJoined) {
            // The next line goes on with the same word, so it was broken at a ~. The hyphen is
            // joined, so that the text gets no space before it, and its width was not reckoned in
            // the measure.
            CSetWord hyphen = SetWord(u"-", em, style);
            hyphen.isJoined = true;
            Append(hyphen, left);
        }
    }
}

void CTypesetter::AddRow(std::u16string_view source)
{
    const bool isForm = Contains(source, u'>');
    const std::vector<std::u16string_view> cells = Vsk::Split(source, isForm ? u">" : u"|");
    lines_.push_back({ .height = (isForm ? 2 : 1) * setting_.lineSpacing * Em() });
    for (size_t column = 0; column < cells.size(); ++column) {
        const std::vector<CSetWord> words = SetWords(cells[column], Em());
        float left = isForm ? column * EntryStart * measure_ : 0;
        if (!isForm && column > 0) {
            // Columns end at right edges counted from the last one. With three cells the second
            // ends at 0.84 of the measure and the third at its full width. The words and spaces
            // are then taken off to find where the cell starts.
            left = measure_ * (1 - ColumnStep * (cells.size() - 1 - column))
                   - setting_.spaceWidth * Em() * (words.size() - 1);
            for (const CSetWord& word : words)
                left -= word.width;
        }
        for (const CSetWord& word : words) {
            Append(word, left);
            left += word.width + setting_.spaceWidth * Em();
        }
    }
}

void CTypesetter::AddRule()
{
    // A line with an outline but no text, which Text therefore leaves out.
    COutline rule;
    rule.AddRectangle({ 0, 0.3F * Em(), measure_, 0.3F * Em() + 0.7F * pixelsPerPoint_ });
    lines_.push_back({ .glyphs = { rule }, .height = setting_.lineSpacing * Em() });
}

void CTypesetter::Append(const CSetWord& word, float left)
{
    CSetLine& line = lines_.back();
    // The text stays in reading order even where the glyphs are placed from right to left.
    if (!line.text.empty() && !word.isJoined && script_ != Script::Ideographic)
        line.text += u' ';
    line.text += word.text;
    for (const COutline& glyph : word.glyphs)
        line.glyphs.emplace_back(glyph).Move(left, 0);
}

CInkImage CTypesetter::Print() const
{
    const float total = std::accumulate(lines_.begin(), lines_.end(), 0.F,
                                        [](float sum, const CSetLine& line) { return sum + line.height; });
    // An even share of the lines, with room to spare because a line that does not fit moves whole
    // to the next column.
    const float columnHeight = total / setting_.columns + 2 * HeadingSize * Em();
    const float margin = Margin * Em();
    const float width = setting_.width * pixelsPerPoint_ + 2 * margin;
    CInkImage ink(static_cast<int>(width), static_cast<int>(columnHeight + 2 * margin));
    float left = margin;
    float baseLine = margin;
    for (const CSetLine& line : lines_) {
        if (baseLine + line.height > margin + columnHeight) {
            left += measure_ + Gutter();
            baseLine = margin;
        }
        baseLine += line.height;
        for (COutline glyph : line.glyphs) {
            // Puts the middle of the sheet at the origin, so that the skew turns the page about
            // the middle of its top edge. Draw moves it back. Heights count upwards in an outline
            // and downwards on the sheet, hence the minus.
            glyph.Move(left - width / 2, -baseLine);
            glyph.Rotate(setting_.skew);
            const float spread = setting_.inkSpread * pixelsPerPoint_;
            ink.Draw(glyph, { width / 2, 0 }, { spread, spread });
        }
    }
    return ink;
}

std::u16string CTypesetter::Text() const
{
    std::u16string text;
    for (const CSetLine& line : lines_)
        if (!line.text.empty())
            text += line.text + u'\n';
    // Print with the long s is to be read with the usual letter.
    std::ranges::replace(text, u'ſ', u's');
    return text;
}

} // namespace Kestrel
