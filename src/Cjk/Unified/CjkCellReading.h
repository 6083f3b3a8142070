// Reads one cell of a line in which CJK and European characters may both stand.
#pragma once

#include "Graphemes/Results/RecResult.h"
#include "Lines/CjkLineComposition.h"

#include <Kestrel/RecognizerParams.h>
#include <Kestrel/TextType.h>

namespace Kestrel {

class CRecognizerImage;

struct CCjkCellReading {
    CCompactRecResult result{};
    EuropeanOrCjk script = EuropeanOrCjk::None;
    CharacterOrientation orientation = CharacterOrientation::NotAsked;

    // A well-read CJK character or mark that no European letters could pass for.
    bool IsSureCjk() const;
};

struct CEuroCjkRequest {
    TextTypes textType{};
    // The line is mostly square characters, so a small raised figure stands out as a superscript.
    bool hasReliablePitch = false;
    // The cell has its place in the pitch, and needs no search of the whole font level.
    bool isRegularCell = false;
    // A Korean cell that was cut through ink; it gets a shorter reading.
    bool isKoreanInkCut = false;
    // What the CJK patterns said about the cell before, when they need not be asked again.
    const CCompactRecResult* earlier = nullptr;
};

// `european` is what the European recognizers made of the cell, if they were asked.
CCjkCellReading RecognizeWithEuroCjk(const CRecognizerImage& cell, const CCompactRecResult& european,
                                     const CEuroCjkRequest& request);

} // namespace Kestrel
