/*
 * Writes recognized pages as hOCR, which is XHTML with boxes, baselines and other properties in
 * title attributes. A document is the opening, then the pages, then the closing, as three kinds of
 * strings that the caller puts together in this order. A page is rendered wholly in the
 * constructor of a short-lived markup object, which goes from blocks to lines to words and appends
 * to one stream. Its block index picks the conversion of rectangles to file coordinates, and its
 * element counter numbers the ids. Blocks and lines with empty bounds, and words without
 * characters, leave no element.
 */
#include "Output/Writers.h"

#include "Bounds.h"
#include "Text/RightToLeft/LogicalOrder.h"

#include <Kestrel/Utf8.h>

#include <sstream>

namespace Kestrel {
namespace {

// Also the upper limit in Escape: the two code units above it, U+FFFE and U+FFFF, are not allowed
// in XML.
constexpr char16_t Replacement = 0xFFFD;

struct StyleTag {
    CharacterFlag flag;
    std::string_view name;
};

// The order is that of nesting: WriteWord opens the tags from the front and closes them from the
// back, so that they never cross.
constexpr StyleTag StyleTags[] = {
    { CharacterFlag::Bold, "strong" }, { CharacterFlag::Italic, "em" },       { CharacterFlag::Underlined, "u" },
    { CharacterFlag::StruckOut, "s" }, { CharacterFlag::Superscript, "sup" }, { CharacterFlag::Subscript, "sub" },
};

std::string Escape(std::u16string_view text)
{
    // Works on UTF-16 units. The halves of a surrogate pair lie below Replacement and so pass
    // unchanged, while tabs and line breaks are replaced like other control characters.
    std::u16string escaped;
    for (const char16_t character : text)
        if (character == u'&')
            escaped += u"&amp;";
        else if (character == u'<')
            escaped += u"&lt;";
        else if (character == u'>')
            escaped += u"&gt;";
        else if (character == u'"')
            escaped += u"&quot;";
        else // XML cannot hold control characters, not even as references.
            escaped += character < u' ' || character > Replacement ? Replacement : character;
    return Vsk::ToUtf8(escaped);
}

// A string as the value of a property.
std::string Quote(std::u16string_view text)
{
    // Backslashes come first and XML references second, since a reader undoes the XML first. So
    // a"b becomes "a\"b", and then its three quotation marks become references.
    std::u16string quoted = u"\"";
    for (const char16_t character : text) {
        if (character == u'"' || character == u'\\')
            quoted += u'\\';
        quoted += character;
    }
    return Escape(quoted + u'"');
}

bool HasStyle(const CRecognizerTextWordVariant& word, CharacterFlag flag)
{
    // Takes a strict majority: three bold characters of five make a bold word, two of four do not.
    // A word without characters has no style.
    const auto count =
        std::ranges::count_if(word.characters, [&](const auto& character) { return character.flags.Has(flag); });
    return 2 * count > std::ssize(word.characters);
}

int MeanConfidence(const CRecognizerTextWordVariant& word)
{
    // The mean is cut to a whole number, and the divisor is at least 1, so that an empty word
    // gives 0 instead of a division by zero.
    int sum = 0;
    for (const CTextCharacter& character : word.characters)
        sum += character.confidence;
    return sum / std::max<int>(word.characters.size(), 1);
}

CRect BoundsOf(const CRecognizerTextLine& line)
{
    return BoundsOf(
        line.words, [](const CRecognizerTextWord& word) { return word.Best().Rect(); });
}

class CPageMarkup {
public:
    // The index counts from 0 and goes out so as ppageno, but the ids use number_, which counts
    // from 1.
    CPageMarkup(const CRecognizedPage& page, int index) : page_(page), number_(index + 1)
    {
        Open("div", "ocr_page", "page");
        out_ << "bbox 0 0 " << page.size.x << ' ' << page.size.y << "; ppageno " << index << "; scan_res "
             << page.resolution << ' ' << page.resolution << "; image " << Quote(Vsk::FromUtf8(page.imageName))
             << "\">\n";
        // The loop runs on the member because Open and WriteLine hand blockIndex_ to toFile. It
        // must name the block being written.
        for (; blockIndex_ < page.blocks.size(); ++blockIndex_)
            WriteBlock(page.blocks[blockIndex_]);
        out_ << "</div>\n";
    }

    std::string Text() const { return out_.str(); }

private:
    // Leaves the title attribute open for the properties.
    void Open(std::string_view tag, std::string_view type, std::string_view idPrefix)
    {
        // One counter serves elements of every type, so the page itself is page_1_1 and the first
        // block block_1_2. Ids stay unique as long as pages have different indices.
        out_ << '<' << tag << " class=\"" << type << "\" id=\"" << idPrefix << '_' << number_ << '_' << ++elementCount_
             << "\" title=\"";
    }

    void Open(std::string_view tag, std::string_view type, std::string_view idPrefix, const CRect& rect)
    {
        // The numbers are in file coordinates. What a caller adds to the title must begin with ";
        // ", and the caller also closes the attribute and the tag.
        const CRect box = page_.toFile(blockIndex_, rect);
        Open(tag, type, idPrefix);
        out_ << "bbox " << box.left << ' ' << box.top << ' ' << box.right << ' ' << box.bottom;
    }

    void WriteBlock(const CPageBlock& block)
    {
        CRect bounds;
        for (const CRecognizerTextLine& line : block.text.lines)
            bounds |= BoundsOf(line);
        if (bounds.IsEmpty())
            return;

        Open("div", "ocr_carea", "block", bounds);
        out_ << "\">\n";
        Open("p", "ocr_par", "par", bounds);
        // The first string closes the title and opens dir, whose closing quotation mark is the one
        // that otherwise ends the title.
        out_ << (RunsRightToLeft(block.text) ? "\" dir=\"rtl" : "") << "\">\n";
        // The two lists run parallel: block.lines needs an entry for every line of text.
        for (size_t i = 0; i < block.text.lines.size(); ++i)
            WriteLine(block.text.lines[i], block.lines[i]);
        out_ << "</p>\n</div>\n";
    }

    void WriteLine(const CRecognizerTextLine& line, const CBlockLine& geometry)
    {
        const CRect bounds = BoundsOf(line);
        if (bounds.IsEmpty())
            return;

        // A box one pixel wide and high, standing on the baseline at x. Converting one at either
        // end of the line shows how the line runs in the file.
        const auto baseAt = [&](int x) {
            return page_.toFile(blockIndex_, { x, geometry.baseLine - 1, x + 1, geometry.baseLine });
        };
        const CRect first = baseAt(bounds.left);
        const CRect last = baseAt(bounds.right - 1);
        const CRect box = page_.toFile(blockIndex_, bounds);
        const int rise = last.bottom - first.bottom;
        Open("span", "ocr_line", "line", bounds);
        // File coordinates grow downwards, so a negative rise means text running up. If the ends
        // are at heights 900 and 100, the rise is -800, and with little sideways shift the angle
        // is 90. Otherwise a line that rises 5 over a width of 500 gets the slope 0.010000,
        // followed by the height of its start relative to the bottom of the box. The fixed format
        // keeps tiny slopes from being written with an exponent.
        if (std::abs(rise) > std::abs(last.left - first.left))
            out_ << "; textangle " << (rise < 0 ? 90 : 270) << "\">";
        else if (last.left < first.left)
            out_ << "; textangle 180\">";
        else
            out_ << "; baseline " << std::fixed << static_cast<double>(rise) / std::max(box.Width(), 1) << ' '
                 << first.bottom - box.bottom << "\">";
        for (const CRecognizerTextWord& word : line.words)
            WriteWord(word);
        out_ << "</span>\n";
    }

    void WriteWord(const CRecognizerTextWord& word)
    {
        const CRecognizerTextWordVariant& best = word.Best();
        if (best.characters.empty())
            return;

        Open("span", "ocrx_word", "word", best.Rect());
        out_ << "; x_wconf " << MeanConfidence(best);
        WriteAlternatives(word);
        out_ << "\">";
        for (const StyleTag& tag : StyleTags)
            if (HasStyle(best, tag.flag))
                out_ << '<' << tag.name << '>';
        out_ << Escape(best.Text());
        for (auto tag = std::rbegin(StyleTags); tag != std::rend(StyleTags); ++tag)
            if (HasStyle(best, tag->flag))
                out_ << "</" << tag->name << '>';
        // The space stands outside the span. A continued word goes without it, so that its parts
        // read as one word though they have boxes of their own.
        out_ << "</span>" << (best.flags.Has(TextWordFlag::Continued) ? "" : " ");
    }

    // They stand in a property and not in elements, which the usual converters would take for more text.
    void WriteAlternatives(const CRecognizerTextWord& word)
    {
        // Starts with the best text, so that neither it nor a repeated variant is listed. A size
        // of 1 thus means that nothing is out yet and the property needs its name. With "Hat" as
        // the best, the variants Hat, Hot, Hot and Hit give "Hot" "Hit".
        std::vector<std::u16string> written{ word.Best().Text() };
        for (const CRecognizerTextWordVariant& variant : word.variants) {
            if (std::ranges::count(written, variant.Text()) > 0)
                continue;
            out_ << (written.size() == 1 ? "; x_alternatives " : " ") << Quote(variant.Text());
            written.push_back(variant.Text());
        }
    }

    // Not a copy, so the page must outlive this object.
    const CRecognizedPage& page_;
    const int number_;
    size_t blockIndex_ = 0;
    int elementCount_ = 0;
    std::ostringstream out_;
};

class CHocrWriter : public IDocumentWriter {
public:
    std::string Opening() const override
    {
        // The XML declaration has to be the very first thing in the file. The capabilities name
        // the classes that CPageMarkup writes, so a new class belongs in that list too.
        return R"(<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE html>
<html xmlns="http://www.w3.org/1999/xhtml">
<head>
<title></title>
<meta http-equiv="Content-Type" content="text/html; charset=utf-8"/>
<meta name="ocr-system" content="kestrel"/>
<meta name="ocr-capabilities" content="ocr_page ocr_carea ocr_par ocr_line ocrx_word"/>
</head>
<body>
)";
    }

    std::string Page(const CRecognizedPage& page, int index) const override { return CPageMarkup(page, index).Text(); }
    std::string Closing() const override { return "</body>\n</html>\n"; }
    std::string FileExtension() const override { return ".hocr"; }
};

} // namespace

std::unique_ptr<IDocumentWriter> CreateHocrWriter()
{
    return std::make_unique<CHocrWriter>();
}

} // namespace Kestrel
