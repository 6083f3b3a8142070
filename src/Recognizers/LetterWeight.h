// How well the raw answer of a classifier supports a variant's grapheme, judged by the distances that the patterns of
// that grapheme usually give.
#pragma once

#include "Graphemes/Results/RecVariant.h"

#include <Kestrel/TextType.h>

#include <vector>

namespace Kestrel {

enum class WeightedClassifier { Omnifont = 1, Raster };

struct CGraphemeWeightClass {
    enum class Kind { NoInformation, AlwaysSupports, Graded };

    Kind kind = Kind::NoInformation;
    // When graded: the distances up to which an answer fully supports the grapheme, at which it says nothing, and from
    // which it fully speaks against it.
    int low = 0;
    int middle = 0;
    int high = 0;
};

class CGraphemeWeightTable {
public:
    static constexpr int EveryPattern = -1;

    struct CRecord {
        WeightedClassifier classifier;
        GridId grapheme;
        int patternNumber;
        CGraphemeWeightClass weightClass;
    };

    CGraphemeWeightTable() = default;
    // A record for every pattern of a grapheme must be its only one for that classifier.
    explicit CGraphemeWeightTable(std::vector<CRecord> records);

    // From the distances that the training samples had in the current stores for a kind of print.
    static CGraphemeWeightTable FromPatterns(TextTypes textType);

    // Null when there is no record.
    const CGraphemeWeightClass* FindWeightClass(WeightedClassifier classifier, GridId grapheme,
                                                int patternNumber) const;

private:
    std::vector<CRecord> records_;
};

// From -100, against the grapheme, to 100. They consult the table that is current, and say 0 without one.
int CalculateLetterWeightO(const CRecVariant& variant);
int CalculateLetterWeightR(const CRecVariant& variant);

} // namespace Kestrel
