// Reading a single character outside any line, and the terms in which characters are described.
#pragma once

#include <Kestrel/Flags.h>

#include <cstdint>

namespace Kestrel {

enum class ScriptPosition : uint8_t { Normal, Subscript, Superscript };

enum class CharacterRequestFlag : uint32_t {
    Bold = 0x1,
    Italic = 0x2,
    Underline = 0x4,
    SecondUnderline = 0x8,
    // Dark print on light paper without stains, tints or shadows.
    CleanPaper = 0x10,
    // Adds the structural checks of suspicious cells.
    Careful = 0x200,
    // Adds the contour patterns and every structural check.
    Thorough = 0x400,
    MayBeSubscript = 0x10000,
    MayBeSuperscript = 0x20000,
    CheckMerge = 0x40000,
};
using CharacterRequestFlags = Vsk::CFlags<CharacterRequestFlag>;

struct CCharacterAnswer {
    // The grapheme; IRecognizerInfo::GetGraphemeTexts tells how it is written.
    int32_t grid = 0;
    // Up to 55.
    int confidence = 0;
    ScriptPosition position = ScriptPosition::Normal;
    // It looks like two letters that touch.
    bool looksLikeTwo = false;
    int drawingManner = 0;
    // A CJK character, or a mark that only those scripts have.
    bool isCjk = false;
};

} // namespace Kestrel
