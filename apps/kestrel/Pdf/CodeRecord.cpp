#include "Pdf/CodeRecord.h"

#include "Pdf/LayerLines.h"
#include "Text/TextParts.h"

#include <set>

namespace Kestrel {
namespace {

// In many fonts, nothing but the code tells these apart.
constexpr std::u16string_view LookAlikes[] = { u"il1|", u"o0", u"-\u00AD\u2010\u2011" };

bool IsAscii(char16_t c)
{
    return c < 0x80;
}

bool IsPlainLetter(char16_t c)
{
    return IsAscii(c) && std::isalpha(c);
}

// Small capitals have the codes of small letters.
char16_t Fold(char16_t c)
{
    c = IsPlainLetter(c) ? static_cast<char16_t>(std::tolower(c)) : c;
    for (const std::u16string_view group : LookAlikes)
        if (IsAmong(c, group))
            return group.front();
    return c;
}

// Of Chinese, Japanese and Korean.
bool IsAsianLetter(char16_t c)
{
    constexpr char16_t FirstKana = 0x3041;
    constexpr char16_t LastHangul = 0xD7A3;
    return c >= FirstKana && c <= LastHangul && u_isalpha(c);
}

// The languages lack the whole script, so that nothing can be said of the code.
bool IsOfUnknownScript(char16_t code, char16_t read)
{
    constexpr char16_t FirstGreekLetter = 0x370;
    return code >= FirstGreekLetter && u_isalpha(code) && read < FirstGreekLetter;
}

// Where the languages lack a letter, it is read as a plain one that looks like it, every time.
bool MayBeUnknown(char16_t code, char16_t read)
{
    return !IsAscii(code) && u_isalpha(code) && IsAscii(read);
}

// Some programs fold the codes of quotation marks and dashes into those of figures and of < and =.
bool IsFoldedMark(char16_t code, char16_t read)
{
    const bool isQuote = IsAmong(read, u"'\"");
    return (IsFigure(code) && (isQuote || IsAmong(read, u"-–—"))) || (isQuote && IsAmong(code, u"<="));
}

// Whether the word speaks for the letter or the figure that was read. A short one may be chance.
bool Refutes(const CRecognizerTextWordVariant& word, char16_t read, char16_t code)
{
    constexpr int MinLength = 4;
    constexpr char16_t FirstThaiLetter = u'\u0E01';
    if (IsFigure(read))
        return IsFigure(code);
    const bool hasDigits = std::ranges::any_of(word.characters, IsDigit);
    // Thai is not read well enough to speak against a code.
    const bool isLetter = IsPlainLetter(read) || (read >= u'À' && read < FirstThaiLetter);
    return isLetter && word.flags.Has(TextWordFlag::InDictionary) && word.coreLength >= MinLength && !hasDigits
           && !MayBeUnknown(code, read) && Fold(code) != Fold(read);
}

// Fonts give many a ligature no code, that of one of its letters, or one from some other alphabet.
bool IsMistakenLigature(const CLayerCharacter& given, std::span<const CTextCharacter> read)
{
    constexpr char16_t LastLatinLetter = u'\u024F';
    const bool hasOneLetter = u_isalpha(given.code) && given.code <= LastLatinLetter && !IsAmong(given.code, u"æœßÆŒ");
    return read.size() > 1 && !given.isLigaturePart && (given.isUnmapped || hasOneLetter)
           && std::ranges::all_of(read, IsPlainLetter, &CTextCharacter::character);
}

bool HasCode(const CLayerRun& run, int index, char16_t read)
{
    const CRect& box = run.characters[index].box;
    for (; index < std::ssize(run.characters) && run.characters[index].box == box; ++index)
        if (Fold(run.characters[index].code) == Fold(read))
            return true;
    return false;
}

// The later letters of a ligature may have no place of their own.
bool IsSamePlace(const CTextCharacter& a, const CTextCharacter& b, const CTextLayer& layer)
{
    if (!a.layerPosition || b.layerPosition)
        return a.layerPosition && a.layerPosition->run == b.layerPosition->run
               && a.layerPosition->character == b.layerPosition->character;
    const CRect& box = layer.runs.at(a.layerPosition->run).characters.at(a.layerPosition->character).box;
    return b.rect.left + b.rect.right < 2 * box.right;
}

} // namespace

void CCodeRecord::CTally::Add(const CGlyphRecord& glyph, bool readsLatin)
{
    // By any recognizer of the script.
    const bool isReadable = IsFigure(glyph.code) || glyph.isAsianLetter || (IsPlainLetter(glyph.code) && readsLatin);
    const bool isWrong = glyph.IsRefuted() || (isReadable && glyph.agreements == 0);
    wrong += isWrong;
    right += !isWrong && glyph.agreements > 0;
}

void CCodeRecord::CFontRecord::FindSlips()
{
    std::set<char16_t> known;
    for (const auto& [value, glyph] : glyphs)
        if (glyph.agreements > glyph.refutations)
            known.insert(Fold(glyph.code));
    for (auto& [value, glyph] : glyphs) {
        glyph.slips = 0;
        for (const auto& [character, count] : glyph.otherReadings)
            glyph.slips += known.contains(character) ? count : 0;
    }
}

void CCodeRecord::AddPage(const CTextLayer& layer, std::span<const CPageBlock> blocks)
{
    for (const CPageBlock& block : blocks)
        for (const CRecognizerTextLine& line : block.text.lines)
            for (const CRecognizerTextWord& word : line.words) {
                AddWord(layer, word.Best());
                readsLatin_ |= std::ranges::any_of(word.Best().characters, IsPlainLetter, &CTextCharacter::character);
            }

    documentTally_ = {};
    for (auto& [id, font] : fonts_) {
        font.FindSlips();
        font.tally = {};
        for (const auto& [value, glyph] : font.glyphs) {
            font.tally.Add(glyph, readsLatin_);
            documentTally_.Add(glyph, readsLatin_);
        }
    }
}

void CCodeRecord::AddWord(const CTextLayer& layer, const CRecognizerTextWordVariant& word)
{
    const auto& characters = word.characters;
    for (auto first = characters.begin(), end = first; first != characters.end(); first = end) {
        end = std::find_if_not(first + 1, characters.end(),
                               [&](const CTextCharacter& next) { return IsSamePlace(*first, next, layer); });
        if (first->layerPosition)
            AddGlyph(layer, { first, end }, word);
    }
}

void CCodeRecord::AddGlyph(const CTextLayer& layer, std::span<const CTextCharacter> read,
                           const CRecognizerTextWordVariant& word)
{
    const CLayerPosition& place = *read.front().layerPosition;
    const CLayerRun& run = layer.runs.at(place.run);
    const CLayerCharacter& given = run.characters.at(place.character);
    if (given.code == u' ' || (given.glyph & ShiftedGlyph) != 0)
        return;
    ++readingCount_;
    CGlyphRecord& glyph = fonts_[layer.fonts[run.font].id].glyphs[given.glyph];
    const bool isMistaken = IsMistakenLigature(given, read);
    if (isMistaken && word.flags.Has(TextWordFlag::InDictionary)) {
        std::u16string letters;
        std::ranges::transform(read, std::back_inserter(letters), &CTextCharacter::character);
        ++glyph.ligatures[letters];
    }
    if (given.isUnmapped)
        return;

    glyph.code = given.code;
    glyph.isAsianLetter = IsAsianLetter(given.code) && IsAsianLetter(read.front().character);
    if (IsOfUnknownScript(given.code, read.front().character))
        ++(word.flags.Has(TextWordFlag::InDictionary) ? knownWordCount_ : unknownScriptCount_);
    const auto wrong = std::ranges::find_if_not(
        read, [&](char16_t c) { return HasCode(run, place.character, c); }, &CTextCharacter::character);
    if (wrong == read.end() && !isMistaken) {
        ++glyph.agreements;
        ++agreementCount_;
    } else if (isMistaken || IsFoldedMark(given.code, wrong->character)) {
        ++glyph.refutations;
    } else if (Refutes(word, wrong->character, given.code)) {
        ++glyph.refutations;
        ++glyph.otherReadings[Fold(wrong->character)];
    }
}

std::u16string CCodeRecord::FindLigature(const CLayerFont& font, const CLayerCharacter& character) const
{
    const auto record = fonts_.find(font.id);
    if (record == fonts_.end())
        return {};
    const auto glyph = record->second.glyphs.find(character.glyph);
    if (glyph == record->second.glyphs.end() || glyph->second.ligatures.empty()
        || (!character.isUnmapped && !glyph->second.IsRefuted()))
        return {};
    return std::ranges::max_element(glyph->second.ligatures, {}, &std::pair<const std::u16string, int>::second)->first;
}

bool CCodeRecord::IsMostlyConfirmed() const
{
    return 5 * agreementCount_ > 4 * readingCount_;
}

bool CCodeRecord::IsInUnknownScript() const
{
    return documentTally_.IsEmpty() && 2 * unknownScriptCount_ > readingCount_
           && unknownScriptCount_ > 10 * knownWordCount_;
}

bool CCodeRecord::IsBelieved(const CLayerFont& font, const CLayerCharacter& character) const
{
    const auto record = fonts_.find(font.id);
    if (character.isUnmapped || record == fonts_.end())
        return !character.isUnmapped && (documentTally_.IsSound() || IsInUnknownScript());
    const auto& [glyphs, tally] = record->second;
    const auto glyph = glyphs.find(character.glyph);
    // A font of symbols cannot prove anything, so it is taken to be like the others.
    return ((tally.IsEmpty() ? documentTally_ : tally).IsSound() || IsInUnknownScript())
           && (glyph == glyphs.end() || !glyph->second.IsRefuted());
}

} // namespace Kestrel
