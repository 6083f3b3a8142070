/*
 * Changes a letter read with one dot into its partner with two where the ink beside it is too
 * broad for one. CheckArabicDots finds the pair and its dotted side in DottedLetters, and
 * HasTwoDots measures the small blobs on that side. Letters already read with two dots stay as
 * they are.
 */
#include "Text/InkChecks/InkChecks.h"

#include "Text/TextParts.h"

#include <algorithm>

namespace Kestrel {
namespace {

struct CDottedLetter {
    char16_t withOneDot;
    char16_t withTwoDots;
    bool isDottedBelow;
};

constexpr CDottedLetter DottedLetters[] = { { u'ب', u'ي', true }, { u'ن', u'ت', false }, { u'ف', u'ق', false } };

// Joins the small blobs into one box and judges its shape, so two dots count whether they touch or
// not. A pair that fills 12 by 6 pixels passes, as 12 is more than 1.9 * 6 = 11.4, and a single
// dot of 6 by 6 does not.
bool HasTwoDots(const CRect& letter, bool isDottedBelow, const CStraightBlock& ink, int baseLine, int xHeight)
{
    constexpr double WidestDot = 1.9; // in its own heights
    const int margin = xHeight / 4;
    const CRect area = letter.Inflated(margin, 2);
    CRect dots;
    for (const CBlob& blob : FindBlobs(ink.CutOut(area))) {
        const double middle = blob.ScanMiddle() - margin;
        const bool isSmall = 5 * blob.Width() <= 4 * xHeight && 5 * blob.Height() <= 3 * xHeight;
        // Blob boxes count from the corner of the cut-out, so area.top is added before they are
        // compared with the base line.
        const bool isInPlace = isDottedBelow ? area.top + blob.scanBox.top >= baseLine - 1
                                             : area.top + blob.scanBox.bottom < baseLine - xHeight / 2;
        if (isSmall && isInPlace && middle >= -1 && middle <= letter.Width() + 1)
            dots |= blob.scanBox;
    }
    // On the left, one of them is the next letter's.
    const double middle = (dots.left + dots.right) / 2.0 - margin;
    return dots.Width() > WidestDot * dots.Height() && 4 * middle >= letter.Width();
}

} // namespace

void CheckArabicDots(CPageBlock& block, const CStraightBlock& ink)
{
    for (size_t index = 0; index < block.text.lines.size(); ++index) {
        CRecognizerTextLine& line = block.text.lines[index];
        for (CRecognizerTextWord& word : line.words) {
            CCharacters& characters = CharactersOf(word);
            // The last letter of a word, which is printed first, has another body for each number of dots.
            for (size_t letter = 1; letter < characters.size(); ++letter) {
                CTextCharacter& character = characters[letter];
                const auto dotted = std::ranges::find(DottedLetters, character.character, &CDottedLetter::withOneDot);
                if (dotted != std::end(DottedLetters)
                    && HasTwoDots(character.rect, dotted->isDottedBelow, ink, block.lines[index].baseLine,
                                  GetXHeight(line)))
                    character.character = dotted->withTwoDots;
            }
        }
    }
}

} // namespace Kestrel
