// Reads one image of a single character, outside any line: the session's character operation, and the way in which
// pattern files are checked.
#pragma once

#include "Images/Rle/RLEImage.h"
#include "Recognizers/Accents/AccentsRecognizer.h"

#include <Kestrel/Character.h>

namespace Kestrel {

struct CCharacterTask {
    // Empty for a blank image.
    CMetricImage cell;
    TextTypes textType{};
    RecognizerModes mode{};
    CellContexts context{};
    // Recognizers of a higher layer that have their say after those of this one; may be null.
    void (*addReadings)(const CRecognizerImage& cell, TextTypes textType, CCompactRecResult& result) = nullptr;
};

// The base line is a row of the image. `styleTextType` is what GetTextStyleFlags gives for the parameter set.
CCharacterTask PrepareCharacterTask(CRLEImage image, int baseLine, int xHeight, CharacterRequestFlags flags = {},
                                    TextTypes styleTextType = {});

// Best first. The stores are those of the task's text type; the cache may be null.
std::vector<CCharacterAnswer> RecognizeCharacterTask(const CCharacterTask& task, const CRecognizerStores& stores,
                                                     const CGridSet& alphabet, const CAccentAlphabets& accents,
                                                     CCache* cache = nullptr);

} // namespace Kestrel
