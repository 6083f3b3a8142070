/*
 * Answers a host's questions about languages, characters and drawing manners, and prepares the
 * trigrams ahead of use. Whether a language can be read is decided by sets: the letters it cannot
 * do without are compared with the characters that the omnifont patterns cover, directly or
 * through a base shape with a loose mark. The drawing manner methods are a thin layer over
 * DrawingManners that admits only valid manners, so a caller should test a number or a name before
 * using it.
 */
#include "Session/HostServices.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Trigramms/TrigrammManager.h"
#include "Graphemes/Accents/GridAccentTable.h"
#include "Graphemes/Cjk/DrawingManners.h"
#include "Graphemes/Languages/LanguageIdSet.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/RecognizerPatternsManager.h"
#include "Platform/Languages/LanguageCodes.h"
#include "Platform/Morphology/Engine.h"

namespace Kestrel {

namespace {

// It has patterns of its own, or is such a shape with marks that can be read apart from it.
bool IsReadable(GridId grid, const CGridSet& patterns)
{
    const CGridAccentEntry& accent = GetGridAccentTable()[grid];
    const bool hasLooseMark =
        IsAccentAbove(accent.kind) || accent.kind == AccentKind::CommaBelow || accent.kind == AccentKind::Cedilla;
    // Marks are peeled off one at a time: a shape without patterns is readable if its mark is
    // loose and its base is readable, and the base may in turn rest on another. A shape whose mark
    // is not loose needs patterns of its own.
    return patterns.Has(grid) || (hasLooseMark && IsReadable(accent.base, patterns));
}

Vsk::CUnicodeSet GetReadableCharacters()
{
    const CGridSet patterns = CRecognizerPatternsManager().GetPatterns<COmnifontPatterns>({}).GetGraphemes();
    const CTranslationTable& table = GetGlobalTranslationTable();
    Vsk::CUnicodeSet characters;
    for (const GridId grid : table.Graphemes()) {
        // One grapheme can stand for several texts, and each one that passes adds its characters.
        for (const CTranslation& translation : table.GetTranslations(grid))
            if (translation.IsProper() && translation.ServesCase(false) && IsReadable(grid, patterns))
                characters.Add(translation.text);
    }
    // The Thai marks are read only together with a consonant, and any of them takes all.
    const CGridAccentTable& accents = GetGridAccentTable();
    // This one consonant decides for all: with patterns for it, each of its relatives in the
    // accent table is added, and without them none is.
    for (const GridId stack : patterns.Has("kai"_grid) ? accents.GetRelatives("kai"_grid) : CGridArray())
        characters.Add(GetGridUnicode(stack));
    return characters;
}

// A missing capital costs little, the long s belongs to the black-letter patterns, and two Thai letters are out
// of use.
Vsk::CUnicodeSet GetEssentialLetters(const CRecognitionLanguage& language)
{
    // These have patterns of their own, for all but the rarest characters.
    if (CjkLanguages().Has(language.id))
        return {};
    // Starts from the language's own letters and only takes away, so nothing foreign to the
    // language can be reported as missing.
    return (Vsk::CUnicodeSet(language.letters) & LettersSets::Letters()) - LettersSets::UppercaseLetters()
           - Vsk::CUnicodeSet(u"ſ\u0E03\u0E05");
}

} // namespace

// An empty result means that no letter is known to be missing. It is also the answer for languages
// that are let through without a comparison: those with a dictionary and those in CjkLanguages().
std::u16string FindUnreadableLetters(const CRecognitionLanguage& language)
{
    // The languages that have a dictionary are those that the patterns were made for.
    if (Morphology::HasDictionary(language.id))
        return {};
    const Vsk::CUnicodeSet letters = GetEssentialLetters(language);
    // The readable characters are gathered from the whole translation table, so this is left out
    // when there is nothing to compare.
    return letters.IsEmpty() ? std::u16string() : (letters - GetReadableCharacters()).ToString();
}

std::vector<CLanguageInfo> ListLanguages()
{
    // Gathered once, before the loop, as it is the same for every language.
    const Vsk::CUnicodeSet readable = GetReadableCharacters();
    std::vector<CLanguageInfo> list;
    for (const LanguageId id : Languages::GetValidIds()) {
        const std::string name(Languages::GetName(id));
        // A dictionary does not exempt a language here, as it does in FindUnreadableLetters: every
        // listed language must have all its essential letters readable.
        if (id != "User"_language && readable.Contains(GetEssentialLetters(CRecognitionLanguage::FromName(name))))
            list.push_back({ name, std::string(Languages::GetIsoCode(id)), Morphology::HasDictionary(id) });
    }
    // Ordered by plain comparison of the names, not by the rules of a language.
    std::ranges::sort(list, {}, &CLanguageInfo::name);
    return list;
}

std::array<Vsk::CUnicodeSet, 3> CRecognizerInfoImpl::GetLanguageAlphabets(const CTextLanguage& language) const
{
    const CContextAnalyzer analyzer(language);
    std::array<Vsk::CUnicodeSet, 3> alphabets;
    for (int position = 0; position < ScriptPositionCount; ++position) {
        // A character allowed in any part of a word belongs to the alphabet, so the three phases
        // are united for each script position.
        for (const WordPhase phase : { WordPhase::Leading, WordPhase::Body, WordPhase::Trailing })
            alphabets[position] |= analyzer.Alphabets().characters(phase, static_cast<ScriptPosition>(position));
        // Taken out after the union, since any of the phases may have brought it in.
        alphabets[position].Remove(Unicode::NewLineSymbol);
    }
    return alphabets;
}

std::vector<std::u16string> CRecognizerInfoImpl::GetGraphemeTexts(int grapheme) const
{
    VSK_ASSERT(IsValidGrid(grapheme));
    std::vector<std::u16string> texts;
    // The same conditions on a translation as in GetReadableCharacters, but without asking for
    // patterns, so a text may be listed here that cannot be read. The list is empty if no reading
    // passes.
    for (const CTranslation& translation : GetAllReadings(grapheme))
        if (translation.ServesCase(false) && translation.IsProper())
            texts.emplace_back(translation.text);
    return texts;
}

void CRecognizerSetupImpl::Setup()
{
    TrigrammManager::PrepareAllLanguages();
}

int CRecognizerDrawingMannersImpl::GetMannerCount() const
{
    return DrawingManners::Count;
}

bool CRecognizerDrawingMannersImpl::IsValidManner(int manner) const
{
    // The range is tested first, so IsAliasManner is asked only about numbers within it. An alias
    // is refused although its number is in range.
    return manner >= 0 && manner < DrawingManners::Count && !DrawingManners::IsAliasManner(manner);
}

bool CRecognizerDrawingMannersImpl::IsValidMannerName(std::string_view name) const
{
    const std::optional<int> manner = DrawingManners::FindManner(name);
    // A name can be known and still be refused, if it leads to an alias.
    return manner && IsValidManner(*manner);
}

int CRecognizerDrawingMannersImpl::GetMannerByName(std::string_view name) const
{
    VSK_ASSERT(IsValidMannerName(name));
    // The optional is opened without a test, so the name must have passed IsValidMannerName.
    return *DrawingManners::FindManner(name);
}

std::string CRecognizerDrawingMannersImpl::GetMannerName(int manner) const
{
    VSK_ASSERT(IsValidManner(manner));
    return std::string(DrawingManners::GetMannerName(manner));
}

int CRecognizerDrawingMannersImpl::GetParentManner(int manner) const
{
    VSK_ASSERT(IsValidManner(manner));
    // Only the manner passed in is checked; the parent is returned as it comes, without a test by
    // IsValidManner.
    return DrawingManners::GetParentManner(manner);
}

} // namespace Kestrel
