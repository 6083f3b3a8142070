/*
 * Walks all characters in reading order with a single flag: a low mark sets it, and the next
 * straight mark that does not begin a word is replaced and clears it. Straight marks outside such
 * a pair stay.
 */
#include "Text/Typography.h"

#include "Text/TextParts.h"

#include <algorithm>
#include <string_view>

namespace Kestrel {
namespace {

char16_t GetClosingMark(std::u16string_view language)
{
    constexpr std::u16string_view LikeEnglish[] = { u"Croatian", u"Dutch",  u"Estonian", u"Hungarian",
                                                    u"Latvian",  u"Polish", u"Romanian", u"SerbianLatin" };
    return std::ranges::find(LikeEnglish, language) != std::end(LikeEnglish) ? u'”' : u'“';
}

} // namespace

void CloseLowQuotes(std::span<CPageBlock> blocks)
{
    // Kept across words, lines and blocks, as a quotation may run over them.
    bool isOpen = false;
    for (CRecognizerTextLine& line : LinesOf(blocks))
        for (CRecognizerTextWord& word : line.words)
            for (CTextCharacter& mark : CharactersOf(word)) {
                // A straight mark at the head of a word rather opens something than closes it.
                const bool isStart = &mark == &CharactersOf(word).front();
                if (mark.character == u'„') {
                    isOpen = true;
                } else if (mark.character == u'"' && isOpen && !isStart) {
                    mark.character = GetClosingMark(word.Best().languageName);
                    isOpen = false;
                }
            }
}

} // namespace Kestrel
