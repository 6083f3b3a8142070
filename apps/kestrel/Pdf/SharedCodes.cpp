/*
 * Finds glyphs that carry another glyph's code by comparing widths within each font. The first
 * pass notes the least width of each glyph and of each code, the second replaces the code of
 * glyphs that are clearly wider than the narrowest with that code. The passes cannot be merged,
 * since a narrower glyph may come later in the layer.
 */
#include "Pdf/LayerSteps.h"

#include <map>
#include <unicode/uchar.h>

namespace Kestrel {

void DropSharedCodes(CTextLayer& layer)
{
    // If T is 0.6 em wide, a glyph of 1.0 em with the code of T exceeds 0.66 and loses it; one of
    // 0.65 em keeps it.
    constexpr double LeastExcess = 1.1;
    // The letters of some other scripts have several forms.
    const auto isLetter = [](const CLayerCharacter& character) {
        return !character.isUnmapped && !character.isLigaturePart
               && u_tolower(character.code) != u_toupper(character.code);
    };
    // In ems, by font and glyph or code. Justified text widens some of the boxes.
    std::map<std::pair<int, uint32_t>, double> glyphWidths;
    std::map<std::pair<int, char16_t>, double> letterWidths;
    const auto note = [](auto& widths, auto key, double width) {
        const auto [known, isNew] = widths.try_emplace(key, width);
        known->second = std::min(known->second, width);
    };
    for (const CLayerRun& run : layer.runs)
        for (const CLayerCharacter& character : run.characters)
            if (isLetter(character)) {
                note(glyphWidths, std::pair(run.font, character.glyph), character.box.Width() / run.fontSize);
                note(letterWidths, std::pair(run.font, character.code), character.box.Width() / run.fontSize);
            }

    // Each character is tested by isLetter before it is changed, so at() finds the widths noted
    // for it above.
    for (CLayerRun& run : layer.runs)
        for (CLayerCharacter& character : run.characters)
            if (isLetter(character)
                && glyphWidths.at({ run.font, character.glyph })
                       > LeastExcess * letterWidths.at({ run.font, character.code })) {
                character.code = MakeUpCode(character.glyph);
                character.isUnmapped = true;
            }
}

} // namespace Kestrel
