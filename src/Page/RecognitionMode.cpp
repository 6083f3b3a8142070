/*
 * Works out the flags of the text recognizer for a block from its parameter set.
 * GetRecognitionMode strips the flags in SetByParams from the current ones and then adds a group
 * for each mode that applies and a single flag for each switch that is set. Nothing is taken away
 * after that, so modes combine as a union and the order of the additions does not matter.
 */
#include "Page/RecognitionMode.h"

namespace Kestrel {
namespace {

using enum RecognizerFlag;

constexpr RecognizerFlags BalancedMode{ NoSecondStage, FewSlants, StructuralDifferencesOnly, NoStretch,
                                        RareSecondReading };
// Binarizing anew mends much of what these stages would.
constexpr RecognizerFlags BalancedGrayMode{ NoStructure, NoStrokeChange, NoMultiFragment };
// NoTraining and NoSpellerCache are left out here and so also out of SetByParams. A language trial
// that has set them keeps them when the next block is set up.
constexpr RecognizerFlags FastMode = LanguageTrialFlags.Without({ NoTraining, NoSpellerCache });
constexpr RecognizerFlags FastestMode{ RestrictOmnifont, RepeatCuts };
constexpr RecognizerFlags CjkMode{ NoSecondStage, NoFamily, NoSecondReading, NoMultiFragment };
// What is listed here does not carry over from one block to the next: a fast block followed by an
// ordinary one loses the fast flags.
constexpr RecognizerFlags SetByParams = FastMode | FastestMode | RecognizerFlags{ NoItalic, NormalOnly };

constexpr std::pair<ProcessingFlag, RecognizerFlag> Switches[] = {
    { ProcessingFlag::NoSecondStage, NoSecondStage },
    { ProcessingFlag::ShortItalicSearch, FewSlants },
    { ProcessingFlag::NoStructuralPatterns, NoStructure },
    { ProcessingFlag::StructuralDifferencesOnly, StructuralDifferencesOnly },
    { ProcessingFlag::TrustCache, TrustCache },
    { ProcessingFlag::StrictCuts, StrictCuts },
    { ProcessingFlag::NoRebinarization, NoBinarization },
    { ProcessingFlag::NoWeightHypotheses, NoStrokeChange },
    { ProcessingFlag::NoRefinedReadings, NoSecondReading },
    { ProcessingFlag::FewerSecondReadings, RareSecondReading },
    { ProcessingFlag::NoStretchHypotheses, NoStretch },
    { ProcessingFlag::NoMultiFragmentHypothesis, NoMultiFragment },
    { ProcessingFlag::RestrictOmnifont, RestrictOmnifont },
    { ProcessingFlag::RepeatCuts, RepeatCuts },
};

} // namespace

RecognizerFlags GetRecognitionMode(RecognizerFlags current, const CActiveParams& active, bool hasGrayImage)
{
    RecognizerFlags mode = current.Without(SetByParams);
    const auto addIf = [&](bool condition, RecognizerFlags flags) { mode |= condition ? flags : RecognizerFlags(); };
    const bool isBalanced = active.Has(ParamsFlag::BalancedMode);
    addIf(isBalanced, BalancedMode);
    // Comes on top of BalancedMode, and needs both a gray image and parameters that do not forbid
    // its use.
    addIf(isBalanced && hasGrayImage && !active.Has(ProcessingFlag::NoGrayImage), BalancedGrayMode);
    addIf(active.params.IsFast(), FastMode);
    addIf(active.Has(ParamsFlag::FastestMode), FastestMode);
    // Reading with user patterns alone gives up italics as well, even when NoItalic is not
    // requested.
    addIf(active.Has(ParamsFlag::NoItalic) || active.Has(ParamsFlag::UserPatternsOnly), NoItalic);
    addIf(active.languages.cjk, CjkMode);
    for (const auto& [request, flag] : Switches)
        addIf(active.Has(request), flag);
    return mode;
}

} // namespace Kestrel
