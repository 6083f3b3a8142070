// One candidate reading of a character cell: a grapheme, its quality, and what each classifier said about it.
#pragma once

#include "Graphemes/Graphemes.h"
#include "Platform/Languages/Unicode.h"
#include <Kestrel/Character.h>

namespace Kestrel {

// Which fields of a variant are filled in, and how it came about.
enum class VariantFlag : std::uint32_t {
    Cache = 0x1, // the user-pattern cache answered
    Omnifont = 0x2,
    Raster = 0x4,
    Contour = 0x8,
    Structural = 0x10,
    SmallPunctuation = 0x20,
    Attribute = 0x40,
    Trained = 0x80,      // the user said so
    Assigned = 0x100,    // set by a rule, not read: leaders and separators
    Substituted = 0x200, // stands in for a look-alike that was read
    Merged = 0x400,      // glued from the readings of its pieces
    Accented = 0x800,    // composed from a letter and a mark
    Subscript = 0x4000,
    Superscript = 0x8000,
    Cjk = 0x10000,
    CjkFont = 0x20000,
    CjkFontRaster = 0x40000,
    TextLayer = 0x80000,
    SecondaryQuality = 0x100000,
    SimpleScript = 0x200000,
    GeneralRaster = 0x400000,
    Geometry = 0x800000,
    PercentPairs = 0x1000000, // the omnifont, raster and contour answers carry their pairs
    SecondLevel = 0x2000000,
    Rotated = 0x4000000, // read from the turned cell, so never estimated again
    SimpleScriptRaster = 0x8000000,
};
using VariantFlags = Vsk::CFlags<VariantFlag>;

inline constexpr VariantFlags ScriptPositionFlags{ VariantFlag::Subscript, VariantFlag::Superscript };
// Variants of one grapheme that differ in these are different variants.
inline constexpr VariantFlags IdentityFlags{ VariantFlag::Subscript, VariantFlag::Superscript, VariantFlag::Rotated };
// The classifiers that name a drawing manner, and those that give a percent.
inline constexpr VariantFlags KindCarryingFlags{ VariantFlag::Cjk,           VariantFlag::CjkFont,
                                                 VariantFlag::CjkFontRaster, VariantFlag::SimpleScript,
                                                 VariantFlag::GeneralRaster, VariantFlag::SimpleScriptRaster };
inline constexpr VariantFlags PercentCarryingFlags = KindCarryingFlags | VariantFlag::PercentPairs;

// The style of a user pattern's label. Bold and NotBold never come together.
enum class LabelStyle : std::uint16_t { Bold = 0x1, NotBold = 0x2, Italic = 0x4 };
using LabelStyles = Vsk::CFlags<LabelStyle>;

// How sure the recognizers are. A letter is marked as suspicious up to the SuspicionLevel of the same value.
enum class Certainty : std::uint8_t { Ungraded, Guessed, Doubtful, Likely, Certain };

enum class StructuralVerdict : std::uint8_t { Rejected, Undecided, Approved };

// The largest distance; it also stands for no answer.
inline constexpr int MaxDistance = 32767;
inline constexpr int UnknownAttribute = 255;
inline constexpr int NoPairMargin = 0x7FFFFFFF;
// In CRecVariant::probableGroups, above the three group bits: graphemes outside the mapping are possible too.
inline constexpr std::uint8_t OtherGraphemesProbable = 0x8;

struct CPercentPair {
    std::int8_t confidence = 0;
    std::uint8_t percent = 0; // lower is better
};

struct CClassifierAnswer {
    std::int16_t confidence = 0; // omnifont, raster and contour; the others keep theirs in the pair
    std::int16_t distance = 0;   // lower is better
    std::int16_t patternNumber = 0;
    std::uint16_t kind = 0; // the drawing manner of the pattern
    CPercentPair pair;
};

struct CCacheAnswer {
    std::int16_t confidence = 0;
    std::int16_t distance = 0;
    std::int16_t offsetX = 0;
    std::int16_t offsetY = 0;
    std::int32_t patternId = 0;
};

struct CRecVariant {
    VariantFlags flags;
    GridId grid = NoGrid;
    std::int16_t quality = 0;          // the main ordering value; higher is better
    std::int16_t secondaryQuality = 0; // with SecondaryQuality
    std::int16_t percent = 0;          // with PercentCarryingFlags: 0 to 255, lower is better
    std::uint16_t kind = 0;            // with KindCarryingFlags: the drawing manner
    std::int16_t geometryPenalty = 0;  // with Geometry; lower is better
    std::uint8_t dominatedMark = 0;    // not 0: word generation passes the variant over
    std::uint8_t attribute = 0;        // with Attribute: 0 to 100, or UnknownAttribute

    CCacheAnswer cache;
    LabelStyles style;                                          // with Cache or Trained
    Unicode::SymbolCase letterCase = Unicode::SymbolCase::None; // with Cache or Trained

    CClassifierAnswer omnifont;
    CClassifierAnswer raster;
    CClassifierAnswer contour;
    CClassifierAnswer general;       // with Cjk or SimpleScript
    CClassifierAnswer generalRaster; // with GeneralRaster or SimpleScriptRaster
    CClassifierAnswer cjkFont;
    CClassifierAnswer cjkFontRaster;

    std::int16_t punctuationDistance = 0; // with SmallPunctuation
    std::int16_t punctuationPattern = 0;  // -1 when there is none
    std::int8_t secondLevelQuality = 0;   // with SecondLevel
    std::uint8_t firstLevelPercent = 0;

    StructuralVerdict verdict = StructuralVerdict::Rejected; // with Structural
    std::uint8_t probableGroups = 0;                         // with Structural

    // The strict one counts for words that no dictionary confirms.
    Certainty certainty = Certainty::Ungraded;
    Certainty strictCertainty = Certainty::Ungraded;

    // The score by which the variant before this one in its result beats it, or NoPairMargin.
    std::int32_t pairMargin = 0;

    std::int16_t textLayerQuality = 0; // with TextLayer
    std::uint64_t textLayerId = 0;

    CRecVariant() = default;
    explicit CRecVariant(GridId grapheme, int mainQuality = 0, VariantFlags initialFlags = {})
        : flags(initialFlags), grid(grapheme), quality(static_cast<std::int16_t>(mainQuality))
    {
    }

    bool Has(VariantFlag flag) const { return flags.Has(flag); }
    ScriptPosition GetScriptPosition() const
    {
        if (Has(VariantFlag::Subscript))
            return ScriptPosition::Subscript;
        return Has(VariantFlag::Superscript) ? ScriptPosition::Superscript : ScriptPosition::Normal;
    }
    void SetScriptPosition(ScriptPosition position);

    // The same grapheme in the same position.
    bool IsSameVariant(const CRecVariant& other) const
    {
        return grid == other.grid && (flags & IdentityFlags) == (other.flags & IdentityFlags);
    }
    // The order of a sorted result. It is not transitive, so it must not go to std::sort.
    bool IsBetterThan(const CRecVariant& other) const;
    bool IsValid() const;

    // Takes over the answers that this variant lacks from a variant of the same grapheme that is no better.
    void Merge(const CRecVariant& weaker);
};

} // namespace Kestrel
