/*
 * Takes the gaps of a line through a chain of steps that write their verdicts into the words by
 * way of CSpaceGap::Decide. If the fixed-pitch check settles the line, the proportional steps are
 * skipped; otherwise special signs come first, then the widths of the doubtful gaps, then the
 * rules that look at whole words and numbers. Deciding closes a gap, but only some steps heed
 * that, so a later step can overturn an earlier one and the order of the calls is part of the
 * result.
 */
#include "Context/Spaces/SpacesPostCorrector.h"

#include "Context/Models/CharacterSets.h"
#include "Context/Models/Model.h"
#include "Context/Spaces/AsianSpacing.h"
#include "Context/Spaces/FixedPitchSpaceChecker.h"
#include "Context/Spaces/FormFieldGaps.h"
#include "Context/Spaces/GapCollector.h"
#include "Context/Spaces/NumericSpacingRule.h"
#include "Context/Spaces/SpacingRules.h"
#include "Context/Spaces/WordGaps.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Lines/Graph/LineFragment.h"

#include <climits>
#include <cmath>

namespace Kestrel {

namespace {

using CGaps = std::span<CSpaceGap>;

// Calls `visit(before, after)` for every letter that has a letter on both sides.
template <class Visit>
void ForEachInnerLetter(CGaps gaps, Visit visit)
{
    // The gaps at both ends of the list have a letter on one side only and are left out. Four
    // gaps, that is three letters, give a single visit with gaps 1 and 2. The sum is on the left
    // because a subtraction from an unsigned size would wrap for short lists.
    for (size_t index = 1; index + 2 < gaps.size(); ++index)
        visit(gaps[index], gaps[index + 1]);
}

// A bullet that is not raised like a footnote mark.
void DecideBulletGap(CSpaceGap& firstGap, int xHeight)
{
    // With an x-height of 30 the gap must be at least 10 wide. This step can only add a space; a
    // narrower gap keeps its mark.
    if (firstGap.left.Letter().IsConfinedTo(BulletCharacters()) && firstGap.Width() >= xHeight / 3
        && firstGap.left.Cell().Summary().descent >= -(xHeight / 3))
        firstGap.Decide(true);
}

// A dash, a plus or an equals sign has spaces on both sides or on none.
void DecideIsolatedSigns(CGaps gaps, int xHeight)
{
    // With an x-height of 30, a gap of 11 is a space and one of 10 is not.
    const auto decideByWidth = [&](CSpaceGap& gap, int width) { gap.Decide(width > xHeight / 3); };
    for (size_t index = 0; index + 1 < gaps.size(); ++index) {
        CSpaceGap& before = gaps[index];
        CSpaceGap& after = gaps[index + 1];
        if (!before.right.Letter().IsConfinedTo(JoinSigns()) || !after.left.Letter().IsConfinedTo(JoinSigns()))
            continue;
        // IsInner comes first because a sign at the start of the line has no word on its left
        // whose character could be read.
        const bool followsStop = before.IsInner() && ", ."_symbols.Has(before.left.Character());
        const int narrower = std::min(before.Width(), after.Width());
        if (!after.IsInner()) {
            // A sign that ends the line has just one gap to go by. After a comma or full stop that
            // gap tells nothing about the sign, so it is left as it is.
            if (!followsStop)
                decideByWidth(before, before.Width());
        } else if (before.IsInner()
                   && std::abs(before.Width() - after.Width()) <= std::max(xHeight / 7, narrower / 10)) {
            // Both gaps are judged by the narrower, so they cannot end up different. At an
            // x-height of 30, gaps of 12 and 14 differ by no more than 4 and both become spaces;
            // gaps of 6 and 14 do not come here.
            decideByWidth(before, narrower);
            decideByWidth(after, narrower);
        } else if (!before.IsInner() || (followsStop && before.Width() < after.Width())) {
            decideByWidth(after, after.Width());
        }
    }
}

// The distance between the dots or dashes of a leader; 0 when there is just one.
int GetLeaderPitch(const CContextFragment& word)
{
    // Four repeats have three distances between them, so a piece 90 wide has a pitch of 30. The
    // test for two repeats also keeps the divisor above zero.
    const CLinePiece& piece = word.Start().Cut().Fragment().Piece();
    return word.flags.Has(WordFlag::DashWord) && piece.repeatCount >= 2 ? piece.Width() / (piece.repeatCount - 1) : 0;
}

// A leader joins a word that is hardly further from it than its dots are from each other.
void DecideLeaderGaps(CGaps gaps, int xHeight)
{
    for (CSpaceGap& gap : gaps) {
        if (gap.IsInner() && !gap.IsInsideWord()
            && (gap.left.word->flags | gap.right.word->flags).Has(WordFlag::DashWord)) {
            const int pitch = std::max(GetLeaderPitch(*gap.left.word), GetLeaderPitch(*gap.right.word));
            // With a pitch of 30 and an x-height of 20 the limit is 40. Wider gaps keep their
            // mark, and closed gaps are not spared.
            if (gap.Width() < std::max(4 * pitch / 3, xHeight))
                gap.Decide(false);
        }
    }
}

// When the two gaps of a connecting sign disagree, the doubtful one follows the other.
void MatchSignNeighbours(CSpaceGap& before, CSpaceGap& after)
{
    // Gaps of which one is more than twice as wide as the other may well differ in kind and are
    // left alone. A negative narrower gap ends here too, since its double is smaller still.
    const auto [narrower, wider] = std::minmax({ before.EffectiveWidth(), after.EffectiveWidth() });
    if (!"/ \\ = + - -- &"_symbols.Has(before.right.Character()) || before.IsSpace() == after.IsSpace()
        || wider > 2 * narrower)
        return;
    const CSpaceThresholds thresholds = before.right.Cell().Line().SpaceThresholds();
    // A space is in doubt when it is not wider than the upper threshold of the line, a joint when
    // it exceeds the lower one with the allowance counted in.
    const auto isDoubtful = [&](const CSpaceGap& gap) {
        return gap.IsSpace() ? gap.Width() <= thresholds.upper : gap.EffectiveWidth() > thresholds.lower;
    };
    CSpaceGap& doubtful = isDoubtful(before) ? before : after;
    // If both gaps are doubtful, or neither is, there is no reliable one to follow, so nothing
    // changes.
    if (isDoubtful(before) != isDoubtful(after) && !doubtful.IsClosed())
        doubtful.Decide(!doubtful.IsSpace());
}

bool IsOneOf(const CContextVariant& reading, const CLanguageIdSet& languages,
             std::initializer_list<std::u16string_view> texts)
{
    const auto matches = [&](std::u16string_view text) {
        return std::ranges::equal(reading.Word(), text,
                                  [](const CLetter& letter, char16_t c) { return letter.Offers(c); });
    };
    return languages.Has(reading.model->GetLanguageId()) && std::ranges::any_of(texts, matches);
}

void JoinContraction(CSpaceGap& before, CSpaceGap& after)
{
    if (before.IsClosed() || after.IsClosed() || before.right.Character() != u'\''
        || before.left.word == after.right.word)
        return;
    const CContextVariant& head = before.left.Reading();
    const CContextVariant& tail = after.right.Reading();
    // Nothing but the apostrophe may lie between the two: as the punctuation of either, or as a word of its own.
    const size_t loneSigns = !before.IsInsideWord() && !after.IsInsideWord() ? 1 : 0;
    // In "we ' ll" the apostrophe is a word of its own and the sum is 0 + 1 + 0; in "we' ll" it
    // trails the head and the sum is 1 + 0 + 0. A further quote mark on either side makes it 2 and
    // prevents the join.
    if (head.Trailing().size() + loneSigns + tail.Leading().size() == 1
        && (IsOneOf(head, "@French"_languages, { u"d" })
            || IsOneOf(tail, EnglishLanguages(), { u"ve", u"ll", u"d", u"s", u"t", u"m" }))) {
        before.Decide(false);
        after.Decide(false);
    }
}

// What the gaps that are beyond doubt say about the others.
struct CGapLimits {
    double space = 0;   // a wider gap is one
    double noSpace = 1; // a narrower gap is none
    int narrowestSpace = INT_MAX;
};

// The limits lie between the widest sure joint and the narrowest sure space, as geometric means.
// With a space of 36 and a joint of 4, or 9 with its allowance, a gap above 18 is a space, and one
// below 6 is none, as 1.5 * 4 is less than the mean of 12. Without samples of both kinds, or when
// they overlap, the cautious starting limits stay.
CGapLimits MeasureClearGaps(CGaps gaps, int xHeight)
{
    CGapLimits limits{ .space = 2.0 * xHeight };
    int widestJoint = INT_MIN;
    int widestEffectiveJoint = INT_MIN;
    for (const CSpaceGap& gap : gaps) {
        // Gaps that earlier steps have decided are Closed by now and no longer serve as samples.
        if (gap.decision == GapDecision::Space) {
            limits.narrowestSpace = std::min(limits.narrowestSpace, gap.Width());
        } else if (gap.decision == GapDecision::NoSpace) {
            widestJoint = std::max(widestJoint, gap.Width());
            widestEffectiveJoint = std::max(widestEffectiveJoint, gap.EffectiveWidth());
        }
    }
    if (limits.narrowestSpace == INT_MAX) {
        limits.narrowestSpace = 2 * xHeight;
    } else if (widestJoint != INT_MIN && widestEffectiveJoint < limits.narrowestSpace) {
        const auto meanWithSpace = [&](int width) {
            // Overlapping letters have a negative width, which would make the root undefined.
            return std::sqrt(std::max(0.0, double(limits.narrowestSpace) * width));
        };
        limits.space = meanWithSpace(widestEffectiveJoint);
        limits.noSpace = std::min(meanWithSpace(widestJoint), 1.5 * widestJoint);
    }
    return limits;
}

bool IsBeforeNumberSuffix(const CSpaceGap& gap)
{
    return gap.IsInsideWord() && gap.left.Reading().model->Is(ModelClass::NumberPlusSuffix)
           && IsDigit(gap.left.Character()) && LettersSets::Letters().Has(gap.right.Character());
}

void DecideOpenGaps(CGaps gaps, int xHeight)
{
    const CGapLimits limits = MeasureClearGaps(gaps, xHeight);
    for (CSpaceGap& gap : gaps) {
        // A gap of this kind that is at least as wide as the narrowest sure space keeps its mark.
        if (gap.decision == GapDecision::SpaceUnlessNarrow && gap.Width() < limits.narrowestSpace) {
            gap.Decide(false);
        } else if (gap.decision == GapDecision::Open) {
            // Wide is tested with the allowance, narrow without it, and wide wins. A gap between
            // the two limits keeps its mark, except that between a number and its suffix it
            // becomes a space.
            const bool isWide = gap.EffectiveWidth() > limits.space;
            const bool isNarrow = !isWide && gap.Width() < limits.noSpace;
            if (isWide || isNarrow || IsBeforeNumberSuffix(gap))
                gap.Decide(!isNarrow);
        }
    }
}

void CorrectProportionalText(std::span<CContextFragment* const> words, CLineGaps& lineGaps, int xHeight)
{
    const CGaps gaps = lineGaps.FirstLine();
    DecideThaiKoreanGaps(lineGaps.all, xHeight);
    // CorrectSpaces lets no list of fewer than three gaps through, so gap 1 exists and has a
    // letter on each side.
    DecideBulletGap(gaps[1], xHeight);
    DecideIsolatedSigns(gaps, xHeight);
    DecideLeaderGaps(gaps, xHeight);
    ForEachInnerLetter(gaps, MatchSignNeighbours);
    // This must precede DecideOpenGaps, because contractions are joined only while both gaps are
    // still unclosed.
    ForEachInnerLetter(gaps, JoinContraction);
    DecideOpenGaps(gaps, xHeight);
    if (words.size() > 1) {
        JoinAcrossSeparators(words);
        CorrectWordGaps(words);
        // CorrectWordGaps knows nothing of leaders.
        DecideLeaderGaps(gaps, xHeight);
    }
    if (words.front()->LineFlags().Has(TextType::RuledText)) {
        JoinNarrowGaps(gaps, xHeight);
        DecideDigitGroupGaps(gaps, xHeight);
    }
    const CNumericSpacingRule numbers;
    // The votes take no notice of closed gaps, so a clear majority overrides all the steps above.
    ApplySpacingRules({ &numbers }, gaps);
}

} // namespace

void CorrectSpaces(std::span<CContextFragment* const> words, Vsk::rational& linePitch)
{
    if (words.empty() || words.front()->Start().Cut().Line().Params().flags.Has(LineFlag::SinglePiece))
        return;
    // The printed cells have told already where the spaces are.
    if (words.front()->LineFlags().HasAll({ TextType::Markup, TextType::FixedPitch }))
        return;
    const int xHeight = words.front()->XHeight();
    CLineGaps gaps = CollectGaps(words, xHeight);
    gaps.Settle();
    // Fewer than three gaps means fewer than two letters, with nothing between them to decide.
    if (gaps.firstLineCount < 3)
        return;
    if (!CheckFixedPitchSpaces(gaps.FirstLine(), xHeight, linePitch))
        CorrectProportionalText(words, gaps, xHeight);
    ApplyClassPairRules(gaps.FirstLine(), xHeight);
    if (CurrentParams().languages.korean)
        DecideHangulGaps(gaps.FirstLine());
}

} // namespace Kestrel
