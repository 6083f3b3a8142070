// Reads one image of a single character, outside any line: the session's character operation, and the way in which
// pattern files are checked.
#pragma once

#include "Images/Rle/RLEImage.h"
#include "Recognizers/Accents/AccentsRecognizer.h"

namespace Kestrel {

// The values are those of the host's request word.
enum class CharacterRequestFlag : std::uint32_t {
    Bold = 0x1,
    Italic = 0x2,
    Underline = 0x4,
    SecondUnderline = 0x8,
    LowContrast = 0x10,
    // Adds the structural checks of suspicious cells.
    Careful = 0x200,
    // Adds the contour patterns and every structural check.
    Thorough = 0x400,
    MayBeSubscript = 0x10000,
    MayBeSuperscript = 0x20000,
    CheckMerge = 0x40000,
};
using CharacterRequestFlags = Vsk::CFlags<CharacterRequestFlag>;

struct CCharacterTask {
    // Empty for a blank image.
    CMetricImage cell;
    TextTypes textType{};
    RecognizerModes mode{};
    CellContexts context{};
};

struct CCharacterAnswer {
    GridId grid = NoGrid;
    int confidence = 0;
    ScriptPosition position = ScriptPosition::Normal;
    bool isMergeRejected = false;
    int drawingManner = 0;
};

// The base line is a row of the image, and the line height that of the small letters. `styleTextType` is what
// GetTextStyleFlags gives for the parameter set.
CCharacterTask PrepareCharacterTask(CRLEImage image, int baseLine, int lineHeight, CharacterRequestFlags flags = {},
                                    TextTypes styleTextType = {});

// Best first. The stores are those of the task's text type; the cache may be null.
std::vector<CCharacterAnswer> RecognizeCharacterTask(const CCharacterTask& task, const CRecognizerStores& stores,
                                                     const CGridSet& alphabet, const CAccentAlphabets& accents,
                                                     CCache* cache = nullptr);

} // namespace Kestrel
