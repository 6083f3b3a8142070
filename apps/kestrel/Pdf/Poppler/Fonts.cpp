/*
 * Turns Poppler's fonts and the codes of their glyphs into what a text layer holds. For a font it
 * yields an id, a name with its style, its widths, a scale and the signs that hang from their
 * origin. The codes of a glyph go through RestoreSwappedBytes first and ToPlainText next; Compose
 * and ComposeAccent then join letters with their marks. The functions keep no state between calls.
 * A meaning that cannot be found comes back as an empty text or as 0.
 */
#include "Pdf/Poppler/Fonts.h"

#include "RightToLeft.h"

#include <GfxFont.h>
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include <cmath>
#include <numeric>

namespace Kestrel {
namespace {

// Poppler gives widths as fractions of the em, so 0.5 becomes 500.
constexpr int WidthsPerEm = 1000;

// The library knows the usual words; these are the habits of TeX and of the URW fonts.
constexpr std::string_view BoldMarks[] = { "CMB", "CMSSBX", "SFBX", "SFBI", "SFSX", "-Medi", "Demi" };
// SFBI stands in both lists, so a font with that mark becomes both bold and italic.
constexpr std::string_view ItalicMarks[] = { "CMTI", "CMSL", "CMMI", "CMITT", "CMSSI", "CMBXTI", "CMBXSL",
                                             "SFTI", "SFSL", "SFBI", "Ital",  "Obli",  "Slant" };

// ToPlainText looks here before it asks IsPrintable. The tab would otherwise count as a control
// character and empty the whole text.
constexpr std::pair<char16_t, std::u16string_view> PlainForms[] = {
    { u'ﬀ', u"ff" }, { u'ﬁ', u"fi" }, { u'ﬂ', u"fl" }, { u'ﬃ', u"ffi" },    { u'ﬄ', u"ffl" }, { u'‘', u"'" },
    { u'’', u"'" },  { u'“', u"\"" }, { u'”', u"\"" }, { u'\u00A0', u" " }, { u'\t', u" " },
};

// The accents that fonts have as characters of their own, and the marks that make them part of a letter.
constexpr std::pair<char16_t, char16_t> Accents[] = {
    { u'`', u'\u0300' }, { u'´', u'\u0301' }, { u'^', u'\u0302' }, { u'ˆ', u'\u0302' }, { u'~', u'\u0303' },
    { u'˜', u'\u0303' }, { u'¯', u'\u0304' }, { u'˘', u'\u0306' }, { u'˙', u'\u0307' }, { u'¨', u'\u0308' },
    { u'˚', u'\u030A' }, { u'˝', u'\u030B' }, { u'ˇ', u'\u030C' }, { u'¸', u'\u0327' }, { u'˛', u'\u0328' },
};

// A mark counts anywhere in the name, but only in the given case.
bool HasMark(const std::string& name, std::span<const std::string_view> marks)
{
    return std::ranges::any_of(
        marks, [&](std::string_view mark) { return name.find(mark) != name.npos; });
}

std::vector<int> GetWidths(const GfxFont& font)
{
    std::vector<int> widths;
    // The cast below holds only for fonts with one byte per code. For a CID font the loop ends
    // before its first step and the list stays empty.
    for (int code = 0; code <= UINT8_MAX && !font.isCIDFont(); ++code)
        if (const double width = static_cast<const Gfx8BitFont&>(font).getWidth(code) * WidthsPerEm;
            width >= 1 && width < INT16_MAX * WidthsPerEm)
            widths.push_back(static_cast<int>(width));
    return widths;
}

// Some files name a whole character after the radical that it looks like, or an Arabic letter after its form in the
// word. Formulas have italic letters of their own.
std::u16string ToUsualCharacters(unsigned code)
{
    // Compatibility forms outside these blocks stay as they are, so a superscript two does not
    // become a plain 2. Within them, the italic a of formulas, 0x1D44E, becomes an ordinary a.
    constexpr std::pair<unsigned, unsigned> UnusualBlocks[] = {
        { 0x2E80, 0x2FD5 }, { 0xFB50, 0xFDFF }, { 0xFE80, 0xFEFC }, { 0x1D400, 0x1D7FF }
    };
    // A code above 0xFFFF takes two UTF-16 units here. If it is not normalized to a smaller one,
    // IsPrintable refuses its surrogates and ToPlainText returns nothing.
    icu::UnicodeString usual(static_cast<UChar32>(code));
    UErrorCode status = U_ZERO_ERROR;
    if (std::ranges::any_of(UnusualBlocks, [&](auto block) { return code >= block.first && code <= block.second; }))
        usual = icu::Normalizer2::getNFKCInstance(status)->normalize(usual, status);
    return { usual.getBuffer(), static_cast<size_t>(usual.length()) };
}

// Without the control characters that stand where a file knows no better.
bool IsPrintable(char16_t code)
{
    // Between these two bounds lie the surrogates and the private use area, whose codes have no
    // meaning outside their font.
    constexpr char16_t FirstSurrogate = 0xD800;
    constexpr char16_t FirstCompatibilityCode = 0xF900;
    constexpr char16_t Replacement = 0xFFFD;
    const bool isControl = code < ' ' || (code >= 0x7F && code < 0xA0);
    return !isControl && (code < FirstSurrogate || (code >= FirstCompatibilityCode && code < Replacement));
}

} // namespace

bool IsMark(char16_t code)
{
    // Spacing accents such as U+00B4 are not marks in this sense; ComposeAccent deals with them.
    return u_charType(code) == U_NON_SPACING_MARK;
}

uint32_t GetFontId(const GfxFont& font)
{
    // The generation goes into the upper byte, and the sign bit is cleared so that the id also
    // fits a signed int. Object 12 of generation 1 gives 0x0100000C.
    return (static_cast<uint32_t>(font.getID()->num) ^ static_cast<uint32_t>(font.getID()->gen) << 24) & INT32_MAX;
}

CLayerFont DescribeFont(const GfxFont& font)
{
    CLayerFont description{ .id = GetFontId(font), .name = font.getNameWithoutSubsetTag(), .widths = GetWidths(font) };
    std::string& name = description.name;
    // Both the flag of the font and its name may tell the slant, as either can be missing.
    const bool isItalic = font.isItalic() || HasMark(name, ItalicMarks);
    if (font.isBold() || font.getWeight() >= GfxFont::W600 || HasMark(name, BoldMarks))
        name += " Bold";
    // The slant is named even after the weight: CMBX10 becomes "CMBX10 Bold Regular" if nothing
    // marks it as italic.
    if (!name.empty())
        name += isItalic ? " Italic" : " Regular";
    description.flags.Set(LayerFontFlag::FixedPitch, font.isFixedWidth()).Set(LayerFontFlag::Serif, font.isSerif());
    return description;
}

double GetEmScale(const GfxFont& font)
{
    // The mean width, in thousandths of an em, that is taken for a font of normal size.
    constexpr double UsualWidth = 0.53 * WidthsPerEm;
    constexpr double Slip = 0.01;
    // This must come before the cast below, which a CID font would not allow.
    if (font.getType() != fontType3)
        return 1;
    // Browsers draw outlines in the usual thousandths of an em. Their ideographs would pass for very large letters.
    if (std::abs(std::abs(static_cast<const Gfx8BitFont&>(font).getFontMatrix()[3]) * WidthsPerEm - 1) < Slip)
        return 1;
    // The mean width stands in for the size of the letters. If it is 265, the scale is 265 / 530 =
    // 0.5, and the letters count as half the size that the font is set in. Without usable widths
    // the scale is 1.
    const std::vector<int> widths = GetWidths(font);
    return widths.empty()
               ? 1
               : std::accumulate(widths.begin(), widths.end(), 0.0) / (UsualWidth * static_cast<double>(widths.size()));
}

std::map<unsigned, CHangingSign> FindHangingSigns(const GfxFont& font)
{
    struct CSign {
        std::string_view name;
        char16_t code;
        // In ems, in a formula on a line of its own.
        double displayHeight = 1.4;
    };
    constexpr CSign Signs[] = {
        { "summation", u'∑' },    { "product", u'∏' },   { "integral", u'∫', 2.2 }, { "contintegral", u'∮', 2.2 },
        { "radical", u'√' },      { "parenleft", u'(' }, { "parenright", u')' },    { "bracketleft", u'[' },
        { "bracketright", u']' }, { "braceleft", u'{' }, { "braceright", u'}' },
    };
    // They are centred on the minus. The largest are made of pieces, of which the lowest stands for all.
    constexpr double HeightOfMinus = 0.25;
    // The rest of the name must match exactly, with its case: "big" is 1.2 ems high and "Big" 1.8.
    // Half the height and the 0.25 of the minus give the depth, so parenleftBig lies 1.8 / 2 +
    // 0.25 = 1.15 ems below its origin.
    constexpr std::pair<std::string_view, double> Heights[] = {
        { "text", 1.05 }, { "big", 1.2 }, { "Big", 1.8 }, { "bigg", 2.4 }, { "Bigg", 3 }, { "bt", 1.8 },
    };
    // These get an entry with code 0, by which the caller knows to drop them. A tall bracket thus
    // comes out once, with its lowest piece.
    constexpr std::string_view OtherPieces[] = { "tp", "mid", "ex", "vertex" };
    // The pieces of Symbol have the same names, but stand on their lines.
    if (font.isCIDFont() || font.getNameWithoutSubsetTag().find("Symbol") != std::string::npos)
        return {};
    std::map<unsigned, CHangingSign> found;
    for (unsigned code = 0; code <= UINT8_MAX; ++code) {
        const char* const given = static_cast<const Gfx8BitFont&>(font).getCharName(static_cast<int>(code));
        // A code without a name gives an empty view, which matches no sign.
        const std::string_view name = given ? given : "";
        const auto sign = std::ranges::find_if(Signs, [&](const CSign& row) { return name.starts_with(row.name); });
        if (sign == std::end(Signs))
            continue;
        // A bare "parenleft" leaves nothing here and gets no entry, since such a bracket stands on
        // the line like other letters.
        const std::string_view size = name.substr(sign->name.size());
        const auto height = std::ranges::find(Heights, size, &std::pair<std::string_view, double>::first);
        // Integrals are taller than sums in a display, so this height comes from the sign: 1.4 / 2
        // + 0.25 = 0.95 for a sum, 1.35 for an integral.
        if (size == "display")
            found[code] = { sign->code, sign->displayHeight / 2 + HeightOfMinus };
        else if (height != std::end(Heights))
            found[code] = { sign->code, height->second / 2 + HeightOfMinus };
        else if (std::ranges::find(OtherPieces, size) != std::end(OtherPieces))
            found[code] = {};
    }
    return found;
}

std::vector<unsigned> RestoreSwappedBytes(std::span<const unsigned> codes)
{
    constexpr unsigned ByteValues = UINT8_MAX + 1;
    const auto isSwappedLetter = [](unsigned code) {
        const unsigned letter = code / ByteValues;
        return code % ByteValues == 0 && letter <= 'z' && u_isalpha(static_cast<UChar32>(letter));
    };
    std::vector<unsigned> restored(codes.begin(), codes.end());
    // The codes 0x6600 and 0x6900 become f and i. A lone 0x6600 is kept, as it may well be the
    // ideograph; so is a glyph in which just some of the codes look swapped.
    if (codes.size() > 1 && std::ranges::all_of(codes, isSwappedLetter))
        for (unsigned& code : restored)
            code /= ByteValues;
    return restored;
}

std::u16string ToPlainText(std::span<const unsigned> unicode)
{
    // Normalizing comes first, since one code may become several, each of which is then checked. A
    // single code that is not printable makes the whole result empty.
    std::u16string usual;
    for (const unsigned code : unicode)
        usual += ToUsualCharacters(code);
    std::u16string text;
    for (const char16_t code : usual) {
        const auto form = std::ranges::find(PlainForms, code, &std::pair<char16_t, std::u16string_view>::first);
        if (form != std::end(PlainForms))
            text += form->second;
        else if (IsPrintable(code))
            text += code;
        else
            return {};
    }
    // As it is printed.
    if (std::ranges::all_of(text, [](char16_t code) { return IsRightToLeft(code) || IsMark(code); }))
        std::ranges::reverse(text);
    return text;
}

std::u16string Compose(std::u16string_view text)
{
    UErrorCode status = U_ZERO_ERROR;
    const icu::UnicodeString given(text.data(), static_cast<int>(text.size()));
    const icu::UnicodeString composed = icu::Normalizer2::getNFCInstance(status)->normalize(given, status);
    // If ICU fails, the text is returned as it came. Otherwise e and U+0301 become one code, and
    // the result is shorter than the input.
    return U_SUCCESS(status) ? std::u16string(composed.getBuffer(), composed.length()) : std::u16string(text);
}

char16_t ComposeAccent(char16_t first, char16_t second)
{
    const auto accent = [](char16_t code) {
        const auto row = std::ranges::find(Accents, code, &std::pair<char16_t, char16_t>::first);
        return row != std::end(Accents) ? row->second : u'\0';
    };
    // composePair wants the letter first, so an accent that was drawn before its letter changes
    // places with it.
    if (accent(first) != 0)
        std::swap(first, second);
    constexpr char16_t DotlessI = u'ı';
    UErrorCode status = U_ZERO_ERROR;
    // The dotless i is set under accents, but the composed letters are built on the ordinary i. If
    // neither character is an accent, the second argument is 0 and no pair is found.
    const UChar32 composed =
        icu::Normalizer2::getNFCInstance(status)->composePair(first == DotlessI ? u'i' : first, accent(second));
    // ICU reports a pair without a code of its own as a negative number.
    return U_SUCCESS(status) && composed > 0 ? static_cast<char16_t>(composed) : u'\0';
}

} // namespace Kestrel
