#include "Pdf/CodeRecord.h"
#include "Text/TextParts.h"

#include <utility>

namespace Kestrel {
namespace {

struct CLayerWord {
    std::vector<CLayerCharacter> characters;
    CRect box;
    bool isBelieved = true;
};

// As in text that is printed twice to look bold.
bool LiesOver(const CLayerCharacter& a, const CLayerCharacter& b)
{
    return a.glyph == b.glyph && 2 * (a.box & b.box).Width() > std::max(a.box.Width(), b.box.Width());
}

std::vector<CLayerWord> CollectWords(std::span<const CLayerRun> runs, std::span<const CLayerFont> fonts,
                                     const CCodeRecord& codes)
{
    std::vector<CLayerWord> words(1);
    for (const CLayerRun& run : runs) {
        if (run.characters.front().code == u' ') {
            words.emplace_back();
            continue;
        }
        CLayerWord& word = words.back();
        const auto repeatsLast = [&, last = word.characters.empty() ? CLayerCharacter() : word.characters.back()](
                                     const CLayerCharacter& character) { return LiesOver(last, character); };
        const auto first = std::ranges::find_if_not(run.characters, repeatsLast);
        for (const CLayerCharacter& character : std::ranges::subrange(first, run.characters.end())) {
            const std::u16string ligature = codes.FindLigature(fonts[run.font], character);
            for (const char16_t code : ligature.empty() ? std::u16string(1, character.code) : ligature) {
                word.characters.push_back(character);
                word.characters.back().code = code;
            }
            word.box |= character.box;
            word.isBelieved &= !ligature.empty() || codes.IsBelieved(fonts[run.font], character);
        }
    }
    return words;
}

int Middle(const CRect& rect)
{
    return (rect.left + rect.right) / 2;
}

// It was read where the layer has a space, such as a cross or an underscore that is drawn as lines are. Longer lines
// and what has words in it, such as a panel, are no signs. The dots of a leader are not measured one by one.
bool IsDrawn(const CTextCharacter& character, std::span<const CLayerWord> line, std::span<const CLayerDrawing> paths)
{
    const auto isSign = [&](const CLayerDrawing& path) {
        return path.bounds.Intersects(character.rect) && path.bounds.Height() <= 2 * character.rect.Height()
               && std::ranges::none_of(
                   line, [&](const CLayerWord& word) { return path.bounds.Intersects(word.box); });
    };
    const auto isInWord = [&](const CLayerWord& word) {
        return word.box.left < character.rect.right - 1 && character.rect.left + 1 < word.box.right;
    };
    return character.character != u'.' && std::ranges::none_of(line, isInWord) && std::ranges::any_of(paths, isSign);
}

// Tells whether each word goes on in the next. A cross in a box belongs to no word beside it.
void JoinCloseWords(CWords& words, int xHeight)
{
    for (auto word = words.begin(); word != words.end(); ++word) {
        const auto next = std::next(word);
        const auto gap = [&] {
            return next->Best().characters.front().rect.left - word->Best().characters.back().rect.right;
        };
        word->variants.front().flags.Set(TextWordFlag::Continued, next != words.end() && 2 * gap() < xHeight);
    }
}

// The style and the colour are those of what was read in the same place.
CTextCharacter ToCharacter(const CLayerCharacter& given, const CWords& read)
{
    constexpr int PerfectQuality = 55;
    constexpr int FullConfidence = 100;
    const auto distance = [&](const CTextCharacter& character) {
        return std::abs(Middle(character.rect) - Middle(given.box));
    };
    const CTextCharacter* nearest = nullptr;
    for (const CRecognizerTextWord& word : read)
        for (const CTextCharacter& character : word.Best().characters)
            nearest = !nearest || distance(character) < distance(*nearest) ? &character : nearest;

    CTextCharacter character = nearest ? *nearest : CTextCharacter();
    // A bracket in Hebrew or Arabic may have the code that it was typed with, and not that of its looks.
    const bool isMirrored = u_isMirrored(given.code) && character.character == u_charMirror(given.code);
    if (character.character != given.code && !isMirrored)
        character.rect = given.box;
    character.character = isMirrored ? character.character : given.code;
    character.flags.Clear(CharacterFlag::Suspicious);
    character.quality = PerfectQuality;
    character.confidence = FullConfidence;
    character.variants.clear();
    character.chosenVariant = -1;
    return character;
}

// The words of both kinds cover the same stretch of the line.
CWords Reconcile(CWords read, std::span<const CLayerWord> given, std::span<const CLayerWord> line,
                 const CBlockLine& place, std::span<const CLayerDrawing> paths)
{
    if (!std::ranges::all_of(given, &CLayerWord::isBelieved)) {
        if (given.size() == 1)
            JoinCloseWords(read, place.XHeight());
        return read;
    }

    CWords words;
    for (const CLayerWord& word : given) {
        CRecognizerTextWordVariant reading{ .coreLength = static_cast<int>(word.characters.size()),
                                            .baseLine = place.baseLine,
                                            .height = place.XHeight() };
        for (const CLayerCharacter& character : word.characters)
            reading.characters.push_back(ToCharacter(character, read));
        if (read.size() == 1 && read.front().Best().Text() == reading.Text()) {
            read.front().variants.front().flags.Clear(TextWordFlag::Continued);
            return read;
        }
        words.push_back({ { std::move(reading) } });
    }

    for (CRecognizerTextWord& word : read) {
        CCharacters& characters = CharactersOf(word);
        std::erase_if(characters, [&](const CTextCharacter& character) { return !IsDrawn(character, line, paths); });
        if (characters.empty())
            continue;
        const auto isAfter = [&](const CRecognizerTextWord& other) {
            return other.Best().characters.front().rect.left > characters.front().rect.left;
        };
        words.insert(std::ranges::find_if(words, isAfter), word);
        JoinCloseWords(words, place.XHeight());
    }
    return words;
}

} // namespace

void Proofread(CRecognizerTextLine& line, const CBlockLine& place, std::span<const CLayerRun> runs,
               const CTextLayer& layer, const CCodeRecord& codes)
{
    const std::vector<CLayerWord> given = CollectWords(runs, layer.fonts, codes);
    CWords unchecked = std::exchange(line.words, {});
    std::erase_if(
        unchecked, [](const CRecognizerTextWord& word) { return word.Best().characters.empty(); });
    const auto firstColumn = [](const CRecognizerTextWord& word) {
        return Middle(word.Best().characters.front().rect);
    };
    const auto lastColumn = [](const CRecognizerTextWord& word) { return Middle(word.Best().characters.back().rect); };

    // A stretch ends where both have a space.
    for (auto first = given.begin(), end = first; first != given.end(); first = end) {
        CWords read;
        do {
            ++end;
            while (!unchecked.empty() && (end == given.end() || firstColumn(unchecked.front()) < end->box.left))
                read.splice(read.end(), unchecked, unchecked.begin());
        } while (end != given.end() && !read.empty() && lastColumn(read.back()) >= end->box.left);
        line.words.splice(line.words.end(), Reconcile(std::move(read), { first, end }, given, place, layer.paths));
    }
}

} // namespace Kestrel
