// How a model narrows and grades the readings that no dictionary has confirmed.
#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Fragments/ContextFragment.h"
#include "Context/Models/CharacterSets.h"
#include "Context/Models/LetterMatching.h"
#include "Context/Models/Model.h"
#include "Context/Trigramms/TrigrammProcessor.h"
#include "Graphemes/Shapes/NamedGridSets.h"

#include <limits>

namespace Kestrel {

namespace {

constexpr int MaxBrokenEs = 3;
// A shorter word with a full stop is an abbreviation, of which trigrams know nothing.
constexpr int MinLengthWithFullStop = 4;

// The thin bar of an e is the first thing to vanish from poor print.
bool MayBeBrokenE(const CLetter& letter)
{
    return letter.grapheme == "C"_grid && letter.Offers(CharacterSets::SmallE())
           && !letter.IsConfinedTo(CharacterSets::SmallE());
}

bool DeservesSecondReading(const CContextVariant& variant)
{
    const auto count = std::ranges::count_if(variant.letters, MayBeBrokenE);
    return count > 0 && count <= MaxBrokenEs && !(variant.WordLength() < MinLengthWithFullStop && variant.Offers(u'.'));
}

// Keeps for each letter what its shape really is, and what the font has used that shape for so far.
void DropSubstitutes(CContextVariant& variant, bool exactOnly, bool allowsBrokenE)
{
    for (int i = 0; i < variant.LetterCount(); ++i) {
        const CLetter& letter = variant.letters[i];
        if (!letter.IsAmbiguous() || letter.Offers(Unicode::CarrySymbol)
            || (!exactOnly && StickGrids().Has(letter.grapheme)))
            continue;
        variant.FilterLetterAlternatives(i, exactOnly, allowsBrokenE);
        variant.FilterLetterAlternativesByLeftContext(i, variant.fragment->GetTranslationTable(), exactOnly,
                                                      allowsBrokenE);
    }
}

// Bit k of the choice makes the k-th doubtful letter an e.
CContextVariant ChooseBrokenEs(CContextVariant reading, unsigned choice)
{
    for (CLetter& letter : reading.letters) {
        if (!MayBeBrokenE(letter))
            continue;
        if (choice & 1)
            letter.RestrictTo(CharacterSets::SmallE());
        else
            letter.Remove(CharacterSets::SmallE());
        choice >>= 1;
    }
    return reading;
}

} // namespace

void CModel::CheckTrigrams(CContextVariant& variant, bool resolve) const
{
    if (trigrams_ && SingleLanguage() && !variant.IsDictionaryWord())
        CheckVariantTrigrams(*trigrams_, variant, SingleLanguage()->ignorableLetters, { .resolves = resolve });
}

void CModel::CheckTrigramsOfAll()
{
    for (auto variant = variants_.begin(); variant != variants_.end(); ++variant) {
        if (std::optional<CContextVariant> second = CreateTrigramCandidate(*variant, false))
            variants_.insert(variant, std::move(*second));
        CheckTrigrams(*variant, false);
    }
}

// Drops the substitutes from the variant. Returns a second reading when the trigrams prefer an e for some c.
std::optional<CContextVariant> CModel::CreateTrigramCandidate(CContextVariant& variant, bool resolve) const
{
    const bool exactOnly = analyzer_.HasOption(ContextOption::NoCorrections);
    std::optional<CContextVariant> second;
    if (trigrams_ && SingleLanguage() && !variant.IsDictionaryWord() && DeservesSecondReading(variant)) {
        DropSubstitutes(second.emplace(variant), exactOnly, true);
        if (!TestSecondReadingByTrigrams(*second, resolve))
            second.reset();
    }
    DropSubstitutes(variant, exactOnly, false);
    return second;
}

// Settles every letter that may be a broken e. False when it is best to take none of them for one.
bool CModel::TestSecondReadingByTrigrams(CContextVariant& reading, bool resolve) const
{
    const auto countUnknown = [&](CContextVariant& variant, bool innerOnly) {
        CheckVariantTrigrams(*trigrams_, variant, SingleLanguage()->ignorableLetters, { resolve, innerOnly });
        return variant.unknownTrigrams.value_or(std::numeric_limits<int>::max());
    };
    std::optional<CContextVariant> best;
    CContextVariant plain = ChooseBrokenEs(reading, 0);
    int fewest = countUnknown(plain, true);
    const unsigned choiceCount = 1u << std::ranges::count_if(reading.letters, MayBeBrokenE);
    for (unsigned choice = 1; choice < choiceCount; ++choice) {
        CContextVariant candidate = ChooseBrokenEs(reading, choice);
        const int unknown = countUnknown(candidate, true);
        // The trigrams of word starts and ends break a tie, but never one with the reading as it was recognized.
        if (unknown < fewest
            || (unknown == fewest && best && countUnknown(candidate, false) < countUnknown(*best, false))) {
            fewest = unknown;
            best = std::move(candidate);
        }
    }
    if (best)
        reading = std::move(*best);
    return best.has_value();
}

} // namespace Kestrel
