#include "PrintKind.h"

namespace Kestrel {

namespace {

constexpr std::u16string_view Digits = u"0123456789";
constexpr std::u16string_view ChequeSigns = u"⑆⑇⑈⑉"; // transit, amount, on-us and dash
// Unicode has no characters for the signs S I to S V of CMC-7.
constexpr std::u16string_view Cmc7Signs = u"ABCDE";
// The fewest that make the library look for the cells of a line.
constexpr int MarkedCells = 10;

CTextLanguage CodeOf(std::u16string characters)
{
    CRecognitionLanguage code = CRecognitionLanguage::FromPattern(characters, u"[" + characters + u"]+");
    return { .languages = { std::move(code) } };
}

} // namespace

void SetPrintKind(CRecognizerParams& params, TextStyle style)
{
    params.textStyle = style;
    if (style == TextStyle::E13B) {
        params.textLanguage = CodeOf(std::u16string(Digits).append(ChequeSigns));
    } else if (style == TextStyle::Cmc7) {
        params.textLanguage = CodeOf(std::u16string(Digits).append(Cmc7Signs));
    } else if (style == TextStyle::Index) {
        params.textLanguage = CodeOf(std::u16string(Digits));
    } else if (style == TextStyle::OcrB) {
        // It is monospaced, but has no kind of line that knows so.
        params.markedCellCount = MarkedCells;
    }
}

} // namespace Kestrel
