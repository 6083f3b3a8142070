#include "Hypotheses/Driver/Acceptance.h"

#include "Hypotheses/Normal/NormalHypothesis.h"

namespace Kestrel {

namespace {

using enum EstimateFlag;

// Slants closer to each other than this count as the same.
constexpr Vsk::rational SlantTolerance{ 3, 20 };

bool IsSuspectAtAnyQuality(const CFragmentHypothesis& reading)
{
    const CReadingEstimate& estimate = reading.Estimate();
    const CWordCounters& votes = estimate.counters;
    // Digits look much the same either way.
    if (estimate.Has(ReadSlanted) ? estimate.Has(AllStrict) : votes.uprightLetters == 0 && votes.italicLetters > 0) {
        return true;
    }
    if (reading.Kind() == HypothesisKind::MultiFragment && !estimate.Has(ReadUpright)) {
        return true;
    }
    return estimate.Has(HasSlantedShape) && estimate.cellCount < (estimate.Has(AllInDictionary) ? 5 : 10);
}

bool MayBeHalves(const CLetter& left, const CLetter& right)
{
    constexpr int SureQuality = 52;
    const CImageRecognizer& first = *left.cell;
    const CImageRecognizer& second = *right.cell;
    if (&first == &second || !first.Has(CellFlag::HasImage) || !second.Has(CellFlag::HasImage)
        || first.Has(CellFlag::InkAtEnd) || std::min(left.Quality(), right.Quality()) >= SureQuality) {
        return false;
    }
    const int h = first.Line().XHeight();
    const auto isWhole = [&](const CImageRecognizer& cell) { return cell.Target() == second.Target(); };
    return 10 * (second.Box().right - first.Box().left) <= 13 * h && 2 * (second.Box().left - first.Box().right) <= h
           && first.StartCut().Cells().Find(isWhole) == nullptr;
}

} // namespace

bool MayHoldBrokenLetter(const CFragmentHypothesis& reading)
{
    return std::ranges::any_of(reading.CollectWords(), [](const CContextFragment* word) {
        const auto& letters = word->Best().letters;
        return std::ranges::adjacent_find(letters, MayBeHalves) != letters.end();
    });
}

CAcceptance JudgeReading(const CFragmentHypothesis& reading, Vsk::rational measuredSlant, bool isFirstChoice)
{
    if (IsSuspectAtAnyQuality(reading)) {
        return {};
    }
    const CReadingEstimate& estimate = reading.Estimate();
    const CWordCounters& votes = estimate.counters;
    const int cells = estimate.cellCount;
    const int shortfall = reading.InitialLeftContext().MeanQuality() - estimate.confidenceAverage;
    const bool isFair = estimate.confidenceAverage >= 40 && shortfall < 10;
    const bool isGood = estimate.confidenceAverage >= 45 && shortfall < 5;
    const bool isKnownFont = estimate.ConfidentPercent() >= 40 && estimate.confidentCells >= 2;

    const bool isConfirmed =
        (isFair && estimate.confirmationAverage >= 2 && (estimate.confidenceMinimum >= 35 || cells >= 4))
        || (isGood && estimate.Has(AllInDictionary));
    if (isConfirmed && abs(reading.GetSlant() - measuredSlant) < SlantTolerance) {
        const bool hasEvidence = (cells >= 3 && measuredSlant > SlantTolerance) || isKnownFont;
        return { .isAccepted = true, .settlesSlant = hasEvidence && votes.Class() != ItalicClass::Upright };
    }
    if (estimate.Has(ReadSlanted)) {
        return {};
    }

    const bool looksUpright = abs(measuredSlant) < SlantTolerance;
    const bool isOnlyMarks = isFirstChoice && cells == 0 && estimate.confidenceMinimum >= 30;
    const bool isNumber = estimate.Has(AllStrict) && isFair && (cells >= 3 || looksUpright)
                          && (estimate.secondaryCount == 0 || estimate.secondaryAverage >= 30);
    if (isOnlyMarks || isNumber) {
        return { .isAccepted = true };
    }
    const bool mayBeSlanted = (cells < 5 || abs(measuredSlant) > SlantTolerance)
                              && (measuredSlant > Vsk::rational(1, 10) || reading.IsRightToLeft());
    if (mayBeSlanted && estimate.Has(HasUnmodelledWord) && estimate.confirmationAverage == 0 && !isKnownFont) {
        return {};
    }
    const bool hasUprightShapes = votes.uprightLetters > 2 * votes.italicLetters || votes.italicLetters <= cells / 5;
    if ((estimate.confidenceAverage >= 50 && looksUpright && hasUprightShapes) || (isKnownFont && isGood)) {
        return { .isAccepted = true };
    }
    return { .isKnownFont = isKnownFont };
}

} // namespace Kestrel
