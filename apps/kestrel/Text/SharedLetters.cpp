#include "Text/TypographyRules.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <algorithm>
#include <optional>
#include <string_view>

namespace Kestrel {
namespace {

struct CTwins {
    UScriptCode script;
    std::u16string_view latin;
    std::u16string_view own;
};

constexpr CTwins Twins[] = {
    { USCRIPT_CYRILLIC, u"ABCEHIKMOPTXaceiopxy", u"АВСЕНІКМОРТХасеіорху" },
    { USCRIPT_GREEK, u"ABEHIKMNOPTXYZov", u"ΑΒΕΗΙΚΜΝΟΡΤΧΥΖον" },
};

std::optional<UScriptCode> GetScript(char16_t character)
{
    UErrorCode status = U_ZERO_ERROR;
    return u_isalpha(character) ? std::optional(uscript_getScript(character, &status)) : std::nullopt;
}

class CSharedLetters {
public:
    CSharedLetters(CRecognizerTextLine& line, const CTwins& twins) : line_(line), twins_(twins) {}

    void SettleWords()
    {
        for (auto word = line_.words.begin(); word != line_.words.end(); ++word)
            if (const std::optional<UScriptCode> script = IsShared(*word) ? ChooseScript(word) : std::nullopt)
                Write(*word, *script);
    }

    // "Model X-200" and "Galaxy A5" are each of one script.
    void SettleDesignators()
    {
        for (auto word = line_.words.begin(); word != line_.words.end(); ++word)
            if (const std::optional<UScriptCode> script = IsDesignator(*word) ? GetScriptBefore(word) : std::nullopt)
                Write(*word, *script);
    }

private:
    CRecognizerTextLine& line_;
    const CTwins& twins_;

    static bool EndsPhrase(const CRecognizerTextWord& word)
    {
        return !u_isalpha(word.Best().characters.back().character);
    }

    static bool HasFigures(const CRecognizerTextWord& word)
    {
        return std::ranges::any_of(word.Best().characters, IsDigit);
    }

    static std::u16string LettersOf(const CRecognizerTextWord& word)
    {
        std::u16string letters;
        for (const CTextCharacter& sign : word.Best().characters)
            if (u_isalpha(sign.character))
                letters += sign.character;
        return letters;
    }

    static bool IsRomanNumeral(std::u16string_view letters)
    {
        constexpr std::u16string_view Numerals = u"IXІХΙΧ";
        return letters.size() == 1 && IsAmong(letters.front(), Numerals);
    }

    bool AreShared(std::u16string_view letters) const
    {
        return std::ranges::all_of(
            letters, [&](char16_t letter) { return IsAmong(letter, twins_.latin) || IsAmong(letter, twins_.own); });
    }

    // "PC" and "Hope" are more likely what they look like.
    bool IsShared(const CRecognizerTextWord& word) const
    {
        const std::u16string letters = LettersOf(word);
        return (letters.size() == 1 || (letters.size() == 2 && u_islower(letters.back()))) && AreShared(letters)
               && !IsRomanNumeral(letters) && !HasFigures(word)
               && std::ranges::none_of(word.Best().characters, [](auto& sign) { return sign.character == u'-'; });
    }

    bool IsDesignator(const CRecognizerTextWord& word) const
    {
        const std::u16string letters = LettersOf(word);
        return letters.size() == 1 && u_isupper(letters.front()) && AreShared(letters) && HasFigures(word);
    }

    std::optional<UScriptCode> GetWordScript(const CRecognizerTextWord& word) const
    {
        if (IsShared(word))
            return std::nullopt;
        const CCharacters& characters = word.Best().characters;
        const auto letter =
            std::ranges::find_if(characters, [](const CTextCharacter& sign) { return u_isalpha(sign.character); });
        return letter == characters.end() ? std::nullopt : GetScript(letter->character);
    }

    // That of the nearest word before it that is no mere "and".
    std::optional<UScriptCode> GetScriptBefore(CWords::const_iterator word) const
    {
        std::optional<UScriptCode> script;
        for (auto before = word; before != line_.words.begin() && !script;)
            if (--before; before->Best().characters.size() > 1)
                script = GetWordScript(*before);
        return script;
    }

    std::optional<UScriptCode> ChooseScript(CWords::const_iterator word) const
    {
        const auto next = std::next(word);
        const auto scriptAfter = next == line_.words.end() || EndsPhrase(*word) ? std::nullopt : GetWordScript(*next);
        const auto scriptBefore = GetScriptBefore(word);
        const auto isSmall = [](const CTextCharacter& sign) { return u_islower(sign.character); };
        if (std::ranges::none_of(word->Best().characters, isSmall))
            return scriptAfter ? scriptAfter : scriptBefore;
        return scriptBefore == USCRIPT_LATIN && scriptAfter == USCRIPT_LATIN ? USCRIPT_LATIN : twins_.script;
    }

    void Write(CRecognizerTextWord& word, UScriptCode script) const
    {
        const auto& [from, to] =
            script == USCRIPT_LATIN ? std::pair(twins_.own, twins_.latin) : std::pair(twins_.latin, twins_.own);
        for (CTextCharacter& sign : CharactersOf(word))
            if (const size_t place = from.find(sign.character); place != from.npos)
                sign.character = to[place];
    }
};

// In an abbreviation, the library takes the Greek letter for the sign of "5 µm".
void TellMicroSigns(CWords& words)
{
    for (CRecognizerTextWord& word : words)
        if (std::ranges::none_of(CharactersOf(word), IsLetter))
            for (CTextCharacter& sign : CharactersOf(word))
                if (sign.character == u'µ')
                    sign.character = u'μ';
}

} // namespace

void SettleSharedLetters(CRecognizerTextLine& line)
{
    const std::u16string text = line.Text();
    const auto count = [&](UScriptCode script) {
        return std::ranges::count_if(text, [=](char16_t character) { return GetScript(character) == script; });
    };
    const auto latin = count(USCRIPT_LATIN);
    for (const CTwins& twins : Twins) {
        const auto own = count(twins.script);
        if (twins.script == USCRIPT_GREEK && own > 0)
            TellMicroSigns(line.words);
        if (latin == 0 || own == 0)
            continue;
        CSharedLetters letters(line, twins);
        letters.SettleDesignators();
        if (own > latin)
            letters.SettleWords();
    }
}

} // namespace Kestrel
