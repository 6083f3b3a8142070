/*
 * Remembers the shape in which each character was printed, and tells when a later reading gives a
 * character a different one. Learn takes the letters of sufficient quality from a variant, and
 * IsContradicted checks a single letter against what is stored. Both bring a letter to the same
 * form first, through AsPrinted and GetShapeClass; otherwise accents, small capitals or
 * interchangeable shapes would look like contradictions. The entries are kept sorted by character,
 * on which the binary searches in Add and Find depend.
 */
#include "Context/Models/LeftContextTranslationsTable.h"

#include "Graphemes/Accents/GridAccentTable.h"
#include "Graphemes/Accents/LetterAccentTable.h"
#include "Graphemes/Results/CellQuality.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"

namespace Kestrel {

namespace {

constexpr int MinQualityInDictionaryWord = 30;
constexpr int MinQuality = 50;

struct CShapedCharacter {
    GridId shape;
    char16_t character;
};

// Accents do not change how a font draws the letter under them; the black-letter shapes with a comma are exceptions.
CShapedCharacter WithoutAccent(GridId grapheme, char16_t character)
{
    if (GFamilyCommaGrids().Has(grapheme))
        return { grapheme, character };
    return { GetGridAccentTable().GetBase(grapheme), GetLetterAccentTable().GetBase(character) };
}

// Shapes that one font may well mix.
GridId GetShapeClass(GridId grapheme)
{
    // The first of each pair is replaced by the second, so "u1" and "U" count as the same shape.
    // Other shapes stand for themselves.
    static const std::pair<GridId, GridId> classes[] = {
        { "u1"_grid, "U"_grid }, { "u1:"_grid, "U:"_grid }, { "u1|"_grid, "U|"_grid }, { "g_s3"_grid, "g_s2"_grid }
    };
    const auto member = std::ranges::find(classes, grapheme, &std::pair<GridId, GridId>::first);
    return member != std::end(classes) ? member->second : grapheme;
}

CShapedCharacter AsPrinted(const CContextVariant& variant, int index, char16_t character)
{
    const CLetter& letter = variant.letters[index];
    // Small capitals are drawn as capitals, so their shape must be filed under the capital. The
    // case is changed before the accent is removed.
    if (variant.IsSmallCaps())
        character = Unicode::ConvertToUpperCase(character, letter.language, variant.PositionInWord(index));
    return WithoutAccent(letter.grapheme, character);
}

bool IsLigature(GridId grapheme)
{
    return GetGlobalTranslationTable().GetTextLength(grapheme) > 1;
}

} // namespace

CLeftContextTranslationsTable CLeftContextTranslationsTable::ForUprightText()
{
    CLeftContextTranslationsTable table;
    for (const char16_t character : std::u16string_view(u"a&$kвгдийпт"))
        table.Add(GetGridByUnicodeName({ &character, 1 }), character);
    // The code is that of the Cyrillic small a, which gets an entry of its own.
    table.Add("a"_grid, u'\u0430');
    return table;
}

void CLeftContextTranslationsTable::Add(GridId grapheme, char16_t character)
{
    const auto [shape, base] = WithoutAccent(grapheme, character);
    const auto place = std::ranges::lower_bound(shapes_, base, {}, &Entry::first);
    // A character has one shape at a time, and the latest replaces the one before.
    if (place != shapes_.end() && place->first == base)
        place->second = shape;
    else
        shapes_.insert(place, { base, shape });
}

GridId CLeftContextTranslationsTable::Find(char16_t character) const
{
    const auto place = std::ranges::lower_bound(shapes_, character, {}, &Entry::first);
    return place != shapes_.end() && place->first == character ? place->second : NoGrid;
}

void CLeftContextTranslationsTable::Learn(const CContextVariant& variant)
{
    for (int i = 0; i < variant.LetterCount(); i = variant.NextGroup(i)) {
        const CLetter& letter = variant.letters[i];
        // A dictionary word supports its letters, so less quality will do: a letter of quality 40
        // is learned inside such a word, but not from the signs around it.
        const int minQuality =
            variant.IsDictionaryWord() && variant.IsInWord(i) ? MinQualityInDictionaryWord : MinQuality;
        // A ligature is one shape for several characters and so cannot be filed under one of them.
        if (letter.Quality() < minQuality || IsLigature(letter.grapheme) || !variant.LetterCharactersAreTranslations(i))
            continue;
        for (const char16_t character : letter.alternatives)
            LearnCharacter(variant, i, character);
    }
}

void CLeftContextTranslationsTable::LearnCharacter(const CContextVariant& variant, int letterIndex, char16_t character)
{
    const auto [grapheme, printed] = AsPrinted(variant, letterIndex, character);
    const GridId shape = GetShapeClass(grapheme);
    // Bare stems say less than the letter that is known to have them.
    if (GetBarReading(Find(printed)) != shape)
        Add(shape, printed);
}

bool CLeftContextTranslationsTable::IsContradicted(int letterIndex, const CContextVariant& variant,
                                                   char16_t character) const
{
    const auto [grapheme, printed] = AsPrinted(variant, letterIndex, character);
    const GridId shape = GetShapeClass(grapheme);
    const GridId known = Find(printed);
    // A contradiction needs two known shapes that differ. A character not met before, an unknown
    // grapheme or a mere stick proves nothing.
    if (known == NoGrid || known == shape || grapheme == UnknownGrid || StickGrids().Has(grapheme))
        return false;
    if (!IsProperTranslation(GetGlobalTranslationTable(), grapheme, printed, variant.IsSmallCaps())
        || IsLigature(grapheme))
        return false;
    // Tested in both directions, since either the stored shape or the new one may be the bare
    // stems of the other.
    if (GetBarReading(known) == shape || GetBarReading(shape) == known)
        return false;
    // Program code has crossed zeros beside text that has plain ones. A blotted 8 or 9 looks only roughly like them.
    if (shape == "01"_grid && known == "O"_grid && variant.letters[letterIndex].Quality() >= CellQuality::Flawless)
        return false;
    // Many fonts draw the small Cyrillic ve as a low capital.
    return !(printed == u'в' && grapheme == "B"_grid);
}

} // namespace Kestrel
