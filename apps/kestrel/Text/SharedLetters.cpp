/*
 * Repairs letters that carry the wrong alphabet because Latin, Greek and Cyrillic print them
 * alike, changing the characters in place. SettleSharedLetters takes one line: it counts the
 * letters of each script and, where Latin meets Greek or Cyrillic, lets the neighbours of a short
 * ambiguous word decide. ReplaceStrayGreek takes many blocks at once, since it weighs all their
 * Cyrillic letters against the Greek ones before it changes a lone Greek letter. The two share no
 * state.
 */
#include "Text/TypographyRules.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <algorithm>
#include <optional>
#include <string_view>

namespace Kestrel {
namespace {

// A letter and its twin have the same index in both strings, so these must stay equally long.
struct CTwins {
    UScriptCode script;
    std::u16string_view latin;
    std::u16string_view own;
};

constexpr CTwins Twins[] = {
    { USCRIPT_CYRILLIC, u"ABCEHIKMOPTXaceiopxy", u"АВСЕНІКМОРТХасеіорху" },
    { USCRIPT_GREEK, u"ABEHIKMNOPTXYZov", u"ΑΒΕΗΙΚΜΝΟΡΤΧΥΖον" },
};

// None for figures, punctuation and spaces, so that they count for no script.
std::optional<UScriptCode> GetScript(char16_t character)
{
    UErrorCode status = U_ZERO_ERROR;
    return u_isalpha(character) ? std::optional(uscript_getScript(character, &status)) : std::nullopt;
}

bool HasFigures(const CRecognizerTextWord& word)
{
    return std::ranges::any_of(word.Best().characters, IsDigit);
}

std::u16string LettersOf(const CRecognizerTextWord& word)
{
    std::u16string letters = word.Best().Text();
    std::erase_if(letters, [](char16_t sign) { return !u_isalpha(sign); });
    return letters;
}

// "PC" and "Hope" are more likely what they look like, and I and X are Roman numerals.
bool IsShared(const CRecognizerTextWord& word, const CTwins& twins)
{
    const std::u16string letters = LettersOf(word);
    const bool isShort = letters.size() == 1 ? HasFigures(word) || !IsAmong(letters.front(), u"IXІХΙΧ")
                                             : letters.size() == 2 && u_islower(letters.back());
    return isShort && std::ranges::all_of(letters, [&](char16_t letter) {
               return IsAmong(letter, twins.latin) || IsAmong(letter, twins.own);
           });
}

// None for a word that may be of either.
std::optional<UScriptCode> GetScript(const CRecognizerTextWord& word, const CTwins& twins)
{
    const std::u16string letters = LettersOf(word);
    return letters.empty() || IsShared(word, twins) ? std::nullopt : GetScript(letters.front());
}

void Write(CRecognizerTextWord& word, const CTwins& twins, UScriptCode script)
{
    const auto& [from, to] =
        script == USCRIPT_LATIN ? std::pair(twins.own, twins.latin) : std::pair(twins.latin, twins.own);
    for (CTextCharacter& sign : CharactersOf(word))
        if (const size_t place = from.find(sign.character); place != from.npos)
            sign.character = to[place];
}

// "Model X-200" and "Galaxy A5" are each of one script. Among Latin words, other short ones are left alone.
void SettleWords(CWords& words, const CTwins& twins, bool isMostlyLatin)
{
    std::optional<UScriptCode> before;
    for (auto word = words.begin(); word != words.end(); ++word) {
        const auto next = std::next(word);
        // A last character that is no letter, such as a comma or a figure, cuts the word off from
        // the next. So the X of "Model X-200" goes by "Model", whatever follows.
        const bool endsPhrase = next == words.end() || !u_isalpha(word->Best().characters.back().character);
        const std::optional<UScriptCode> after = endsPhrase ? std::nullopt : GetScript(*next, twins);
        if (IsShared(*word, twins) && (HasFigures(*word) || !isMostlyLatin)) {
            std::optional<UScriptCode> script = after ? after : before;
            // A small last letter makes the line's other script the default: "a" turns Latin only
            // between two Latin words, and so not at the end of a phrase.
            if (u_islower(LettersOf(*word).back()))
                script = before == USCRIPT_LATIN && after == USCRIPT_LATIN ? USCRIPT_LATIN : twins.script;
            if (script)
                Write(*word, twins, *script);
        }
        // A shared word has no script even after Write, so one guess does not support the next. A
        // single character, such as the numeral I, is no evidence either.
        if (const std::optional<UScriptCode> script = GetScript(*word, twins);
            script && word->Best().characters.size() > 1)
            before = script;
    }
}

// In an abbreviation, the library takes the Greek letter for the sign of "5 µm".
void TellMicroSigns(CWords& words)
{
    // A word with an ASCII letter, such as "µm", keeps its micro sign.
    for (CRecognizerTextWord& word : words)
        if (std::ranges::none_of(CharactersOf(word), IsAsciiLetter))
            for (CTextCharacter& sign : CharactersOf(word))
                if (sign.character == u'µ')
                    sign.character = u'μ';
}

// The letter of another alphabet that looks the same.
std::optional<char16_t> FindTwinOfGreek(char16_t letter)
{
    // Matched by index, like the twins. Not all turn Cyrillic: Ν and Ζ turn Latin.
    constexpr std::u16string_view Greek = u"ΑΒΓΕΗΙΚΜΝΟΠΡΤΦΧΖκοπτ";
    constexpr std::u16string_view Others = u"АВГЕНIКМNОПРТФХZкопт";
    const size_t place = Greek.find(letter);
    return place != Greek.npos ? std::optional(Others[place]) : std::nullopt;
}

} // namespace

void ReplaceStrayGreek(std::span<CPageBlock> blocks)
{
    constexpr int MinShare = 10;
    int cyrillic = 0;
    int greek = 0;
    // These point into the words, so no character may be added or removed before they are written
    // through.
    std::vector<char16_t*> strays;
    for (CRecognizerTextLine& line : LinesOf(blocks))
        for (CRecognizerTextWord& word : line.words) {
            CCharacters& signs = CharactersOf(word);
            // For the first character, index - 1 wraps round to the largest size_t and fails the
            // bound, which means no neighbour.
            const auto isGreek = [&](size_t index) {
                return index < signs.size() && GetScript(signs[index].character) == USCRIPT_GREEK;
            };
            // As in "2πr".
            const auto isOfFormula = [&](size_t index) {
                return index < signs.size() && IsAsciiAlphanumeric(signs[index]);
            };
            for (size_t index = 0; index < signs.size(); ++index) {
                cyrillic += GetScript(signs[index].character) == USCRIPT_CYRILLIC;
                greek += isGreek(index);
                if (isGreek(index) && !isGreek(index - 1) && !isGreek(index + 1) && !isOfFormula(index - 1)
                    && !isOfFormula(index + 1))
                    strays.push_back(&signs[index].character);
            }
        }
    // Strays count as Greek too. Against 19 Greek letters, 190 Cyrillic ones are too few and 191
    // are enough.
    if (cyrillic > MinShare * greek)
        for (char16_t* letter : strays)
            *letter = FindTwinOfGreek(*letter).value_or(*letter);
}

void SettleSharedLetters(CRecognizerTextLine& line)
{
    // A copy, so what the Cyrillic pass rewrites does not alter the counts for the Greek one.
    const std::u16string text = line.Text();
    const auto count = [&](UScriptCode script) {
        return std::ranges::count_if(text, [=](char16_t character) { return GetScript(character) == script; });
    };
    const auto latin = count(USCRIPT_LATIN);
    for (const CTwins& twins : Twins) {
        const auto own = count(twins.script);
        if (twins.script == USCRIPT_GREEK && own > 0)
            TellMicroSigns(line.words);
        // A tie counts as mostly Latin, where only short words with figures are changed.
        if (latin > 0 && own > 0)
            SettleWords(line.words, twins, own <= latin);
    }
}

} // namespace Kestrel
