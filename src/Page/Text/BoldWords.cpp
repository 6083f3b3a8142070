/*
 * Finds bold words by comparing the strokes of their letters with the regular weight of the same
 * letters on the page. MarkBoldWords first collects samples from the best variant of every word in
 * all blocks, then sorts them, and only then judges the words, since the regular weight is known
 * when the whole page has been seen.
 */
#include "Page/Text/BoldWords.h"

#include "Platform/Languages/Unicode.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace Kestrel {
namespace {

// Bold strokes are about half as wide again as regular ones; the limit lies between the two.
constexpr double BoldRatio = 1.28;
constexpr size_t MinSamples = 6;

double GetStrokeWidth(const CTextCharacter& character)
{
    const auto& steps = character.grayProfile;
    if (!character.backgroundLevel)
        return steps.front().strokeWidthInTenths / 10.0;
    // Finds the two steps around the background level and interpolates: widths of 20 at level 100
    // and 30 at level 140 give 22.5 tenths, or 2.25, at level 110. The search leaves out both ends
    // so that each neighbour exists; this needs at least two steps in rising order of level.
    // Levels beyond the ends get the width of the end step.
    const auto above =
        std::ranges::upper_bound(steps.begin() + 1, steps.end() - 1, *character.backgroundLevel, {}, &CGrayStep::level);
    const CGrayStep& below = above[-1];
    const double share = double(*character.backgroundLevel - below.level) / std::max(above->level - below.level, 1);
    return std::lerp(below.strokeWidthInTenths, above->strokeWidthInTenths, std::clamp(share, 0.0, 1.0)) / 10;
}

bool IsLetterOrDigit(char16_t character)
{
    // Digits have no case and must be named apart.
    return Unicode::GetSymbolCase(character) != Unicode::SymbolCase::None || (character >= u'0' && character <= u'9');
}

// Calls `visit(character, weight)`; the weight is the width of the strokes in x-heights.
void ForEachLetter(const CRecognizerTextWordVariant& word, auto visit)
{
    // A drop capital is far larger than the height of its word, which would spoil its relative
    // weight.
    for (const CTextCharacter& character : word.characters)
        if (IsLetterOrDigit(character.character) && !character.flags.Has(CharacterFlag::DropCapital))
            visit(character, GetStrokeWidth(character) / std::max(word.height, 1));
}

class CRegularWeights {
public:
    void Add(const CTextCharacter& character, double weight)
    {
        for (const char16_t key : GetKeys(character))
            samples_[key].push_back(weight);
    }

    // Must come after the last Add and before the first Of, which picks a sample by its rank.
    void Finish()
    {
        for (auto& [key, weights] : samples_)
            std::ranges::sort(weights);
    }

    // A third of the way up, so that half of the page may be bold.
    double Of(const CTextCharacter& character) const
    {
        const std::vector<double>* weights = nullptr;
        // Settles for the first group with 6 samples, or else for all letters, however few. A rare
        // letter with 2 samples among 40 small ones takes the small letters and their sample 13.
        // The letter must have been added before, as at() throws for an unknown key.
        for (const char16_t key : GetKeys(character)) {
            weights = &samples_.at(key);
            if (weights->size() >= MinSamples)
                break;
        }
        return (*weights)[weights->size() / 3];
    }

private:
    // These values share the map with real characters; 0 to 2 are control codes, so no letter or
    // digit collides with them.
    enum Group : char16_t { AllLetters, SmallLetters, OtherLetters };

    // From the letter itself to ever larger groups of letters.
    static std::array<char16_t, 3> GetKeys(const CTextCharacter& character)
    {
        const bool isSmall = Unicode::GetSymbolCase(character.character) == Unicode::SymbolCase::Lower;
        return { character.character, isSmall ? SmallLetters : OtherLetters, AllLetters };
    }

    std::map<char16_t, std::vector<double>> samples_;
};

// Nothing for a word without letters.
std::optional<double> GetRelativeWeight(const CRecognizerTextWordVariant& word, const CRegularWeights& regular)
{
    double sum = 0;
    double regularSum = 0;
    ForEachLetter(word, [&](const CTextCharacter& character, double weight) {
        sum += weight;
        regularSum += regular.Of(character);
    });
    // Sums are compared rather than ratios averaged, so heavy letters count for more: weights of
    // 0.60 in total against a regular 0.45 give 1.33, which is bold.
    return regularSum > 0 ? std::optional(sum / regularSum) : std::nullopt;
}

void MarkBold(CRecognizerTextWord& word)
{
    // The verdict from the best variant goes to the others too, so they agree whichever is used.
    // Characters marked NotBold are left out.
    for (CRecognizerTextWordVariant& variant : word.variants)
        for (CTextCharacter& character : variant.characters)
            character.flags.Set(CharacterFlag::Bold, !character.flags.Has(CharacterFlag::NotBold));
}

} // namespace

void MarkBoldWords(std::span<CPageBlock> blocks)
{
    // The pointers stay valid because nothing is added to or removed from the text before the last
    // loop.
    std::vector<CRecognizerTextWord*> words;
    CRegularWeights regular;
    for (CPageBlock& block : blocks) {
        for (CRecognizerTextLine& line : block.text.lines) {
            for (CRecognizerTextWord& word : line.words) {
                words.push_back(&word);
                ForEachLetter(word.Best(), [&](const auto& letter, double weight) { regular.Add(letter, weight); });
            }
        }
    }
    regular.Finish();
    // An empty optional compares as less than any number, so words without letters stay unmarked.
    for (CRecognizerTextWord* word : words)
        if (GetRelativeWeight(word->Best(), regular) >= BoldRatio)
            MarkBold(*word);
}

} // namespace Kestrel
