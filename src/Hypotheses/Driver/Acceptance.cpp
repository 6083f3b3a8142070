/*
 * Decides whether a reading may end the search for the slant, by weighing its quality, its
 * confirmation and how well its slant fits the measured one. JudgeReading first refuses readings
 * that are suspect however good they look, then accepts confirmed ones whose slant agrees. What is
 * left gets a second test if it was not read as slanted. A refusal can still report that the font
 * is known.
 */
#include "Hypotheses/Driver/Acceptance.h"

#include "Hypotheses/Normal/NormalHypothesis.h"

namespace Kestrel {

namespace {

using enum EstimateFlag;

// Slants closer to each other than this count as the same.
constexpr Vsk::rational SlantTolerance{ 3, 20 };
// Lower than SlantTolerance on purpose of the tests below: with four cells, a measured slant of
// 0.12 both looks upright and may be slanted.
constexpr Vsk::rational SlightSlant{ 1, 10 };
// From so many cells on, the slant of a piece can be guessed, and known.
constexpr int FewCells = 3;
constexpr int EnoughCells = 5;

bool IsSuspectAtAnyQuality(const CFragmentHypothesis& reading)
{
    const CReadingEstimate& estimate = reading.Estimate();
    const CWordCounters& votes = estimate.counters;
    // Digits look much the same either way.
    if (estimate.Has(ReadSlanted) ? estimate.Has(AllStrict) : votes.uprightLetters == 0 && votes.italicLetters > 0)
        return true;
    if (reading.Kind() == HypothesisKind::MultiFragment && !estimate.Has(ReadUpright))
        return true;
    // A slanted shape needs more cells to be outweighed when words are missing from the
    // dictionary: seven cells are enough with all words in it, but ten are needed otherwise.
    return estimate.Has(HasSlantedShape)
           && estimate.cellCount < (estimate.Has(AllInDictionary) ? EnoughCells : 2 * EnoughCells);
}

// The quality of the letters, by itself and beside that of the text before them.
bool IsFair(const CFragmentHypothesis& reading)
{
    return reading.Estimate().confidenceAverage >= 40 && reading.QualityShortfall() < 10;
}

bool IsGood(const CFragmentHypothesis& reading)
{
    return reading.Estimate().confidenceAverage >= 45 && reading.QualityShortfall() < 5;
}

bool IsKnownFont(const CReadingEstimate& estimate)
{
    return estimate.HasKnownLetters() && estimate.confidentCells >= 2;
}

bool IsConfirmed(const CFragmentHypothesis& reading)
{
    constexpr int WeakLetterQuality = 35;
    const CReadingEstimate& estimate = reading.Estimate();
    // One bad letter weighs more in a short reading. With a minimum of 30, three cells fail this
    // test and four pass it.
    const bool outweighsWorstLetter = estimate.confidenceMinimum >= WeakLetterQuality || estimate.cellCount > FewCells;
    return (IsFair(reading) && estimate.IsFullyConfirmed() && outweighsWorstLetter)
           || (IsGood(reading) && estimate.Has(AllInDictionary));
}

CAcceptance JudgeUnconfirmedUpright(const CFragmentHypothesis& reading, Vsk::rational measuredSlant, bool isFirstChoice)
{
    constexpr int LegibleQuality = 30;
    constexpr int ClearQuality = 50;
    const CReadingEstimate& estimate = reading.Estimate();
    const int cells = estimate.cellCount;
    const bool looksUpright = abs(measuredSlant) < SlantTolerance;
    const bool isOnlyMarks = isFirstChoice && cells == 0 && estimate.confidenceMinimum >= LegibleQuality;
    // Two cells count as a number only if the measured slant is under 0.15; from three cells on,
    // the slant is not asked for.
    const bool isNumber = estimate.Has(AllStrict) && IsFair(reading) && (cells >= FewCells || looksUpright)
                          && (estimate.secondaryCount == 0 || estimate.secondaryAverage >= LegibleQuality);
    if (isOnlyMarks || isNumber)
        return { .isAccepted = true };
    const bool isKnownFont = IsKnownFont(estimate);
    const bool mayBeSlanted = (cells < EnoughCells || abs(measuredSlant) > SlantTolerance)
                              && (measuredSlant > SlightSlant || reading.IsRightToLeft());
    // Must follow the tests for marks and numbers, which are accepted whatever the slant. Nothing
    // is lost by the empty answer, since the font is not known here.
    if (mayBeSlanted && estimate.Has(HasUnmodelledWord) && estimate.confirmationAverage == NotConfirmed && !isKnownFont)
        return {};
    const CWordCounters& votes = estimate.counters;
    // The division rounds down: one italic letter is allowed among nine cells, none among four.
    // Beyond that, upright letters must be more than twice as many.
    const bool hasUprightShapes = votes.uprightLetters > 2 * votes.italicLetters || votes.italicLetters <= cells / 5;
    if ((estimate.confidenceAverage >= ClearQuality && looksUpright && hasUprightShapes)
        || (isKnownFont && IsGood(reading)))
        return { .isAccepted = true };
    return { .isKnownFont = isKnownFont };
}

} // namespace

CAcceptance JudgeReading(const CFragmentHypothesis& reading, Vsk::rational measuredSlant, bool isFirstChoice)
{
    if (IsSuspectAtAnyQuality(reading))
        return {};
    const CReadingEstimate& estimate = reading.Estimate();
    if (IsConfirmed(reading) && abs(reading.GetSlant() - measuredSlant) < SlantTolerance) {
        // Accepting this reading and settling the slant are separate: two cells may be accepted,
        // but settle nothing unless their font is known.
        const bool hasEvidence =
            (estimate.cellCount >= FewCells && measuredSlant > SlantTolerance) || IsKnownFont(estimate);
        return { .isAccepted = true, .settlesSlant = hasEvidence && estimate.counters.Class() != ItalicClass::Upright };
    }
    // A slanted reading needs the confirmation above. Others get a second test, even a confirmed
    // one whose slant is too far from the measured slant.
    return estimate.Has(ReadSlanted) ? CAcceptance() : JudgeUnconfirmedUpright(reading, measuredSlant, isFirstChoice);
}

} // namespace Kestrel
