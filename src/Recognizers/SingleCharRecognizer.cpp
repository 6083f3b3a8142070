/*
 * Turns the image of one character into a recognition task and the task into a list of answers.
 * Preparation translates the request flags into text type and mode, trims the image and places it
 * in a cell with its base line. Recognition builds a cell request from that, runs the accents
 * recognizer, lets an optional hook change the result, and copies the variants out in their order.
 * A blank image yields an empty cell and so no answers.
 */
#include "Recognizers/SingleCharRecognizer.h"

#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Cjk/DrawingManners.h"

namespace Kestrel {

namespace {

// A character alone touches no other line, so it gets a free row above and below.
constexpr int LineMargin = 1;

TextTypes GetRequestedTextType(CharacterRequestFlags flags)
{
    return TextTypes()
        .Set(TextType::Bold, flags.Has(CharacterRequestFlag::Bold))
        .Set(TextType::Italic, flags.Has(CharacterRequestFlag::Italic))
        .Set(TextType::Underline, flags.Has(CharacterRequestFlag::Underline))
        .Set(TextType::SecondUnderline, flags.Has(CharacterRequestFlag::SecondUnderline));
}

RecognizerModes GetRequestedMode(CharacterRequestFlags flags)
{
    using enum RecognizerMode;
    RecognizerModes mode{ Omnifont,           SmallPunctuation, DifferencePatterns,  Raster,
                          RasterGeometry,     OmnifontGeometry, RasterSubstitutions, PenaltySubstitutions,
                          RaiseBestConfidence };
    mode.Set(Subscripts, flags.Has(CharacterRequestFlag::MayBeSubscript));
    mode.Set(Superscripts, flags.Has(CharacterRequestFlag::MayBeSuperscript));
    // Contour and the restriction to suspicious cells are alternatives. Neither turns on a
    // structural check; that takes Careful or Thorough, and without one of them a CheckMerge flag
    // has no effect.
    mode |= flags.Has(CharacterRequestFlag::Thorough) ? Contour : StructuralOnlyIfSuspicious;
    if (flags.HasAny({ CharacterRequestFlag::Careful, CharacterRequestFlag::Thorough })) {
        mode |= { StructuralPatterns, StructuralDifferences, CheckComma, CheckHelveticOne, CheckOcrBZero };
        mode.Set(CheckMerge, flags.Has(CharacterRequestFlag::CheckMerge));
    }
    return mode;
}

} // namespace

CCharacterTask PrepareCharacterTask(CRLEImage image, int baseLine, int xHeight, CharacterRequestFlags flags,
                                    TextTypes styleTextType)
{
    VSK_ASSERT(!image.IsNull() && xHeight >= 1);
    CCharacterTask task;
    task.textType = styleTextType | GetRequestedTextType(flags);
    task.mode = GetRequestedMode(flags);

    // Trimming can leave nothing of a blank image, hence the second null test. The task returned
    // then still has its text type and mode.
    const CTrimOffset trimmed = image.TrimMargins();
    if (image.IsNull())
        return task;
    // Rows cut from the top move the base line up: row 30 with 5 rows trimmed becomes 25. The
    // shift by one row leaves the free row above the character; the one below comes from
    // lineBottom during recognition.
    task.cell = CMetricImage(image, image.Rect().Shifted(0, LineMargin), baseLine - trimmed.top, xHeight);
    task.context.Set(CellContext::HasInnerGap, task.cell.emptyColumns > 0);
    return task;
}

std::vector<CCharacterAnswer> RecognizeCharacterTask(const CCharacterTask& task, const CRecognizerStores& stores,
                                                     const CGridSet& alphabet, const CAccentAlphabets& accents,
                                                     CCache* cache)
{
    if (task.cell.IsEmpty())
        return {};
    const CCellRequest request{ .mode = RecognizerModes(task.mode).Set(RecognizerMode::Cache, cache != nullptr),
                                .context = task.context,
                                .textType = task.textType,
                                .alphabet = &alphabet,
                                .stores = stores,
                                .cache = cache };
    const CRecognizerImage image(task.cell);
    CCompactRecResult result;
    CRecVariant referenceVariant;
    const CCellFindings findings =
        CAccentsRecognizer(image, request, accents, result, referenceVariant)
            .Recognize({ .lineBottom = task.cell.rect.bottom + LineMargin, .needsCompletion = true });

    // Runs before the answers are copied, so readings it adds or changes reach the caller.
    if (task.addReadings != nullptr)
        task.addReadings(image, task.textType, result);

    std::vector<CCharacterAnswer> answers;
    for (const CRecVariant& variant : result) {
        // A variant without a kind gets manner 0. The looksLikeTwo finding belongs to the whole
        // image, so all answers share the same value.
        const int manner = variant.flags.HasAny(KindCarryingFlags) ? DrawingManners::GetVisibleManner(variant.kind) : 0;
        answers.push_back({ variant.grid, variant.quality, variant.GetScriptPosition(), findings.looksLikeTwo, manner,
                            IsCjkNonPunctuationGrapheme(variant.grid) });
    }
    return answers;
}

} // namespace Kestrel
