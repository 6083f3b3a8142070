#include "Output/Dashes.h"

#include "Layout/Median.h"

namespace Kestrel {
namespace {

// In heights of the small letters. An en is about 1.1 of them, an em 2.2.
constexpr double ShortestEmDash = 1.45;

// A dash that stands alone has no height of its own.
int GetLetterHeight(const CRecognizerTextLine& line)
{
    const auto heightOf = [](const CRecognizerTextWord& word) { return word.Best().height; };
    return line.words.empty() ? 0 : Median(line.words, heightOf);
}

} // namespace

void TellEnDashes(CBlockText& text)
{
    for (CRecognizerTextLine& line : text.lines) {
        const double limit = ShortestEmDash * GetLetterHeight(line);
        for (CRecognizerTextWord& word : line.words) {
            for (CTextCharacter& dash : word.variants.front().characters)
                if (dash.character == u'—' && dash.rect.Width() < limit && dash.rect.Width() > dash.rect.Height())
                    dash.character = u'–';
        }
    }
}

} // namespace Kestrel
