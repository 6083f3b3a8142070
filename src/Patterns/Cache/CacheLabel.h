// What a pattern of the user-pattern cache is read as. A pattern may carry several labels; the first is dominant.
#pragma once

#include "Graphemes/Results/RecVariant.h"

#include <string>
#include <vector>

namespace Kestrel {

// The values are those of the user patterns file.
enum class LabelReliability : std::uint8_t { None = 0, Satisfactory = 3, Good = 4, Full = 5 };

// Automatic labels come from confirmed readings, the others from a person's teaching.
enum class LabelOrigin : std::uint8_t { Automatic = 0x1, User = 0x2 };
using LabelOrigins = Vsk::CFlags<LabelOrigin>;
inline constexpr LabelOrigins AllLabelOrigins{ LabelOrigin::Automatic, LabelOrigin::User };

struct CCachePatternLabel {
    // These three are the label's identity.
    GridId grid = NoGrid;
    ScriptPosition position = ScriptPosition::Normal;
    LabelStyles style{};

    // Names a user grapheme; may be empty for the others.
    std::u16string text{};
    Unicode::SymbolCase letterCase = Unicode::SymbolCase::None;
    // A user's label never expires and keeps its pattern from being dropped or relabelled.
    bool isUser = false;
    // What the context analysis last read here, or 0. The cache only keeps the two.
    char16_t contextCharacter = 0;
    bool contextFlag = false;

    // The number of confirmations.
    int weight = 1;
    LabelReliability reliability = LabelReliability::Satisfactory;
    // How often the identity had been confirmed, on any pattern, when this label last was.
    int stamp = 0;
    // Of the attributes, 0 to 100 each, that came with the confirmations.
    int percentSum = 0;
    int percentCount = 0;

    std::uint64_t GetIdentity() const
    {
        return std::uint64_t{ style.ToWord() } << 40 | static_cast<std::uint64_t>(position) << 32
               | static_cast<std::uint32_t>(grid);
    }
    bool IsItalic() const { return style.Has(LabelStyle::Italic); }
    LabelOrigin GetOrigin() const { return isUser ? LabelOrigin::User : LabelOrigin::Automatic; }

    bool operator==(const CCachePatternLabel&) const = default;
};

using CCachePatternLabels = std::vector<CCachePatternLabel>;

// The case of a label's text: that of its one letter, or none.
Unicode::SymbolCase GetLetterCase(std::u16string_view text);

} // namespace Kestrel
