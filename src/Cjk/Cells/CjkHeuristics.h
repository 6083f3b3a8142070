// The limits by which the recognizers of a CJK cell decide how far to search. They are distances unless they say
// otherwise, so the patterns must be made to their scale.
#pragma once

#include "Recognizers/General/CandidateSearch.h"

namespace Kestrel {

enum class CjkLanguageIndex {
    Default,
    ChineseTraditional,
    Korean,
    // The search for ideographs in Korean text.
    Hanja,
};

// For the search in one store.
struct CCjkLevelLimits {
    // The universal patterns' best candidate is accepted as it is; if the raster templates have it too; if it is their
    // best as well.
    int sure;
    int ifShared;
    int ifAgreed;
    // Numbers of graphemes: the scan compares so many at a time, and in all no fewer and no more than so many.
    int scanStep;
    int minScanned;
    int maxScanned;
    // A raster candidate as near as this is accepted, after its neighbours have been tried.
    int sureRaster;
};

struct CCjkHeuristics {
    CCjkLevelLimits cjk;
    CCjkLevelLimits font;
    // The CJK level's best candidate is good enough for its neighbours to be all that the font level needs to try...
    int good;
    // ...and so is this one if the raster templates are sure.
    int fair;
    // Beyond this, the font level explores the neighbours in depth, with that margin.
    int doubtful;
    int explorationMargin;
    // The font level's two best candidates spare the CJK level its thorough search.
    int goodFont;
    int goodFontRaster;

    static constexpr int SureRaster = 150;
    static constexpr int PlausibleRaster = 500;
};

const CCjkHeuristics& GetCjkHeuristics(CjkLanguageIndex language);

// Whether the quick search has found an answer that needs no thorough one.
bool AcceptsUniversalResult(const CGeneralSearch& search, const CCjkLevelLimits& limits);
// Whether the scan of the universal patterns has gone far enough.
bool MayStopScan(const CCandidateSearch& universal, const CCjkLevelLimits& limits, bool trustsPercentiles);
// Whether the best candidate is good, or several are nearly so.
bool IsConfidentByPercentile(const CCandidateSearch& search);

} // namespace Kestrel
