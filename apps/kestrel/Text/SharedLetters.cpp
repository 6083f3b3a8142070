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
    CSharedLetters(CWords& words, const CTwins& twins) : words_(words), twins_(twins) {}

    // "Model X-200" and "Galaxy A5" are each of one script. Among Latin words, other short ones are left alone.
    void Settle(bool isMostlyLatin)
    {
        for (auto word = words_.begin(); word != words_.end(); ++word) {
            std::optional<UScriptCode> script;
            if (IsDesignator(*word))
                script = GetScriptBefore(word);
            else if (!isMostlyLatin && IsShared(*word))
                script = ChooseScript(word);
            if (script)
                Write(*word, *script);
        }
    }

private:
    CWords& words_;
    const CTwins& twins_;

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

    bool AreShared(std::u16string_view letters) const
    {
        return std::ranges::all_of(
            letters, [&](char16_t letter) { return IsAmong(letter, twins_.latin) || IsAmong(letter, twins_.own); });
    }

    // "PC" and "Hope" are more likely what they look like, and I and X are Roman numerals.
    bool IsShared(const CRecognizerTextWord& word) const
    {
        const std::u16string letters = LettersOf(word);
        const bool isShort = letters.size() == 1 ? !IsAmong(letters.front(), u"IXІХΙΧ")
                                                 : letters.size() == 2 && u_islower(letters.back());
        return isShort && AreShared(letters) && !HasFigures(word)
               && std::ranges::none_of(word.Best().characters, [](auto& sign) { return sign.character == u'-'; });
    }

    bool IsDesignator(const CRecognizerTextWord& word) const
    {
        const std::u16string letters = LettersOf(word);
        return letters.size() == 1 && u_isupper(letters.front()) && AreShared(letters) && HasFigures(word);
    }

    std::optional<UScriptCode> GetWordScript(const CRecognizerTextWord& word) const
    {
        const std::u16string letters = LettersOf(word);
        return letters.empty() || IsShared(word) ? std::nullopt : GetScript(letters.front());
    }

    // That of the nearest word before it that is no mere "and".
    std::optional<UScriptCode> GetScriptBefore(CWords::const_iterator word) const
    {
        std::optional<UScriptCode> script;
        for (auto before = word; before != words_.begin() && !script;)
            if (--before; before->Best().characters.size() > 1)
                script = GetWordScript(*before);
        return script;
    }

    std::optional<UScriptCode> ChooseScript(CWords::const_iterator word) const
    {
        const auto next = std::next(word);
        const bool endsPhrase = next == words_.end() || !u_isalpha(word->Best().characters.back().character);
        const auto scriptAfter = endsPhrase ? std::nullopt : GetWordScript(*next);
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
        if (latin > 0 && own > 0)
            CSharedLetters(line.words, twins).Settle(own <= latin);
    }
}

} // namespace Kestrel
