// How good a reading is as a whole: the figures by which hypotheses are made and compared.
#pragma once

#include "Context/Fragments/ContextFragment.h"
#include "Graphemes/Results/CellQuality.h"
#include "Patterns/Stores/StandardPatternsFile.h"

#include <array>

namespace Kestrel {

enum class EstimateFlag : std::uint32_t {
    // Why other hypotheses are worth a try.
    Suspicious = 0x1,
    WorthSplitting = 0x2, // its words may do better each on its own
    LooksTooBold = 0x4,
    LooksTooThin = 0x8,
    Unconfirmed = 0x10,
    DigitMix = 0x20,
    MayBeGothic = 0x10000,
    HasGrayImage = 0x20000,
    // True of every word.
    AllInDictionary = 0x40,
    AllStrict = 0x80, // numbers and other words of a fixed form
    // True of some word or piece.
    Truncated = 0x100,
    HasEmergencyWord = 0x200,
    HasUnmodelledWord = 0x400,
    HasSlantedShape = 0x800,
    HasNoiseBetweenWords = 0x1000,
    ReadUpright = 0x100000,
    ReadSlanted = 0x200000,
};
using EstimateFlags = Vsk::CFlags<EstimateFlag>;

// How far a dictionary or a fixed form vouches for a word.
inline constexpr int NotConfirmed = 0;
inline constexpr int PartlyConfirmed = 1;
inline constexpr int FullyConfirmed = 2;

// The geometry score that a perfect reading must exceed at each level of confirmation.
using CGeometryLimits = std::array<int, FullyConfirmed + 1>;
inline constexpr CGeometryLimits UsualGeometryLimits{ 5, 0, -5 };

struct CReadingEstimate {
    // The mean confirmation level of the letters' words; -1 before anything has been read.
    int confirmationAverage = -1;
    int letterCount = 0;
    int confidenceAverage = 0;
    int confidenceMinimum = CellQuality::Perfect;
    int cellCount = 0;
    // Cells that the user patterns know.
    int confidentCells = 0;
    // Of the omnifont classifier's answers.
    int secondaryAverage = 0;
    int secondaryCount = 0;
    int geometryScore = 0;
    int superscriptLetters = 0;
    CWordCounters counters;
    EstimateFlags flags;

    bool Has(EstimateFlag flag) const { return flags.Has(flag); }
    int ConfidentPercent() const { return cellCount > 0 ? confidentCells * 100 / cellCount : 0; }
    bool IsFullyConfirmed() const { return confirmationAverage == FullyConfirmed; }
    bool HasPerfectLetters() const { return confidenceAverage >= CellQuality::Perfect; }
    // The user patterns know a fair share of its cells.
    bool HasKnownLetters() const { return ConfidentPercent() >= 40; }

    bool StandsWell(const CGeometryLimits& limits) const { return geometryScore > limits.at(confirmationAverage); }
    bool IsGood() const { return HasPerfectLetters() && StandsWell(UsualGeometryLimits); }
    bool IsPoor(const CGeometryLimits& limits) const { return !HasPerfectLetters() && !StandsWell(limits); }
};

// The rounded mean of values that count several times each.
class CWeightedMean {
public:
    void Add(int value, int weight) { AddSum(value * weight, weight); }
    void AddSum(int sum, int weight)
    {
        sum_ += sum;
        weight_ += weight;
    }
    int Weight() const { return weight_; }
    int ValueOr(int fallback) const { return weight_ > 0 ? Vsk::RoundDivideAwayFromZero(sum_, weight_) : fallback; }

private:
    int sum_ = 0;
    int weight_ = 0;
};

// The averages of an estimate, while its words or members are being added up.
struct CEstimateMeans {
    CWeightedMean confirmation;
    CWeightedMean confidence;
    CWeightedMean secondary;

    void WriteTo(CReadingEstimate& estimate) const
    {
        estimate.confirmationAverage = confirmation.ValueOr(FullyConfirmed);
        estimate.letterCount = confirmation.Weight();
        estimate.confidenceAverage = confidence.ValueOr(0);
        estimate.cellCount = confidence.Weight();
        estimate.secondaryAverage = secondary.ValueOr(0);
        estimate.secondaryCount = secondary.Weight();
    }
};

} // namespace Kestrel
