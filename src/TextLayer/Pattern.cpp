#include "TextLayer/Pattern.h"

#include "Graphemes/Results/CellQuality.h"
#include "Platform/Vsk/Arithmetic.h"

namespace Kestrel {

CTextState::CTextState(const CXChar& character)
    : fontSize(character.run->fontSize),
      horizontalScaling(character.run->horizontalScaling),
      isSkewed(character.run->isSkewed),
      isEmboldened(character.Has(GlyphStyle::Emboldened))
{
}

CXPatternVariant::CXPatternVariant(const CXObservation& observation)
    : CLayerReading(observation.reading), sizeSum(observation.size), looks{ observation.look }
{
    count = 1;
}

int CXPatternVariant::Size() const
{
    return static_cast<int>(Vsk::RoundDivide(sizeSum, count));
}

const CXRecVarParams* CXPatternVariant::FindLook(const CXChar& character) const
{
    const auto look = std::ranges::find(looks, CTextState(character), &CXRecVarParams::state);
    return look != looks.end() ? &*look : nullptr;
}

bool CXPatternVariant::Matches(const CXObservation& observation) const
{
    return grapheme == observation.reading.grapheme && (!HasText() || text == observation.reading.text)
           && 10 * std::abs(observation.size - Size()) < observation.size + Size();
}

void CXPatternVariant::Merge(const CXObservation& observation)
{
    const CLayerReading& reading = observation.reading;
    const bool isBetter = reading.confidence > confidence;
    const auto look = std::ranges::find(looks, observation.look.state, &CXRecVarParams::state);
    if (look == looks.end())
        looks.push_back(observation.look);
    else if (isBetter && look->rect != observation.look.rect)
        *look = observation.look;

    if (isBetter) {
        confidence = reading.confidence;
        isSmallCaps = reading.isSmallCaps;
        attribute = attribute ? attribute : reading.attribute;
    }
    text = reading.text;
    isGuess = isGuess && reading.isGuess;
    sizeSum += observation.size;
    ++count;
}

void CXPattern::Learn(CXObservation observation, int page)
{
    // A reading that keeps coming back gains a point for every two sightings, from here.
    constexpr int RepeatedConfidence = 48;
    lastUsedPage_ = page;
    if (variants_.empty()) {
        variants_.emplace_back(observation);
    } else if (CXPatternVariant& first = variants_.front(); first.Matches(observation)) {
        first.Merge(observation);
        const int earned = RepeatedConfidence + Vsk::RoundDivide(observationCount_ + 1, 2);
        first.confidence = std::min<int>(CellQuality::Perfect, std::max(first.confidence, earned));
    } else if (first.text.size() == observation.reading.text.size()) {
        LearnRival(std::move(observation));
    } else {
        return;
    }
    ++observationCount_;
}

void CXPattern::LearnRival(CXObservation observation)
{
    // After so many sightings, no single one overturns the first reading.
    constexpr int EstablishedCount = 4;
    const int leader = variants_.front().confidence;
    int& confidence = observation.reading.confidence;
    if (confidence == leader || (confidence > leader && observationCount_ >= EstablishedCount))
        confidence = std::max(0, leader - 1);

    const auto same = std::find_if(variants_.begin() + 1, variants_.end(),
                                   [&](const CXPatternVariant& variant) { return variant.Matches(observation); });
    if (same != variants_.end())
        same->Merge(observation);
    else
        variants_.emplace_back(observation);
    std::ranges::stable_sort(variants_, std::greater(), &CXPatternVariant::confidence);
}

} // namespace Kestrel
