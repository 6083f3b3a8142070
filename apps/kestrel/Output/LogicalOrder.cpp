#include "Output/LogicalOrder.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <stdexcept>

namespace Kestrel {

namespace {

struct CTwoShapeVowel {
    char16_t first;
    char16_t second;
    char16_t typed;
};

constexpr CTwoShapeVowel TwoShapeVowels[] = {
    { u'\u0E4D', u'\u0E32', u'\u0E33' }, // a ring and sara aa are sara am
    { u'\u0E4D', u'\u0E33', u'\u0E33' }, // the same, with the ring read twice
    { u'\u0E40', u'\u0E40', u'\u0E41' }, // twice sara e is sara ae
};

bool IsRightToLeft(char16_t character)
{
    const UCharDirection direction = u_charDirection(character);
    return direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC;
}

struct CPlace {
    size_t index = 0; // in the text as it is printed
    bool isMirrored = false;
};

// The places of a printed text in the order of typing.
std::vector<CPlace> FindLogicalOrder(std::u16string_view printed, bool isRightToLeft)
{
    UErrorCode status = U_ZERO_ERROR;
    const icu::LocalUBiDiPointer bidi(ubidi_open());
    ubidi_setReorderingMode(bidi.getAlias(), UBIDI_REORDER_INVERSE_LIKE_DIRECT);
    ubidi_setPara(bidi.getAlias(), printed.data(), int(printed.size()), isRightToLeft, nullptr, &status);
    std::vector<CPlace> places;
    for (int position = 0; position < std::ssize(printed); ++position) {
        const int index = ubidi_getLogicalIndex(bidi.getAlias(), position, &status);
        if (U_FAILURE(status))
            throw std::runtime_error("the directions of a line cannot be told");
        places.push_back({ size_t(index), ubidi_getLevelAt(bidi.getAlias(), index) % 2 != 0 });
    }
    return places;
}

CTextCharacter AsTyped(CTextCharacter character, CPlace place)
{
    if (place.isMirrored)
        character.character = char16_t(u_charMirror(character.character));
    return character;
}

void Reorder(CRecognizerTextWordVariant& reading, bool isRightToLeft)
{
    std::vector<CTextCharacter> typed;
    for (const CPlace place : FindLogicalOrder(reading.Text(), isRightToLeft))
        typed.push_back(AsTyped(reading.characters[place.index], place));
    reading.characters = std::move(typed);
}

// The word without the characters of its best reading. The other readings have no neighbours to go by.
CRecognizerTextWord StartWord(CRecognizerTextWord word, bool isRightToLeft)
{
    word.variants.front().characters.clear();
    word.variants.front().flags.Set(TextWordFlag::Continued);
    for (CRecognizerTextWordVariant& reading : word.variants)
        Reorder(reading, isRightToLeft);
    return word;
}

// A word may fall apart: the full stop after a Latin phrase is printed before its first word.
void Reorder(CRecognizerTextLine& line, bool isRightToLeft)
{
    // For each place of the line's text; nothing for a space.
    std::vector<std::pair<const CRecognizerTextWord*, const CTextCharacter*>> sources;
    for (const CRecognizerTextWord& word : line.words) {
        for (const CTextCharacter& character : word.Best().characters)
            sources.emplace_back(&word, &character);
        if (!word.Best().characters.empty() && !word.Best().flags.Has(TextWordFlag::Continued))
            sources.emplace_back();
    }

    std::list<CRecognizerTextWord> typed;
    const CRecognizerTextWord* previous = nullptr;
    for (const CPlace place : FindLogicalOrder(line.Text(), isRightToLeft)) {
        const auto [word, character] = sources[place.index];
        if (word != nullptr && word != previous)
            typed.push_back(StartWord(*word, isRightToLeft));
        if (word != nullptr)
            typed.back().variants.front().characters.push_back(AsTyped(*character, place));
        else if (!typed.empty())
            typed.back().variants.front().flags.Clear(TextWordFlag::Continued);
        previous = word;
    }
    if (!typed.empty())
        typed.back().variants.front().flags.Clear(TextWordFlag::Continued);
    line.words = std::move(typed);
}

// Makes one character of the two, if they are the shapes of one.
bool Compose(CTextCharacter& first, const CTextCharacter& second)
{
    const auto vowel = std::ranges::find_if(TwoShapeVowels, [&](const CTwoShapeVowel& row) {
        return row.first == first.character && row.second == second.character;
    });
    if (vowel == std::end(TwoShapeVowels))
        return false;
    first.character = vowel->typed;
    first.rect |= second.rect;
    return true;
}

void ComposeVowels(std::vector<CTextCharacter>& characters)
{
    for (int index = 1; index < std::ssize(characters); ++index)
        if (Compose(characters[index - 1], characters[index]))
            characters.erase(characters.begin() + index);
}

// Without a dictionary, Thai is divided into words at any place.
void ComposeVowels(CRecognizerTextLine& line)
{
    CRecognizerTextWordVariant* previous = nullptr;
    for (CRecognizerTextWord& word : line.words) {
        CRecognizerTextWordVariant& best = word.variants.front();
        if (best.characters.empty())
            continue;
        if (previous != nullptr && Compose(previous->characters.back(), best.characters.front()))
            best.characters.erase(best.characters.begin());
        for (CRecognizerTextWordVariant& reading : word.variants)
            ComposeVowels(reading.characters);
        const bool isContinued = best.flags.Has(TextWordFlag::Continued);
        if (best.characters.empty())
            previous->flags.Set(TextWordFlag::Continued, isContinued);
        previous = isContinued && !best.characters.empty() ? &best : nullptr;
    }
}

} // namespace

bool RunsRightToLeft(const CBlockText& text)
{
    const std::u16string characters = text.Text();
    return 2 * std::ranges::count_if(characters, IsRightToLeft) > std::ranges::count_if(characters, u_isalpha);
}

void PutInLogicalOrder(CBlockText& text)
{
    const bool isRightToLeft = RunsRightToLeft(text);
    for (CRecognizerTextLine& line : text.lines) {
        if (isRightToLeft || std::ranges::any_of(line.Text(), IsRightToLeft))
            Reorder(line, isRightToLeft);
        ComposeVowels(line);
    }
}

} // namespace Kestrel
