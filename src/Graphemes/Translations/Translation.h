// One reading of a grapheme: a short text, and the conditions under which the grapheme may stand for it.
#pragma once

#include "Graphemes/Languages/LanguageIdSet.h"
#include "Graphemes/Translations/LetterGeometry.h"
#include <Kestrel/Flags.h>

#include <string_view>

namespace Kestrel {

enum class TranslationFlag : std::uint16_t {
    Weak = 0x1,          // what a damaged or misread character may have been
    TextLayerOnly = 0x2, // offered only when a text layer vouches for it; the text may have any length
    AlternateCase = 0x4, // serves words printed in capitals and matched in lowercase
    NormalCase = 0x8,
    Usable = 0x10, // weak, but reason enough to recognize the grapheme at all
    // Three ranks of weak readings that print itself makes likely, such as a plain stick for the digit one.
    Possible = 0x20,
    Likely = 0x40,
    Common = 0x80,
};
using TranslationFlags = Vsk::CFlags<TranslationFlag>;

inline constexpr TranslationFlags LookAlikeTranslationFlags{ TranslationFlag::Possible, TranslationFlag::Likely,
                                                             TranslationFlag::Common };

// Bit k stands for the host's text style k.
inline constexpr std::uint16_t AllTextStyles = 2047;

struct CTranslation {
    std::u16string_view text;
    TranslationFlags flags;
    std::uint16_t textStyles = AllTextStyles;
    const CGeometryRecord* geometry = &Geometry::Unconstrained;
    const CLanguageIdSet* languages = nullptr; // null for every language

    // What the grapheme really is, as opposed to what it may be taken for.
    bool IsProper() const { return !flags.Has(TranslationFlag::Weak) && !flags.Has(TranslationFlag::TextLayerOnly); }
    bool ServesCase(bool alternateCase) const
    {
        return flags.Has(alternateCase ? TranslationFlag::AlternateCase : TranslationFlag::NormalCase);
    }
    bool ServesTextStyle(int textStyle) const { return (textStyles >> textStyle & 1) != 0; }
    bool ServesLanguage(LanguageId language) const { return languages == nullptr || languages->Has(language); }
    bool ServesAnyLanguage(const CLanguageIdSet& set) const
    {
        return languages == nullptr || languages->Intersects(set);
    }
    bool Holds(char16_t symbol) const { return text.find(symbol) != text.npos; }
    bool LiesIn(const Vsk::CUnicodeSet& characters) const { return characters.HasAllOf(text); }

    bool operator==(const CTranslation&) const = default;
};

} // namespace Kestrel
