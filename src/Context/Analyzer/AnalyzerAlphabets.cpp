/*
 * Turns the characters of the word models into the sets of graphemes needed to read them, and cuts
 * the global translation table down to match. CompleteCharacters comes first, since
 * RebuildGraphemes works from allCharacters. The graphemes with a fitting translation become the
 * usable ones, and these decide both what the filtered table holds and, with bases and pieces
 * added, the accent sets. GraphemesFor and GeometriesOf then answer from the filtered table, so
 * they need it built.
 */
#include "Context/Analyzer/AnalyzerAlphabets.h"

#include "Graphemes/Accents/AccentMarks.h"
#include "Graphemes/Accents/GridAccentTable.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"
#include "Lines/Graph/GraphemeMergeTable.h"

namespace Kestrel {

namespace {

// Both kinds of table keep to the usable graphemes and the given languages; the relaxed one also
// lets in characters outside the alphabets and translations for the text layer only. The filter
// holds references, so it must not outlive its arguments.
class CTranslationTableFilter final : public ITranslationFilter {
public:
    CTranslationTableFilter(const CAnalyzerAlphabets& alphabets, const CLanguageIdSet& languages, bool isRelaxed)
        : alphabets_(alphabets), languages_(languages), isRelaxed_(isRelaxed)
    {
    }

    bool Accept(GridId grid, const CTranslation& translation) const override
    {
        if (!alphabets_.usableGraphemes.Has(grid) || !translation.ServesAnyLanguage(languages_))
            return false;
        return isRelaxed_
               || (translation.LiesIn(alphabets_.allCharacters)
                   && !translation.flags.Has(TranslationFlag::TextLayerOnly));
    }

private:
    const CAnalyzerAlphabets& alphabets_;
    const CLanguageIdSet& languages_;
    bool isRelaxed_;
};

template <class Predicate>
CGridSet GraphemesWithTranslation(const CTranslationTable& table, Predicate counts)
{
    CGridSet graphemes;
    for (const GridId grid : table.Graphemes())
        if (std::ranges::any_of(table.GetTranslations(grid), counts))
            graphemes.Add(grid);
    return graphemes;
}

// An accented letter is read as its base and a mark, and a broken letter as its pieces.
CGridSet WithBasesAndPieces(const CGridSet& graphemes)
{
    const CGridAccentTable& accents = GetGridAccentTable();
    // Bases go into a copy, as the loop runs over the original, and they go in before the merging
    // step, which then sees them too.
    CGridSet closure = graphemes;
    for (const GridId grid : graphemes& accents.Graphemes())
        if (IsSeparableAccent(accents[grid].kind))
            closure.Add(accents.GetBase(grid));
    ExtendAlphabetForMerging(closure);
    return closure;
}

enum class AccentSide { None, Above, Below, Inside };

AccentSide SideOfAccent(GridId grid)
{
    const AccentKind kind = GetGridAccentTable()[grid].kind;
    if (!IsSeparableAccent(kind))
        return kind == AccentKind::None ? AccentSide::None : AccentSide::Inside;
    return IsAccentAbove(kind) ? AccentSide::Above : AccentSide::Below;
}

// A bare letter takes the side of its first usable accented relative, so one with relatives of
// both sides, above and below, fails although it has no accent itself. Accents inside the letter
// count as a side of their own.
bool HasAccentsOnOneSide(GridId grid, const CGridSet& usable)
{
    AccentSide side = SideOfAccent(grid);
    for (const GridId relative : GetGridAccentTable().GetRelatives(grid)) {
        const AccentSide other = usable.Has(relative) ? SideOfAccent(relative) : AccentSide::None;
        if (side == AccentSide::None)
            side = other;
        else if (other != AccentSide::None && other != side)
            return false;
    }
    return true;
}

CAccentAlphabets CollectAccents(const CGridSet& graphemes)
{
    const CGridAccentTable& accents = GetGridAccentTable();
    CAccentAlphabets result;
    for (const GridId grid : graphemes& accents.Graphemes()) {
        const AccentKind kind = accents[grid].kind;
        if (!IsSeparableAccent(kind) || kind == AccentKind::Descender)
            continue;
        const bool isAbove = IsAccentAbove(kind);
        (isAbove ? result.marksAbove : result.marksBelow).Add(GetMarkOfAccent(kind));
        (isAbove ? result.lettersForAbove : result.lettersForBelow).Add(accents.GetBase(grid));
    }
    // A grapheme whose carrier is among the letters joins them, so the loop above must have filled
    // the sets.
    for (const GridId grid : graphemes) {
        for (CGridSet* letters : { &result.lettersForAbove, &result.lettersForBelow })
            if (letters->Has(GetAccentCarrier(grid)))
                letters->Add(grid);
    }
    return result;
}

} // namespace

void CAnalyzerAlphabets::CompleteCharacters(const CLanguageIdSet& languages)
{
    for (const WordPhase phase : AllWordPhases) {
        // Added before the union below, so allCharacters holds the unknown symbol too.
        characters(phase, ScriptPosition::Normal).Add(Unicode::UnknownSymbol);
        hasSubscripts |= !characters(phase, ScriptPosition::Subscript).IsEmpty();
        hasSuperscripts |= !characters(phase, ScriptPosition::Superscript).IsEmpty();
    }
    for (const Vsk::CUnicodeSet& set : characters)
        allCharacters |= set;

    // 0 and 1 are left out from the start, as they resemble O, l and I; 3 goes when the Cyrillic З
    // is in the alphabets.
    safeDigits = Vsk::CUnicodeSet(u"23456789");
    if (allCharacters.Intersects("_З _з"_symbols))
        safeDigits.Remove(u'3');
    if (languages.Has("Thai"_language))
        safeDigits |= ThaiDigitCharacters();
}

// The order matters: the filter of the new table reads usableGraphemes, the accents are collected
// from allGraphemes, and the base line test needs the new table. Geometries cached from the old
// table have to go.
void CAnalyzerAlphabets::RebuildGraphemes(const CLanguageIdSet& languages, bool isAlphabetExact)
{
    AddCharacterGraphemes(allCharacters);
    const CTranslationTable& global = GetGlobalTranslationTable();
    usableGraphemes = GraphemesWithTranslation(global, [&](const CTranslation& translation) {
        // The italic form of a letter is usable and common.
        const bool isUsableWeak = translation.flags.Has(TranslationFlag::Usable)
                                  && (!isAlphabetExact || translation.flags.Has(TranslationFlag::Common))
                                  && !translation.flags.Has(TranslationFlag::TextLayerOnly);
        return (translation.IsProper() || isUsableWeak) && translation.LiesIn(allCharacters)
               && translation.ServesAnyLanguage(languages);
    });
    allGraphemes = isAlphabetExact ? usableGraphemes : WithBasesAndPieces(usableGraphemes);
    translations = std::make_unique<CTranslationTable>(global, CTranslationTableFilter(*this, languages, false));
    characterGeometries_.clear();
    accents = CollectAccents(allGraphemes);

    baseLineGraphemes = {};
    for (const GridId grid : usableGraphemes) {
        if (!ConnectedPartGrids().Has(grid) && HasAccentsOnOneSide(grid, usableGraphemes))
            accents.noSearchLetters.Add(grid);
        const auto standsOnBaseLine = [](const CTranslation& t) {
            return t.geometry->bottom == Geometry::BaseLineBottom;
        };
        // One translation that sits elsewhere is enough to keep a grapheme out.
        if (std::ranges::all_of(translations->GetTranslations(grid), standsOnBaseLine))
            baseLineGraphemes.Add(grid);
    }
}

CGridSet CAnalyzerAlphabets::GraphemesFor(const Vsk::CUnicodeSet& subset, bool isAlphabetExact) const
{
    // Common is not asked for here even with an exact alphabet; the table holds only graphemes
    // that passed the test in RebuildGraphemes.
    const CGridSet found = GraphemesWithTranslation(*translations, [&](const CTranslation& translation) {
        return translation.LiesIn(subset) && (translation.IsProper() || translation.flags.Has(TranslationFlag::Usable));
    });
    return isAlphabetExact ? found : WithBasesAndPieces(found);
}

std::unique_ptr<CTranslationTable> CAnalyzerAlphabets::CreateRelaxedTranslations(const CLanguageIdSet& languages) const
{
    // Starts from the global table, since the filtered one has already lost the characters outside
    // the alphabets.
    return std::make_unique<CTranslationTable>(GetGlobalTranslationTable(),
                                               CTranslationTableFilter(*this, languages, true));
}

const CGeometryList& CAnalyzerAlphabets::GeometriesOf(char16_t c, bool isSmallCaps) const
{
    // Each pair is worked out at its first request and then kept. References into a map survive
    // later insertions but not the clearing in RebuildGraphemes, so callers must not hold them
    // across it.
    const auto [entry, isNew] = characterGeometries_.try_emplace({ c, isSmallCaps });
    if (isNew) {
        CGridSet shapes =
            GraphemesWithTranslation(*translations, [c](const CTranslation& t) { return t.IsProper() && t.Holds(c); });
        shapes.Remove(UnknownGrid);
        translations->CollectCharacterGeometries(entry->second, shapes, c, isSmallCaps);
    }
    return entry->second;
}

} // namespace Kestrel
