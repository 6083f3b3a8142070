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

void ComposeVowels(std::vector<CTextCharacter>& characters)
{
    for (size_t index = 1; index < characters.size();) {
        const auto vowel = std::ranges::find_if(TwoShapeVowels, [&](const CTwoShapeVowel& row) {
            return row.first == characters[index - 1].character && row.second == characters[index].character;
        });
        if (vowel != std::end(TwoShapeVowels))
            JoinWithNext(characters, characters.begin() + index - 1, vowel->typed);
        else
            ++index;
    }
}

} // namespace

void ComposeThaiVowels(CRecognizerTextLine& line)
{
    for (CRecognizerTextWord& word : line.words)
        for (CRecognizerTextWordVariant& reading : word.variants)
            ComposeVowels(reading.characters);
}

} // namespace Kestrel
