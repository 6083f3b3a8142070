// The text-type word: how a block or line is printed. It selects the kind of line and the pattern store.
#pragma once

#include <Kestrel/Flags.h>

#include <cstdint>
#include <string_view>

namespace Kestrel {

enum class TextType : std::uint32_t {
    Italic = 0x1,
    Bold = 0x2,
    Underline = 0x4,
    SecondUnderline = 0x8, // the spans of the line's second underline list
    FixedPitch = 0x10,     // set by the line factory, not by the host
    Printer = 0x20,        // dot-matrix draft print
    Typewriter = 0x40,
    TableCell = 0x100,      // block kind 2: rules may run through the margins of a line
    RuledText = 0x200,      // block kind 3: as TableCell, and bars between words are separators
    Index = 0x400,          // boxed postal-index digits
    NoSpacingRules = 0x800, // block kind 4
    OcrA = 0x2000,
    OcrB = 0x4000,
    E13B = 0x8000,
    Cmc7 = 0x10000,
    Gothic = 0x20000,
    Cjk = 0x40000,
    StackedMarks = 0x80000, // Thai, Arabic or Vietnamese: a letter may carry several marks
    Markup = 0x1000000,     // the letters stand in ten or more printed cells
    Fax = 0x2000000,
    CleanPaper = 0x4000000, // dark print on light paper without stains, tints or shadows
    Korean = 0x8000000,
    Part = 0x40000000, // asks for the patterns of letter parts
};

using TextTypes = Vsk::CFlags<TextType>;

inline constexpr TextTypes UnderlinedTextTypes{ TextType::Underline, TextType::SecondUnderline };

// Everything that is not ordinary typeset text.
inline constexpr TextTypes SpecialTextTypes{ TextType::Printer, TextType::Typewriter, TextType::Index,
                                             TextType::OcrA,    TextType::OcrB,       TextType::E13B,
                                             TextType::Cmc7,    TextType::Gothic,     TextType::Markup };

inline constexpr TextTypes FixedPitchTextTypes{ TextType::FixedPitch, TextType::Printer, TextType::Typewriter,
                                                TextType::Index,      TextType::OcrA,    TextType::OcrB,
                                                TextType::E13B,       TextType::Cmc7,    TextType::Markup };

// A set of patterns, and the bits of the text-type word that ask for it.
struct PatternsPart {
    TextTypes bits;
    std::string_view name;
};

// In order of precedence; the last one matches every word.
inline constexpr PatternsPart PatternsParts[] = {
    { TextType::Part, "Part" },
    { TextType::Gothic, "Gothic" },
    { TextType::Index, "Index" },
    { TextType::OcrA, "OCR_A" },
    { TextType::OcrB, "OCR_B" },
    { TextType::E13B, "E13B" },
    { TextType::Cmc7, "CMC7" },
    { TextType::Printer, "Printer" },
    { TextType::Typewriter, "Typewriter" },
    { TextType::Italic, "Italic" },
    { TextType::Underline, "Underline" },
    { TextType::SecondUnderline, "Underline" },
    { TextType::Fax, "Fax" },
    { TextType::Bold, "Bold" },
    { TextType::Korean, "Korean" },
    { {}, "Normal" },
};

// The index in PatternsParts of the patterns that read this kind of text.
constexpr int FindPatternsPart(TextTypes textType)
{
    int index = 0;
    while (!textType.HasAll(PatternsParts[index].bits))
        ++index;
    return index;
}

} // namespace Kestrel
