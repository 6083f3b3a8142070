#include "Text/ScriptRules.h"

#include <algorithm>
#include <iterator>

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

} // namespace

// Without a dictionary, Thai is divided into words at any place.
void ComposeThaiVowels(CRecognizerTextLine& line)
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

} // namespace Kestrel
