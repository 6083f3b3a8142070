/*
 * Reads one cell with both the European and the CJK recognizers, as the current parameters and the
 * caller's request direct. The European variants are copied in first, the merging recognizer
 * rewrites that same list in place, and the script it returns travels beside the list in the
 * reading. When an earlier CJK result is given, the cell is reread from that, and only then can
 * its orientation be judged too.
 */
#include "Cjk/Unified/CjkCellReading.h"

#include "Cjk/Unified/CjkRotationDetector.h"
#include "Cjk/Unified/EuropeanCjkCharRecognizer.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Languages/ActiveParams.h"

namespace Kestrel {

namespace {

// Taiwan outranks the other switches. Korean gets its own index only when it stands alone: Korean
// with Japanese gives Default.
CjkLanguageIndex ChooseLanguage(const CLanguageSwitches& languages)
{
    if (languages.chineseTaiwan)
        return CjkLanguageIndex::ChineseTraditional;
    return languages.korean && !languages.chinese && !languages.japanese ? CjkLanguageIndex::Korean
                                                                         : CjkLanguageIndex::Default;
}

CCjkRecognitionModes ChooseModes(const CActiveParams& active, bool isRegularCell)
{
    CCjkRecognitionModes modes{ .language = ChooseLanguage(active.languages) };
    modes.collection.Set(CjkCollectionMode::FullFont, !isRegularCell && !active.Has(ParamsFlag::FastMode));
    modes.cjk.Set(CjkLevelMode::SimpleFirst, active.languages.japanese);
    if (active.Has(ParamsFlag::DetectOrientation)) {
        // This must follow the Set above, as it takes FullFont away again even from an irregular
        // cell.
        modes.collection.Clear(
            { CjkCollectionMode::Font, CjkCollectionMode::SecondLevel, CjkCollectionMode::FullFont });
        modes.cjk.Clear({ CjkLevelMode::Universal, CjkLevelMode::SecondLevel });
    }
    return modes;
}

} // namespace

// Only the first variant counts, and both limits are inclusive: quality 46 at percent 105 still
// passes.
bool CCjkCellReading::IsSureCjk() const
{
    constexpr int MinQuality = 46;
    constexpr int MaxPercent = 105;
    // A circle may as well be the letter o.
    return !result.empty() && IsCjkNonPunctuationGrapheme(result[0].grid) && result[0].grid != "j_number_zero"_grid
           && result[0].quality >= MinQuality && result[0].percent <= MaxPercent && script != EuropeanOrCjk::European;
}

CCjkCellReading RecognizeWithEuroCjk(const CRecognizerImage& cell, const CCompactRecResult& european,
                                     const CEuroCjkRequest& request)
{
    const CActiveParams& active = CurrentParams();
    const CEuropeanAndCjkUnifiedPatterns& store = GetUnifiedPatterns();
    const CRecognizerStores stores = CRecognizerStores::ForTextType(request.textType);
    CRecResult variants;
    variants.CopyFrom(european);
    CEuropeanCjkCharRecognizer recognizer(
        cell, store, stores, active.alphabet, variants,
        { ChooseModes(active, request.isRegularCell),
          request.hasReliablePitch ? SuperscriptNumerals::Find : SuperscriptNumerals::Ignore, !request.isKoreanInkCut,
          active.languages.chinese || active.languages.japanese });

    CCjkCellReading reading;
    reading.script = request.earlier != nullptr ? recognizer.Rerecognize(*request.earlier) : recognizer.Recognize();
    // The variants are already merged and in final order here; without this step the orientation
    // stays NotAsked.
    if (request.earlier != nullptr && active.Has(ParamsFlag::DetectOrientation))
        reading.orientation = DetectCjkRotation(variants, cell, store, *stores.omnifont);
    variants.CopyTo(reading.result);
    return reading;
}

} // namespace Kestrel
