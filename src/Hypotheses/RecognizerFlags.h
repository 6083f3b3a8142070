// How a text recognizer reads. A hypothesis that reads its pieces through a recognizer of its own hands on a narrower
// word, which is what keeps hypotheses from nesting without end.
#pragma once

#include <Kestrel/Flags.h>

#include <cstdint>

namespace Kestrel {

enum class RecognizerFlag : std::uint32_t {
    FullReading = 0x1, // most kinds of hypothesis need it
    SecondStage = 0x2,
    StrongWinner = 0x4,   // the best reading so far is so good that a second reading needs no contours
    NormalOnly = 0x8,     // inside an italic or a stretch hypothesis
    SecondReading = 0x10, // the normal hypothesis tries every cut from the start
    NoSecondStage = 0x20,
    NoFamily = 0x40, // none of the kinds that a poor reading calls for
    FewSlants = 0x80,
    NoItalic = 0x100,
    TopLevel = 0x200,
    InExtendedContrast = 0x400,
    InUnderline = 0x800,
    InDiffHeight = 0x1000,
    InMorphoFilter = 0x2000,
    InStretch = 0x4000,
    RestrictOmnifont = 0x10000,
    RepeatCuts = 0x20000,
    NoTraining = 0x40000,
    NoSpellerCache = 0x80000,
    StructuralDifferencesOnly = 0x100000,
    NoStructure = 0x200000,
    TrustCache = 0x800000,
    StrictCuts = 0x1000000,
    NoStretch = 0x2000000,
    NoStrokeChange = 0x4000000, // neither super-bold nor super-thin
    NoSecondReading = 0x8000000,
    RareSecondReading = 0x10000000,
    NoMultiFragment = 0x20000000,
    NoBinarization = 0x40000000,
};
using RecognizerFlags = Vsk::CFlags<RecognizerFlag>;

// The quick and rough reading by which the language of a block is found.
inline constexpr RecognizerFlags LanguageTrialFlags = [] {
    using enum RecognizerFlag;
    return RecognizerFlags{ NoSecondStage,     NoFamily,        FewSlants,
                            NoTraining,        NoSpellerCache,  StructuralDifferencesOnly,
                            NoStructure,       TrustCache,      StrictCuts,
                            NoStretch,         NoStrokeChange,  NoSecondReading,
                            RareSecondReading, NoMultiFragment, NoBinarization };
}();

} // namespace Kestrel
