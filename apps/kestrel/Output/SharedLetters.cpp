/*
 * Decides the script of very short words whose letters look alike in Latin and in Cyrillic or
 * Greek. SettleSharedLetters picks the lines where such a script outnumbers some Latin, and
 * CSharedLetters then goes through their words, chooses a script by the neighbours and swaps the
 * letters. A word remains a shared one after the swap and so never serves as evidence for another,
 * which makes the order of the words irrelevant.
 */
#include "Output/SharedLetters.h"

#include "Output/TextParts.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <algorithm>
#include <optional>
#include <string_view>

namespace Kestrel {
namespace {

// The letters of the Roman numerals I and X are left as they were read.
struct CTwins {
    UScriptCode script;
    std::u16string_view latin;
    std::u16string_view own;
};

// The two strings of a row must match place by place, since Write uses an index in one for the
// other.
constexpr CTwins Twins[] = {
    { USCRIPT_CYRILLIC, u"ABCEHKMOPTaceiopxy", u"АВСЕНКМОРТасеіорху" },
    { USCRIPT_GREEK, u"ABEHKMNOPTYZov", u"ΑΒΕΗΚΜΝΟΡΤΥΖον" },
};

std::optional<UScriptCode> GetScript(char16_t character)
{
    UErrorCode status = U_ZERO_ERROR;
    return u_isalpha(character) ? std::optional(uscript_getScript(character, &status)) : std::nullopt;
}

class CSharedLetters {
public:
    CSharedLetters(CRecognizerTextLine& line, const CTwins& twins) : line_(line), twins_(twins) {}

    void Settle()
    {
        for (auto word = line_.words.begin(); word != line_.words.end(); ++word)
            if (const std::optional<UScriptCode> script = IsShared(*word) ? ChooseScript(word) : std::nullopt)
                Write(*word, *script);
    }

private:
    CRecognizerTextLine& line_;
    const CTwins& twins_;

    static bool EndsPhrase(const CRecognizerTextWord& word)
    {
        return !u_isalpha(word.Best().characters.back().character);
    }

    // "PC" and "Hope" are more likely what they look like.
    bool IsShared(const CRecognizerTextWord& word) const
    {
        std::u16string letters;
        for (const CTextCharacter& sign : word.Best().characters)
            if (u_isalpha(sign.character))
                letters += sign.character;
            else if (u_isdigit(sign.character) || sign.character == u'-')
                return false;
        // Either alphabet will do, as the word may have been read in the wrong one.
        const auto isShared = [&](char16_t letter) {
            return twins_.latin.find(letter) != std::u16string_view::npos
                   || twins_.own.find(letter) != std::u16string_view::npos;
        };
        // "Ha" passes because its second letter is small. A word without letters does not.
        return (letters.size() == 1 || (letters.size() == 2 && u_islower(letters.back())))
               && std::ranges::all_of(letters, isShared);
    }

    std::optional<UScriptCode> GetWordScript(const CRecognizerTextWord& word) const
    {
        // Ambiguous words tell nothing about their neighbours; for others the first letter speaks
        // for the whole word.
        if (IsShared(word))
            return std::nullopt;
        const CCharacters& characters = word.Best().characters;
        const auto letter =
            std::ranges::find_if(characters, [](const CTextCharacter& sign) { return u_isalpha(sign.character); });
        return letter == characters.end() ? std::nullopt : GetScript(letter->character);
    }

    std::optional<UScriptCode> ChooseScript(CWords::const_iterator word) const
    {
        const auto next = std::next(word);
        // A mark at the end of the word cuts it off from what follows, so only the words before it
        // count.
        const auto scriptAfter = next == line_.words.end() || EndsPhrase(*word) ? std::nullopt : GetWordScript(*next);
        // The nearest word before it that is no mere "and".
        std::optional<UScriptCode> scriptBefore;
        // Goes on past words of one character and those that give no script, back to the start of
        // the line if need be.
        for (auto before = word; before != line_.words.begin() && !scriptBefore;)
            if (--before; before->Best().characters.size() > 1)
                scriptBefore = GetWordScript(*before);
        const auto isSmall = [](const CTextCharacter& sign) { return u_islower(sign.character); };
        // Capitals, perhaps initials or the start of a name, go with the next word and failing
        // that with the one before. With neither, the word stays as it was read.
        if (std::ranges::none_of(word->Best().characters, isSmall))
            return scriptAfter ? scriptAfter : scriptBefore;
        // A word with a small letter becomes Latin only between two Latin words, as the "a" of
        // "once a week" would; otherwise it takes the main script of the line.
        return scriptBefore == USCRIPT_LATIN && scriptAfter == USCRIPT_LATIN ? USCRIPT_LATIN : twins_.script;
    }

    void Write(CRecognizerTextWord& word, UScriptCode script) const
    {
        // Any script but Latin leads to the row's own letters. Those already in the wanted script
        // are not found and stay.
        const auto& [from, to] =
            script == USCRIPT_LATIN ? std::pair(twins_.own, twins_.latin) : std::pair(twins_.latin, twins_.own);
        for (CTextCharacter& sign : CharactersOf(word))
            if (const size_t place = from.find(sign.character); place != from.npos)
                sign.character = to[place];
    }
};

} // namespace

void SettleSharedLetters(CRecognizerTextLine& line)
{
    const std::u16string text = line.Text();
    const auto count = [&](UScriptCode script) {
        return std::ranges::count_if(text, [=](char16_t character) { return GetScript(character) == script; });
    };
    const auto latin = count(USCRIPT_LATIN);
    // With 12 Cyrillic letters and 5 Latin ones the line is settled; with no Latin, or as much of
    // it as Cyrillic, it is left alone.
    for (const CTwins& twins : Twins)
        if (latin > 0 && count(twins.script) > latin)
            CSharedLetters(line, twins).Settle();
}

} // namespace Kestrel
