/*
 * Joins the best variants of the words into the plain text of lines and blocks, and spans a word's
 * rectangle from its characters.
 */
#include <Kestrel/RecognizedText.h>

#include "Platform/Languages/Unicode.h"

namespace Kestrel {

std::u16string CRecognizerTextWordVariant::Text() const
{
    std::u16string text;
    // The carry symbol is shown as a hyphen, while the record keeps it.
    for (const CTextCharacter& character : characters)
        text += character.character == Unicode::CarrySymbol ? u'-' : character.character;
    return text;
}

CRect CRecognizerTextWordVariant::Rect() const
{
    CRect bounds;
    for (const CTextCharacter& character : characters)
        bounds |= character.rect;
    return bounds;
}

std::u16string CRecognizerTextLine::Text() const
{
    std::u16string text;
    bool needsSpace = false;
    // The space is put before the next word that has characters, so a line never ends with one.
    for (const CRecognizerTextWord& word : words) {
        if (word.Best().characters.empty())
            continue;
        if (needsSpace)
            text += u' ';
        text += word.Best().Text();
        needsSpace = !word.Best().flags.Has(TextWordFlag::Continued);
    }
    return text;
}

std::u16string CBlockText::Text() const
{
    std::u16string text;
    // An empty line leaves no blank row.
    for (const CRecognizerTextLine& line : lines)
        if (const std::u16string lineText = line.Text(); !lineText.empty())
            text += lineText + u'\n';
    return text;
}

} // namespace Kestrel
