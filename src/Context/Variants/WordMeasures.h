// The figures by which the reliability of a finished word is graded.
#pragma once

#include "Context/Variants/ContextVariant.h"
#include "Platform/Vsk/Rational.h"

namespace Kestrel {

// A token has a fixed shape: an abbreviation, a path, a string of punctuation, a number with an affix.
enum class WordKind { ConfirmedWord, Word, ConfirmedToken, NumericToken, Token, Number, Other };

struct CWordMeasures {
    explicit CWordMeasures(const CContextVariant& variant);

    WordKind kind = WordKind::Other;
    // Without a closing line break.
    int length = 0;
    char16_t first = 0;
    bool startsWithBullet = false;
    bool isHyphenated = false;
    bool isUniform = true;
    bool isPunctuation = false;

    // Letters that the user's patterns are sure of, and the sum of those patterns' confidences.
    int trainedCount = 0;
    int userSum = 0;
    int cjkCount = 0;
    // Well recognized letters that noise does not resemble; and the signs that it does.
    int reliableCount = 0;
    int speckCount = 0;
    int justPerfectCount = 0;
    int abovePerfectCount = 0;
    // Both the omnifont and the raster classifier are in favour.
    bool doClassifiersAgree = false;

    // Means over the letters. `score` is the estimate with the bonus, `classifiers` runs from -200 to 200.
    Vsk::rational quality;
    Vsk::rational estimate;
    Vsk::rational score;
    Vsk::rational lengthWeight;
    Vsk::rational classifiers;

    bool IsConfirmed() const { return kind == WordKind::ConfirmedWord || kind == WordKind::ConfirmedToken; }
    bool IsAllReliable() const { return reliableCount == length; }
    int PerfectCount() const { return justPerfectCount + abovePerfectCount; }
};

} // namespace Kestrel
