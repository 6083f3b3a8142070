/*
 * Derives the style of a font once, from its name, flags and widths, and then gathers evidence
 * about it as lines are read. The votes and offsets are kept as running totals, and the questions
 * asked of them give a definite answer only when there is enough behind it.
 */
#include "TextLayer/FontData.h"

#include "Platform/Languages/Unicode.h"

namespace Kestrel {

namespace {

enum class Keyword { Normal = 0x1, Bold = 0x2, Italic = 0x4, Fixed = 0x8, Sans = 0x10, Serif = 0x20, Caps = 0x40 };
using Keywords = Vsk::CFlags<Keyword>;

constexpr std::pair<std::string_view, Keyword> KeywordTable[] = {
    { "normal", Keyword::Normal }, { "regular", Keyword::Normal }, { "medium", Keyword::Bold },
    { "bold", Keyword::Bold },     { "black", Keyword::Bold },     { "broad", Keyword::Bold },
    { "super", Keyword::Bold },    { "heavy", Keyword::Bold },     { "grotesque", Keyword::Bold },
    { "italic", Keyword::Italic }, { "oblique", Keyword::Italic }, { "courier", Keyword::Fixed },
    { "sans", Keyword::Sans },     { "arial", Keyword::Sans },     { "helvetica", Keyword::Sans },
    { "tahoma", Keyword::Sans },   { "serif", Keyword::Serif },    { "times", Keyword::Serif },
    { "georgia", Keyword::Serif }, { "antiqua", Keyword::Serif },  { "garamond", Keyword::Serif },
    { "caps", Keyword::Caps },
};

Keywords FindKeywords(std::string name)
{
    for (char& c : name)
        c = c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
    Keywords found;
    // Words are found anywhere in the name and add up, so "SansSerif" yields both Sans and Serif;
    // GetFamily settles that by testing Sans first.
    for (const auto& [word, keyword] : KeywordTable)
        if (name.find(word) != name.npos)
            found |= keyword;
    return found;
}

// As in "DemoFace", which a person has made up, unlike "F1".
bool HasInnerCapital(const std::string& name)
{
    return std::ranges::adjacent_find(
               name,
               [](unsigned char first, unsigned char second) {
                   return Unicode::GetSymbolCase(first) == Unicode::SymbolCase::Lower
                          && Unicode::GetSymbolCase(second) == Unicode::SymbolCase::Upper;
               })
           != name.end();
}

GlyphStyles GetFamily(const CLayerFont& font, Keywords words, bool isNamed)
{
    if (words.Has(Keyword::Sans))
        return GlyphStyle::SansSerif;
    if (font.flags.Has(LayerFontFlag::Serif) || words.Has(Keyword::Serif))
        return GlyphStyle::Serif;
    // A named font without any sign of serifs counts as sans serif, while a nameless one gets no
    // family.
    return GlyphStyles().Set(GlyphStyle::SansSerif, isNamed && !font.isImageOnly);
}

GlyphStyles GetPitch(const CLayerFont& font, Keywords words)
{
    constexpr size_t MinWidths = 5;
    // Too few widths leave the decision to the flag and the name, and Proportional is not claimed.
    if (font.widths.size() < MinWidths)
        return GlyphStyles().Set(GlyphStyle::FixedPitch,
                                 font.flags.Has(LayerFontFlag::FixedPitch) || words.Has(Keyword::Fixed));
    std::vector<int> widths = font.widths;
    std::erase(widths, 0);
    // The size test also keeps min and max from an empty list. Six widths of which two are 0 leave
    // four, so the font counts as proportional even if they are equal.
    const bool isFixed = widths.size() >= MinWidths && std::ranges::min(widths) == std::ranges::max(widths);
    return isFixed ? GlyphStyle::FixedPitch : GlyphStyle::Proportional;
}

GlyphStyles GetAttributes(const CLayerFont& font)
{
    const Keywords words = FindKeywords(font.name);
    const bool isNamed = !words.IsEmpty() || HasInnerCapital(font.name);
    // A name that says regular overrules the italic flag, and the capitals flag counts only for a
    // named font.
    return (GetFamily(font, words, isNamed) | GetPitch(font, words))
        .Set(GlyphStyle::NamelessFont, !isNamed)
        .Set(GlyphStyle::Bold, words.Has(Keyword::Bold))
        .Set(GlyphStyle::NormalWeight, isNamed && !words.Has(Keyword::Bold))
        .Set(GlyphStyle::Italic,
             words.Has(Keyword::Italic) || (font.flags.Has(LayerFontFlag::Italic) && !words.Has(Keyword::Normal)))
        .Set(GlyphStyle::Capitals, words.Has(Keyword::Caps) || (isNamed && font.flags.Has(LayerFontFlag::Capitals)));
}

} // namespace

PDFFontExtendedData::PDFFontExtendedData(const CLayerFont& font) : attributes(GetAttributes(font)) {}

bool PDFFontExtendedData::IsTrusted() const
{
    constexpr int MinCodes = 21;
    return !hasControlCharacters && !isUntrusted && seenCodes.Count() >= MinCodes;
}

// A running majority vote without a table: a code with more than half of the votes ends up as the
// candidate. Votes for 3, 3, 7, 7 bring the count to 0, and the next code takes over.
void PDFFontExtendedData::VoteFontChar(char16_t code)
{
    if (spaceVotes_ == 0)
        spaceCode_ = code;
    spaceVotes_ += code == spaceCode_ ? 1 : -1;
}

bool PDFFontExtendedData::IsFontSpaceReliable() const
{
    constexpr int MinVotes = 6;
    // A plain space needs no lead in votes, but a fresh font fails here because its candidate is
    // still 0.
    return spaceVotes_ >= MinVotes || (spaceCode_ == u' ' && !hasControlCharacters);
}

void PDFFontExtendedData::AddFontOffset(int offset)
{
    constexpr int MaxOffset = 56;
    // Outliers are dropped instead of being capped, so they do not count towards MinCount either.
    if (std::abs(offset) <= MaxOffset) {
        offsetSum_ += offset;
        ++offsetCount_;
    }
}

std::optional<int> PDFFontExtendedData::MeanOffset() const
{
    constexpr int MinCount = 15;
    return offsetCount_ >= MinCount ? std::optional(static_cast<int>(offsetSum_ / offsetCount_)) : std::nullopt;
}

} // namespace Kestrel
