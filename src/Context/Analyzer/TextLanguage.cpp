/*
 * Turns language names into the descriptions that recognition starts from: letters, punctuation,
 * direction and dictionaries. FromNames splits a list and calls FromName for each name, which
 * takes the letters from GetLetters and adds to the shared marks those rows of LocalPunctuation
 * that IsAmong matches. FromPattern instead describes a language by given letters and a regular
 * expression. An unknown name, or a list without names, ends in std::invalid_argument.
 */
#include <Kestrel/TextLanguage.h>

#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Languages/LanguageIdSet.h"
#include "Platform/Languages/Charsets.h"
#include "Platform/Languages/LanguageCodes.h"

#include <algorithm>
#include <stdexcept>

namespace Kestrel {

namespace {

constexpr std::u16string_view LeadingPunctuation = u"\"'([{-—.*µ";
constexpr std::u16string_view TrailingPunctuation = u"\"')]}-—.,:;!?*†‡®™";
constexpr std::u16string_view InterwordPunctuation = u"\"'()[]{}<>-—_.,:;!?*/\\|&#%+=$£€¥§†‡°©®•¼½¾⅛⅜⅝⅞@~^";

// What a language adds to the punctuation that all share.
struct CLocalPunctuation {
    std::string_view languages;
    std::u16string_view leading;
    std::u16string_view trailing;
};

// Rows add up, so a language may stand in several: Spanish gets « from the first row and ¡¿ from a
// later one. A list broken over two literals needs the space at the end of the first, or two names
// would run together.
constexpr CLocalPunctuation LocalPunctuation[] = {
    { "French Italian Portuguese Catalan Spanish Greek Norwegian Turkish Vietnamese Tatar Bashkir UzbekLatin OldFrench "
      "OldItalian OldSpanish",
      u"«", u"»" },
    { "Armenian", u"«", u"»՝՞՜" },
    { "German Danish Czech Slovak Polish Hungarian Russian Ukrainian Bulgarian OldGerman", u"«»„", u"«»" },
    { "Croatian SerbianLatin Macedonian Romanian Estonian Latvian Lithuanian", u"«»„", u"«»" },
    { "Spanish OldSpanish", u"¡¿", u"" },
    { "Russian Ukrainian Bulgarian", u"№", u"" },
    { "Arabic", u"«", u"»،؛؟" },
    { "Hebrew", u"", u"₪" },
    { "Thai", u"฿", u"" },
    { "Chinese ChinesePRC Japanese", u"「『（《【", u"」』）》】、。，：；！？" },
    { "Korean", u"₩「『《【", u"」』》】" },
};

// Both sides are reduced to their primary language, so a list that names one dialect also covers
// the others of the same language.
bool IsAmong(LanguageId id, std::string_view names)
{
    while (!names.empty()) {
        const std::string_view name = names.substr(0, names.find(' '));
        if (Languages::GetPrimaryLanguage(Languages::GetId(name)) == Languages::GetPrimaryLanguage(id))
            return true;
        // Skips the name and one space; no space follows the last name, hence the min. Two spaces
        // in a row would produce an empty name.
        names.remove_prefix(std::min(name.size() + 1, names.size()));
    }
    return false;
}

// Each language has only the ideographs of its own character set, so that their forms do not mix.
std::u16string GetLetters(LanguageId id)
{
    const auto ideographsOf = [](const char* charset) {
        // No text has them alone, but they look like marks, letters and halves of other characters.
        const Vsk::CUnicodeSet bareRadicals(
            u"丨丶丿亅亠冂冖冫凵勹匚匸卩厶囗夂宀屮巛廴廾彐彡彳扌氵忄犭艹辶阝讠钅纟饣衤礻亻刂灬攵攴疒癶丬彑爿");
        return (Languages::GetRepertoire(charset) & CjkIdeographChars()) - bareRadicals;
    };
    if (IsAmong(id, "Korean"))
        return KoreanChars().ToString();
    // The katakana that repeat a syllable are out of use, and look like a comma or the half of い.
    if (IsAmong(id, "Japanese"))
        return (ideographsOf("Shift_JIS") | (KanaChars() - Vsk::CUnicodeSet(u"ヽヾ"))).ToString() + u"々〇";
    // Variants that share the primary language arrive here too: ChineseTaiwan takes its ideographs
    // from Big5, the rest from GB2312.
    if (IsAmong(id, "Chinese ChinesePRC"))
        return ideographsOf(id == "ChineseTaiwan"_language ? "Big5" : "GB2312").ToString() + u"〇";
    // The dot of "intel·ligent" stands between two letters.
    return Languages::GetAlphabet(id).ToString() + (IsAmong(id, "Catalan") ? u"'-·" : u"'-");
}

} // namespace

CDictionaryDescription CDictionaryDescription::Standard(std::uint16_t languageId)
{
    return { .type = DictionaryType::Standard, .languageId = languageId };
}

CDictionaryDescription CDictionaryDescription::User(std::string path)
{
    return { .type = DictionaryType::User, .path = std::move(path) };
}

CDictionaryDescription CDictionaryDescription::RegularExpression(std::u16string pattern)
{
    return { .type = DictionaryType::RegularExpression, .pattern = std::move(pattern) };
}

CRecognitionLanguage CRecognitionLanguage::FromName(std::string_view name)
{
    CRecognitionLanguage language;
    language.id = Languages::FindByNameOrCode(name);
    // The User id belongs to FromPattern, so it cannot be asked for by name.
    if (language.id == Languages::InvalidId || language.id == "User"_language)
        throw std::invalid_argument("unknown language \"" + std::string(name) + "\"");

    language.name = Languages::GetNameW(language.id);
    language.letters = GetLetters(language.id);
    language.leadingPunctuation = LeadingPunctuation;
    language.trailingPunctuation = TrailingPunctuation;
    for (const CLocalPunctuation& local : LocalPunctuation) {
        if (IsAmong(language.id, local.languages)) {
            language.leadingPunctuation += local.leading;
            language.trailingPunctuation += local.trailing;
        }
    }
    // Its full stop looks like a colon.
    if (IsAmong(language.id, "Armenian"))
        std::ranges::replace(language.trailingPunctuation, u':', u'։');
    language.isRightToLeft = IsAmong(language.id, "Hebrew Arabic");
    language.dictionaries = { CDictionaryDescription::Standard(language.id) };
    return language;
}

// No punctuation is assigned here, and the expression is the only dictionary.
CRecognitionLanguage CRecognitionLanguage::FromPattern(std::u16string letters, std::u16string pattern)
{
    CRecognitionLanguage language;
    language.name = u"Pattern";
    language.id = "User"_language;
    language.letters = std::move(letters);
    language.dictionaries = { CDictionaryDescription::RegularExpression(std::move(pattern)) };
    language.isNatural = false;
    language.dictionaryWordsOnly = true;
    return language;
}

CTextLanguage CTextLanguage::FromNames(std::string_view names)
{
    constexpr std::string_view Separators = ", ";
    CTextLanguage text;
    // Separators are skipped before each name, so doubled or trailing ones add no empty names. In
    // "English, German" the first name ends at 7, and the search resumes there and finds the G at
    // 9; from 15 on nothing is left and start becomes npos.
    for (size_t start = 0; (start = names.find_first_not_of(Separators, start)) != names.npos;) {
        const std::string_view name = names.substr(start, names.find_first_of(Separators, start) - start);
        start += name.size();
        CRecognitionLanguage language = CRecognitionLanguage::FromName(name);
        // Compared by id, so a language given once by name and once by code is kept once, at its
        // first place.
        if (std::ranges::count(text.languages, language.id, &CRecognitionLanguage::id) == 0)
            text.languages.push_back(std::move(language));
    }
    // This also guarantees that front() below has an element to return.
    if (text.languages.empty())
        throw std::invalid_argument("no language is named");

    text.interwordPunctuation = InterwordPunctuation;
    for (const CRecognitionLanguage& language : text.languages)
        text.interwordPunctuation += language.leadingPunctuation + language.trailingPunctuation;
    // Its ring is a piece of its own, and the rest a letter that Cyrillic lacks.
    if (text.interwordPunctuation.find(u'№') != std::u16string::npos)
        text.interwordPunctuation += u'N';
    // The first language named sets the direction: "Hebrew, English" gives right to left,
    // "English, Hebrew" does not.
    text.isRightToLeft = text.languages.front().isRightToLeft;
    return text;
}

} // namespace Kestrel
