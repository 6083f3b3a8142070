#include "Trust.h"

#include "Layout/Picture/PlainRows.h"

#include <unicode/uchar.h>

namespace Kestrel {
namespace {

// Of the 55 that a perfect character gets.
constexpr int MinQualityOfKnownWord = 45;
constexpr int MinQualityOfUnknownWord = 52;
// There are so many of them that any blot looks a little like one.
constexpr int MinQualityOfIdeographs = 49;
constexpr int MinWordLength = 3;

bool IsTrustworthy(const CRecognizerTextWordVariant& word)
{
    int quality = 0;
    bool isCjk = false;
    for (const CTextCharacter& character : word.characters) {
        quality += character.quality;
        isCjk |= character.flags.Has(CharacterFlag::Cjk);
    }
    const bool isNumber = word.modelCode == WordModelCode::Number;
    if (isCjk)
        return quality >= MinQualityOfIdeographs * std::ssize(word.characters);
    const bool isLong = word.coreLength >= MinWordLength;
    const bool isKnown = isLong && (isNumber || word.flags.Has(TextWordFlag::InDictionary));
    return (isLong || isNumber)
           && quality >= (isKnown ? MinQualityOfKnownWord : MinQualityOfUnknownWord) * std::ssize(word.characters);
}

bool IsUncased(const CTextCharacter& character)
{
    return u_charType(character.character) == U_OTHER_LETTER;
}

void AddCharacters(const CRecognizerTextLine& line, CCharacterCounts& counts)
{
    for (const CRecognizerTextWord& word : line.words) {
        // The dots of a price list outnumber its letters, and tell nothing.
        if (word.Best().flags.Has(TextWordFlag::Leader))
            continue;
        const int length = int(word.Best().characters.size());
        counts.read += length;
        if (!IsTrustworthy(word.Best()))
            continue;
        counts.trusted += length;
        counts.uncased += std::ranges::any_of(word.Best().characters, IsUncased) ? length : 0;
    }
}

bool IsCertain(const CCharacterCounts& counts)
{
    constexpr int MinTrusted = 10; // a word or two may look right by chance
    return counts.trusted >= MinTrusted && counts.trusted >= GoodTrustedShare * counts.read;
}

bool IsCertain(const CRecognizerTextLine& line)
{
    CCharacterCounts counts;
    AddCharacters(line, counts);
    return IsCertain(counts);
}

} // namespace

CCharacterCounts CountCharacters(std::span<const CPageBlock> blocks)
{
    CCharacterCounts counts;
    for (const CPageBlock& block : blocks)
        for (const CRecognizerTextLine& line : block.text.lines)
            AddCharacters(line, counts);
    return counts;
}

int CountPrint(const CPageLayout& layout)
{
    const auto [upright, sideways] = layout.PrintedLetters();
    return std::max(upright, sideways);
}

double GetTrustedShare(const CPageLayout& layout)
{
    return double(CountCharacters(layout.Blocks()).trusted) / std::max(CountPrint(layout), 1);
}

std::vector<CPassage> FindPassages(const CPageLayout& layout, size_t index)
{
    constexpr int MinLength = 5; // in heights of the line
    constexpr double MaxTrustedShare = 0.5;
    const CPageBlock& block = layout.Blocks()[index];
    std::vector<CPassage> passages;
    bool isTold = false; // by a line that is long enough
    for (size_t line = 0; line < block.lines.size(); ++line) {
        CCharacterCounts counts;
        AddCharacters(block.text.lines[line], counts);
        const CRect place = layout.ToInput(index, block.lines[line].Rect() & block.area.GetRect());
        const bool isLong = place.Width() >= MinLength * place.Height();
        const bool isStrange = isLong && counts.trusted <= MaxTrustedShare * counts.read;
        if (passages.empty() || (isTold && isLong && isStrange != passages.back().isStrange))
            passages.push_back({ place, isStrange });
        passages.back().isStrange |= isStrange;
        isTold |= isLong;
        passages.back().place |= place;
    }
    if (std::ranges::none_of(passages, &CPassage::isStrange))
        return {};
    const CRect whole = layout.ToInput(index, block.area.GetRect());
    // Columns, and the lines of cells, stand beside one another.
    const auto middleOf = [](const CPassage& passage) { return (passage.place.top + passage.place.bottom) / 2; };
    const auto isBeside = [&](const CPassage& passage, const CPassage& next) {
        return middleOf(next) <= passage.place.bottom || next.place.top <= middleOf(passage);
    };
    if (block.flags.Has(BlockFlag::Vertical) || std::ranges::adjacent_find(passages, isBeside) != passages.end())
        return { { whole, true } };
    for (size_t passage = 0; passage < passages.size(); ++passage) {
        CRect& place = passages[passage].place;
        const int end =
            passage + 1 < passages.size() ? (place.bottom + passages[passage + 1].place.top) / 2 : whole.bottom;
        place = { whole.left, passage > 0 ? passages[passage - 1].place.bottom : whole.top, whole.right, end };
    }
    return passages;
}

bool IsHopeless(std::span<const CPageBlock> blocks)
{
    constexpr int MinCharacters = 100;
    constexpr double MinTrustedShare = 0.15;
    const int read = CountCharacters(blocks).read;
    CCharacterCounts rest;
    for (const CPageBlock& block : blocks)
        for (const CRecognizerTextLine& line : block.text.lines)
            if (!IsCertain(line))
                AddCharacters(line, rest);
    return read >= MinCharacters && 2 * rest.read > read && rest.trusted < MinTrustedShare * rest.read;
}

bool IsPrintLost(PIX* picture, const CPageLayout& layout)
{
    constexpr int MinRows = 8;
    constexpr int MaxTrusted = 100; // a page of which more was read need not be looked at
    const int trusted = CountCharacters(layout.Blocks()).trusted;
    return trusted < MaxTrusted && CountPlainRows(picture) >= std::max(MinRows, trusted);
}

bool KeepCertainLines(std::span<CPageBlock> blocks)
{
    bool hasKept = false;
    for (CPageBlock& block : blocks) {
        const bool isCertain = IsCertain(CountCharacters({ &block, 1 }));
        for (CRecognizerTextLine& line : block.text.lines)
            if (isCertain || IsCertain(line))
                hasKept = true;
            else
                line.words.clear();
    }
    return hasKept;
}

} // namespace Kestrel
