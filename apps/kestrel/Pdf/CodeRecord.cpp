#include "Pdf/CodeRecord.h"

#include <array>
#include <cctype>
#include <unicode/unorm2.h>

namespace Kestrel {
namespace {

// In many fonts, nothing but the code tells these apart.
constexpr std::u16string_view LookAlikes[] = { u"il1|", u"o0", u"-\u00AD" };

bool IsAscii(char16_t c)
{
    return c < 0x80;
}

bool IsDigit(char16_t c)
{
    return IsAscii(c) && std::isdigit(c);
}

bool IsLetter(char16_t c)
{
    return IsAscii(c) ? std::isalpha(c) : c >= u'À' && c < u'\u2000';
}

// Small capitals have the codes of small letters.
char16_t Fold(char16_t c)
{
    c = IsAscii(c) ? static_cast<char16_t>(std::tolower(c)) : c;
    for (const std::u16string_view group : LookAlikes)
        if (group.find(c) != group.npos)
            return group.front();
    return c;
}

// That of an accented letter.
char16_t BaseOf(char16_t c)
{
    UErrorCode error = U_ZERO_ERROR;
    std::array<char16_t, 8> parts{};
    const int length =
        unorm2_getDecomposition(unorm2_getNFDInstance(&error), c, parts.data(), int(parts.size()), &error);
    return length > 0 && U_SUCCESS(error) ? parts.front() : c;
}

// Formulas and units have them in any language.
bool IsGreek(char16_t c)
{
    return c == u'µ' || (c >= u'Α' && c <= u'ω');
}

// Whether the word speaks for what was read. A short one may be chance, and where the languages have no accents and no
// Greek letters, these are read as something else every time.
bool Refutes(const CRecognizerTextWordVariant& word, char16_t read, char16_t code)
{
    constexpr int MinLength = 4;
    if (IsDigit(read))
        return IsDigit(code);
    return IsLetter(read) && word.flags.Has(TextWordFlag::InDictionary) && word.coreLength >= MinLength
           && !IsGreek(code) && Fold(BaseOf(code)) != Fold(read);
}

bool HasCode(const CLayerRun& run, int index, char16_t read)
{
    const CRect& box = run.characters[index].box;
    for (; index < std::ssize(run.characters) && run.characters[index].box == box; ++index)
        if (Fold(run.characters[index].code) == Fold(read))
            return true;
    return false;
}

} // namespace

void CCodeRecord::CTally::Add(const CGlyphRecord& glyph)
{
    const bool isWrong = glyph.IsRefuted() || (glyph.isPlain && glyph.agreements == 0);
    wrong += isWrong;
    right += !isWrong && glyph.agreements > 0;
}

void CCodeRecord::AddPage(const CTextLayer& layer, std::span<const CPageBlock> blocks)
{
    for (const CPageBlock& block : blocks)
        for (const CRecognizerTextLine& line : block.text.lines)
            for (const CRecognizerTextWord& word : line.words)
                for (const CTextCharacter& read : word.Best().characters)
                    AddCharacter(layer, read, word.Best());

    documentTally_ = {};
    for (auto& [id, font] : fonts_) {
        font.tally = {};
        for (const auto& [value, glyph] : font.glyphs) {
            font.tally.Add(glyph);
            documentTally_.Add(glyph);
        }
    }
}

void CCodeRecord::AddCharacter(const CTextLayer& layer, const CTextCharacter& read,
                               const CRecognizerTextWordVariant& word)
{
    if (!read.layerPosition)
        return;
    const CLayerRun& run = layer.runs.at(read.layerPosition->run);
    const CLayerCharacter& given = run.characters.at(read.layerPosition->character);
    const bool isOnLine = 3 * std::abs(given.origin.y - word.baseLine) < word.height;
    if (given.isUnmapped || given.code == u' ' || !isOnLine)
        return;

    CGlyphRecord& glyph = fonts_[layer.fonts[run.font].id].glyphs[given.glyph];
    glyph.isPlain = IsAscii(given.code) && std::isalnum(given.code);
    if (HasCode(run, read.layerPosition->character, read.character))
        ++glyph.agreements;
    else if (Refutes(word, read.character, given.code))
        ++glyph.refutations;
}

bool CCodeRecord::IsBelieved(const CLayerFont& font, const CLayerCharacter& character) const
{
    const auto record = fonts_.find(font.id);
    if (character.isUnmapped || record == fonts_.end())
        return !character.isUnmapped && documentTally_.IsSound();
    const auto& [glyphs, tally] = record->second;
    const auto glyph = glyphs.find(character.glyph);
    // A font of symbols cannot prove anything, so it is taken to be like the others.
    return (tally.right + tally.wrong > 0 ? tally : documentTally_).IsSound()
           && (glyph == glyphs.end() || !glyph->second.IsRefuted());
}

} // namespace Kestrel
