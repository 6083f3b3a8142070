/*
 * Puts questions about the shape of a cell to the structural expert, after the classifiers have
 * ranked its variants. Some answers reorder the shared result or change its qualities, others come
 * back as plain findings. The checks mostly look at the front variant, so the result must be in
 * falling order when they are called. Mode flags decide what is asked, and a script that throws a
 * Vsk exception is replaced by a default answer. The grapheme of the previous pass keeps a leader
 * from being examined twice.
 */
#include "Recognizers/Omnifont/StructuralChecks.h"

#include "Patterns/Raster/RasterPatterns.h"
#include "Patterns/Structural/StructDiffSorter.h"
#include "Platform/Vsk/Setup.h"
#include "Recognizers/Omnifont/Qualities.h"

namespace Kestrel {

namespace {

// With the values given here, an approval changes no quality, a rejection costs the leader
// RejectPenalty, and the variants behind it are not judged.
const Vsk::CCacheSetup<bool> UseApprovalBonus("Kestrel\\Structural", "UseStructApprovalBonus2", false);
const Vsk::CCacheSetup<bool> UseRejectPenalty("Kestrel\\Structural", "UseStructRejectPenalty", true);
const Vsk::CCacheSetup<bool> JudgeOnlyFirstVariant("Kestrel\\Structural", "UseStructBonusOnlyForFirstVar2", true);

constexpr int RejectPenalty = 10;

// The names under which the scripts are compiled. Each grapheme has a merge module of its own.
constexpr std::u16string_view MergeModulePrefix = u"check_merge_";
// The procedure names are looked up as spelled, so they must not be translated or respelled.
constexpr std::u16string_view MergeProcedure = u"проверить_графему";
constexpr CScriptProcedureName IsComma{ u"check_comma", u"красивая_запятая" };
constexpr CScriptProcedureName IsHelveticOne{ u"HelveticOne", u"красивая_единица" };
constexpr CScriptProcedureName LetterOrDigit{ u"letter_or_digit", u"буква_или_цифра" };

// The script's rounded number is cast to this type, so the order is fixed: 0, 1 and 2.
enum class OcrBAnswer { Undecided, Digit, Letter };

template <class Script, class Answer>
Answer RunScript(Script script, Answer onFailure)
{
    try {
        return script();
    } catch (const Vsk::CException&) {
        return onFailure;
    }
}

} // namespace

CStructuralChecks::CStructuralChecks(const CRecognizerImage& image, const CCellRequest& request, CRecResult& result,
                                     const CRecVariant& referenceVariant)
    : subject_(request.stores.Subject(image)), request_(request), result_(result), reference_(referenceVariant)
{
}

const IStructuralExpert& CStructuralChecks::Expert() const
{
    VSK_ASSERT(request_.stores.structural);
    return *request_.stores.structural;
}

std::optional<bool> CStructuralChecks::Ask(const CScriptProcedureName& name, std::optional<bool> onFailure) const
{
    const IStructuralExpert& expert = Expert();
    // The default stands in for a script that throws. An empty answer passes through as it is, so
    // callers settle it with value_or.
    return RunScript([&] { return expert.CallPredicate(name, subject_); }, onFailure);
}

void CStructuralChecks::SortLeaders()
{
    if (!Has(RecognizerMode::StructuralDifferences) || result_.size() < 2
        || !AreCloseEnoughToSort(result_[0], result_[1], request_.textType.Has(TextType::Italic)))
        return;
    // Left empty unless suspicion is asked for. The reference grapheme is passed on from a quality
    // of 30 up, below that the expert gets NoGrid.
    std::optional<CStructuralSortHints> hints;
    if (Has(RecognizerMode::StructuralOnlyIfSuspicious)) {
        hints = { .isCutThroughInk = request_.context.HasAny(CutThroughInkContexts),
                  .hasInnerGap = request_.context.Has(CellContext::HasInnerGap),
                  .referenceGrapheme = reference_.quality >= 30 ? reference_.grid : NoGrid };
    }
    Expert().SortLeaders(result_, subject_, hints);
}

bool CStructuralChecks::IsLeaderConfirmed() const
{
    // Reads the front, so callers have to rule out an empty result first.
    return reference_.grid == result_.front().grid && reference_.quality >= 45;
}

bool CStructuralChecks::IsMergeSuspicious() const
{
    // The cache cannot tell m from rn any better than the other classifiers.
    return result_.front().grid == "m"_grid || !HasOmnifontMatch(result_.front()) || !IsLeaderConfirmed();
}

// Suspicious when neither the reference nor the two classifiers together back the leader. For a
// merge, one missing witness is enough.
bool CStructuralChecks::IsApprovalSuspicious() const
{
    const CRecVariant& first = result_.front();
    // Having been compared is not enough, the distance must lie below the limit of the raster
    // table. Without raster patterns there is no match.
    const bool hasRasterMatch = first.Has(VariantFlag::Raster) && subject_.rasterPatterns
                                && first.raster.distance < subject_.rasterPatterns->Data().table.Shape().distanceLimit;
    const bool classifiersAgree =
        HasOmnifontMatch(first) && hasRasterMatch && !request_.context.Has(CellContext::HasInnerGap);
    return !IsLeaderConfirmed() && !classifiersAgree;
}

// The first pass checks the suspicious leaders, so a second one that has the same leader is left with the others.
bool CStructuralChecks::IsWorthChecking(bool isSuspicious) const
{
    // A suspicious leader is checked unless it is the previous pass's grapheme. An unsuspicious
    // one is checked when the mode does not ask for suspicious leaders alone.
    return isSuspicious ? result_.front().grid != request_.previousGrapheme
                        : !Has(RecognizerMode::StructuralOnlyIfSuspicious);
}

void CStructuralChecks::ApplyPatterns()
{
    if (!Has(RecognizerMode::StructuralPatterns) || result_.empty()
        || !(UseApprovalBonus.Get() || UseRejectPenalty.Get()))
        return;
    const bool isFirstOnly = JudgeOnlyFirstVariant.Get();
    const bool isSuspicious = IsApprovalSuspicious();
    // When the variants behind may be judged too, a suspicious leader that was seen before does
    // not end the matter, as one of the others may have the pattern.
    if (!IsWorthChecking(isSuspicious) && (isFirstOnly || !isSuspicious))
        return;

    // Only the first variant that has a pattern is judged. A bonus shows as a point less for all that follow it.
    const StructuralPatternKind leastUseful =
        UseApprovalBonus.Get() ? StructuralPatternKind::ApprovesOnly : StructuralPatternKind::MayReject;
    bool isJudged = false;
    bool isBonusGiven = false;
    for (int index = 0; index < (isFirstOnly ? 1 : result_.GetCount()); ++index) {
        CRecVariant& variant = result_[index];
        if (isBonusGiven) {
            --variant.quality;
        } else if (!isJudged && Expert().FindPattern(variant.grid) >= leastUseful) {
            // Set even if the variant already bears a structural mark. In that case it is not
            // judged a second time, and no later one takes its turn.
            isJudged = true;
            isBonusGiven = (isFirstOnly || !variant.Has(VariantFlag::Structural)) && Judge(index);
        }
        // Keeps the order through a rejection: a leader that falls from 60 to 50 pulls a second of
        // 58 down to 49 and stays in front.
        if (index > 0)
            KeepBehind(variant, result_[index - 1]);
    }
}

bool CStructuralChecks::Judge(int index)
{
    CRecVariant& variant = result_[index];
    Expert().ApplyPattern(variant, subject_);
    if (variant.verdict == StructuralVerdict::Rejected && UseRejectPenalty.Get()) {
        SetQuality(variant, variant.quality - RejectPenalty);
        // The caller's loop ends after the leader here, so the followers are lowered on the spot.
        // From 60, 58, 45 a rejection makes 50, 49, 45 and stops at the first that is already
        // behind.
        if (JudgeOnlyFirstVariant.Get())
            for (int next = index + 1; next < result_.GetCount() && result_[next].quality >= result_[next - 1].quality;
                 ++next)
                KeepBehind(result_[next], result_[next - 1]);
    }
    return variant.verdict == StructuralVerdict::Approved && UseApprovalBonus.Get();
}

bool CStructuralChecks::CheckMerge() const
{
    // The test for an empty result must stay ahead of the suspicion, which reads the front.
    if (!Has(RecognizerMode::CheckMerge) || result_.empty() || !IsWorthChecking(IsMergeSuspicious()))
        return false;
    const std::u16string module = std::u16string(MergeModulePrefix) + GetGridName(result_.front().grid);
    // A failed or missing answer counts as one letter, so no merge is reported without a script
    // that says so.
    const bool isOneLetter = Ask({ module, MergeProcedure }, true).value_or(true);
    return !isOneLetter;
}

bool CStructuralChecks::CheckComma() const
{
    // A subscript reading in front does not hide a comma behind it.
    const auto leader =
        std::ranges::find_if(result_, [](const CRecVariant& variant) { return !variant.Has(VariantFlag::Subscript); });
    // A comma in front that was also the previous grapheme has had its check. One that stands
    // behind subscripts is checked again.
    if (leader == result_.end() || leader->grid != ","_grid
        || (leader == result_.begin() && leader->grid == request_.previousGrapheme))
        return false;
    const CRLEImage& image = subject_.image.GetImage();
    // With four rows or fewer the proportions say too little.
    if (image.Height() <= 4)
        return false;
    // A cell less than two thirds as wide as high passes without the script: 5 by 8 gives 15
    // against 16. At 6 by 9 both sides are 18 and the script has to decide.
    return 3 * image.Width() < 2 * image.Height()
           || (Has(RecognizerMode::CheckComma) && Ask(IsComma, false).value_or(false));
}

bool CStructuralChecks::CheckHelveticOne() const
{
    if (result_.empty() || result_.front().grid != "1"_grid || request_.previousGrapheme == "1"_grid
        || request_.context.Has(CellContext::StartCutCrossesInk))
        return false;
    // The right half of a T has the same shape.
    const bool mayBeBrokenT = std::ranges::any_of(
        result_, [](const CRecVariant& variant) { return variant.grid == "T-"_grid && variant.quality > 30; });
    const bool hasTheShape = !mayBeBrokenT && IsHelveticOneShape(subject_.image.GetImage());
    // The shape decides when the script is switched off or fails.
    return Has(RecognizerMode::CheckHelveticOne) ? Ask(IsHelveticOne, hasTheShape).value_or(false) : hasTheShape;
}

void CStructuralChecks::CheckOcrBZeroO()
{
    if (!request_.textType.Has(TextType::OcrB) || !Has(RecognizerMode::CheckOcrBZero))
        return;
    // A grapheme outside the alphabet falls back to the plain O. If both do, there is nothing left
    // to tell apart.
    const auto ifAllowed = [this](GridId grid) { return request_.alphabet->Has(grid) ? grid : "O"_grid; };
    const GridId letter = ifAllowed("ocrb_OU"_grid);
    const GridId digit = ifAllowed("ocra_0"_grid);
    CRecVariant* const variant = result_.FindGrapheme("O"_grid);
    if (letter == digit || !variant)
        return;

    const IStructuralExpert& expert = Expert();
    // A script that fails or has no value yields 0, which is Undecided and keeps the O.
    const auto answer = static_cast<OcrBAnswer>(
        RunScript([&] { return expert.CallFunction(LetterOrDigit, subject_).value_or(CFixedNumber()).Round(); }, 0));
    VSK_ASSERT(answer >= OcrBAnswer::Undecided && answer <= OcrBAnswer::Letter);
    if (answer != OcrBAnswer::Undecided)
        variant->grid = answer == OcrBAnswer::Digit ? digit : letter;
    // The new name may already be in the result, so the two have to be joined.
    result_.MergeAndPrune(MinVariantConfidence);
}

bool IsHelveticOneShape(const CRLEImage& image)
{
    const int width = image.Width();
    const int height = image.Height();
    // The width must be at least 6 and no less than a fifth of the height: 6 by 30 passes, 6 by 31
    // does not. Two rows are needed to have an upper and a lower half.
    if (width <= 5 || 5 * width < height || height < 2)
        return false;

    // A middle row or column belongs to neither half.
    const int upperEnd = height / 2;
    // For a height of 21 the halves are rows 0 to 9 and 11 to 20.
    const int lowerBegin = height - upperEnd;
    const auto inkOnLeft = [&](int top, int bottom) { return image.GetBlackPixelCount({ 0, top, width / 2, bottom }); };
    const int inkOnRight = image.GetBlackPixelCount({ width - width / 2, 0, width, height });
    // The narrower the shape, the more the right half must outweigh the left: twice for one at
    // least as wide as high, four times at a third of the height or less, otherwise three times.
    const int stemToFlag = width >= height ? 2 : 3 * width <= height ? 4 : 3;
    // With a factor of 3, 20 pixels on the left need 60 on the right. The lower left may hold at
    // most half the ink of the upper left, since the flag belongs at the top.
    if (stemToFlag * inkOnLeft(0, height) > inkOnRight || 2 * inkOnLeft(lowerBegin, height) > inkOnLeft(0, upperEnd))
        return false;

    // The flag sticks out by at least the width of the stem.
    const CRLERowsBounds upper = FindRLERowsBounds(image.Runs(), upperEnd);
    const CRLERowsBounds lower = FindRLERowsBounds(image.Row(lowerBegin), upperEnd);
    // The lower half shows the bare stem. If it spans columns 8 to 12, the upper half has to begin
    // at column 4 or further left. A half without ink rules the shape out.
    return !upper.IsEmpty() && !lower.IsEmpty() && lower.left - upper.left >= lower.right - lower.left;
}

} // namespace Kestrel
