/*
 * Decides which gaps between characters are spaces in Asian text. Thai and Korean gaps are
 * compared with the widest joint and the narrowest sure space among them. Gaps beside Hangul
 * syllables are measured against the usual distance between syllables. For Chinese and Japanese, a
 * table of character classes says which neighbours belong together and how far apart they may be.
 */
#include "Context/Spaces/AsianSpacing.h"

#include "Context/Models/Model.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Lines/Graph/ImageSplitter.h"
#include "Lines/Line.h"

#include <algorithm>
#include <array>
#include <vector>

namespace Kestrel {

namespace {

bool IsSureBreak(const CSpaceGap& gap)
{
    // Between two words, the end of the left word tells. Inside a word the cut does: it must be
    // final, or free of ink with a sure space that is not held.
    if (!gap.IsInsideWord())
        return gap.left.word->End().isSpace || gap.left.word->End().isSureSpace;
    const CImageSplitter& cut = gap.left.Cell().EndCut();
    return cut.IsFinal() || (!cut.CrossesInk() && cut.space.isSure && !cut.space.isHeld);
}

bool IsLetterGapSample(const CSpaceGap& gap)
{
    if (!gap.IsInsideWord())
        return !IsSureBreak(gap);
    // Inside a dictionary word each gap counts as a letter gap, even one that looks like a sure
    // break.
    return gap.left.Reading().IsDictionaryWord()
           || !(IsSureBreak(gap) || gap.right.Letter().flags.Has(LetterFlag::SpaceCandidateBefore));
}

// Ambiguous: CJK characters that look like European ones.
enum CharacterClass { Cjk, Punctuation, European, Ambiguous, Any };

// Two letters, with the nearest significant ones around them, are joined while their gap or their whole width stays
// below its limit. The limits are percents of the x-height; Japanese doubles them.
struct CClassPairRule {
    CharacterClass previous, left, right, next;
    int gapLimit;
    int pairLimit;
};

constexpr CClassPairRule ClassPairRules[] = {
    { Cjk, Cjk, Cjk, Cjk, 200, 270 },
    { Cjk, Cjk, Punctuation, Any, 250, 300 },
    { Cjk, Punctuation, Punctuation, Any, 250, 300 },
    { Any, Punctuation, Punctuation, Cjk, 250, 300 },
    { Cjk, Punctuation, European, European, 250, 300 },
    { Any, Punctuation, Cjk, Cjk, 250, 300 },
    { Cjk, Cjk, European, European, 150, 300 },
    { European, European, Cjk, Cjk, 150, 300 },
    { Any, Cjk, Ambiguous, Cjk, 250, 300 },
    { Cjk, Punctuation, Ambiguous, Cjk, 250, 300 },
    { Cjk, Ambiguous, Cjk, Any, 250, 300 },
    { Cjk, Ambiguous, Punctuation, Cjk, 250, 300 },
};

class CClassTable {
public:
    // The European entry of the sets stays empty, because that class is defined as whatever is not
    // in the Cjk set.
    explicit CClassTable(bool isJapanese) : limitFactor_(isJapanese ? 2 : 1)
    {
        const CGridSet& latinLooking = EuropeanPunctuationAndGeometricGraphemes();
        // Characters that look Latin or ambiguous are kept out, so that they do not meet the rules
        // for plain CJK neighbours.
        sets_[Cjk] = CjkGraphemes() - latinLooking - CjkEuropeanAmbiguousGraphemes();
        if (isJapanese)
            sets_[Cjk] |= "kat_hir_prolong 1 l j_ditto"_grids;
        sets_[Punctuation] = ", . : ; \" ' cjk_comma j_full_stop - -- = ( ) [ ] { } ar_:"_grids | GeometricSymbolGrids()
                             | ClosingPunctuationGraphemes() | OpeningPunctuationGraphemes()
                             | (CjkPunctuationGraphemes() - AmbiguousPunctuationGraphemes());
        sets_[Ambiguous] = CjkEuropeanAmbiguousGraphemes() - latinLooking;
    }

    // There must be a rule for the four graphemes, of which the outer ones may be absent, and none may object.
    bool Joins(GridId previous, GridId left, GridId right, GridId next, int gapPercent, int pairPercent) const
    {
        bool joins = false;
        for (const CClassPairRule& rule : ClassPairRules) {
            if (Is(previous, rule.previous) && Is(left, rule.left) && Is(right, rule.right) && Is(next, rule.next)) {
                // A matching rule objects only when both limits are reached. Under the first rule,
                // a gap of 220 and a pair of 260 percent still join, as 260 is below 270; a pair
                // of 300 does not. For Japanese the limits are 400 and 540, so both would join.
                if (gapPercent >= limitFactor_ * rule.gapLimit && pairPercent >= limitFactor_ * rule.pairLimit)
                    return false;
                joins = true;
            }
        }
        return joins;
    }

private:
    bool Is(GridId grid, CharacterClass kind) const
    {
        // An absent neighbour fits every class, so rules also apply at the ends of a text.
        // European takes in punctuation and ambiguous characters too, as long as the Cjk set does
        // not hold them.
        return grid == NoGrid || kind == Any || (kind == European ? !sets_[Cjk].Has(grid) : sets_[kind].Has(grid));
    }

    int limitFactor_;
    std::array<CGridSet, Any> sets_;
};

const CClassTable& GetClassTable(const CLanguageSwitches& languages)
{
    // With Chinese switched on as well, the stricter Chinese limits apply. Each table is built on
    // first use and then kept.
    if (languages.japanese && !languages.chinese) {
        static const CClassTable japanese(true);
        return japanese;
    }
    static const CClassTable chinese(false);
    return chinese;
}

// The first grapheme from a letter on that is not a mere mark, as far as the letters touch; NoGrid when there is none.
GridId FindSignificant(CGapSide side, int step)
{
    static const CGridSet transparent =
        "cjk_comma j_full_stop , . : ; - -- = ( ) [ ] < > kat_hir_prolong"_grids | AmbiguousPunctuationGraphemes();
    // The side is a copy, so moving its index leaves the gap untouched. The step must be 1 or -1,
    // and it also chooses the cut that is tested for ink.
    for (; side.word && side.index >= 0 && side.index < side.Reading().LetterCount(); side.index += step) {
        if (!transparent.Has(side.Letter().grapheme))
            return side.Letter().grapheme;
        if (!(step > 0 ? side.Cell().EndCut() : side.Cell().StartCut()).CrossesInk())
            break;
    }
    return NoGrid;
}

bool IsLongEuropeanWord(const CContextVariant& reading)
{
    // A dictionary word is long from two letters on, any other from four. Words of CJK models
    // never are.
    return !CjkLanguages().Has(reading.model->GetLanguageId())
           && reading.LetterCount() >= (reading.IsDictionaryWord() ? 2 : 4);
}

void EvaluateGap(CSpaceGap& gap, GridId previous, GridId next, int xHeight)
{
    // One long European word is not enough to leave the gap alone; both sides must be one.
    if (!gap.IsInner() || (IsLongEuropeanWord(gap.left.Reading()) && IsLongEuropeanWord(gap.right.Reading())))
        return;
    const CImageRecognizer& left = gap.left.Cell();
    const CImageRecognizer& right = gap.right.Cell();
    // The largest of the three heights is the measure, so a low value for one line does not
    // inflate the percentages. It is a divisor and must not be zero.
    const int size = std::max({ left.Line().XHeight(), right.Line().XHeight(), xHeight });
    const auto percent = [&](int width) { return Vsk::RoundDivideAwayFromZero(100 * width, size); };
    const int pairWidth = left.WorkingImage().Width() + gap.EffectiveWidth() + right.WorkingImage().Width();
    // The rules can only close a gap. When they do not join the letters, an earlier decision
    // stands.
    if (GetClassTable(CurrentParams().languages)
            .Joins(previous, gap.left.Letter().grapheme, gap.right.Letter().grapheme, next,
                   percent(gap.EffectiveWidth()), percent(pairWidth)))
        gap.Decide(false);
}

} // namespace

void DecideThaiKoreanGaps(std::vector<CSpaceGap> gaps, int xHeight)
{
    std::optional<int> narrowestSpace;
    std::optional<int> widestJoint;
    for (const CSpaceGap& gap : gaps) {
        // A sure break counts as a sample of a space only if it is wider than a third of the
        // x-height.
        if (gap.IsInner() && IsSureBreak(gap) && 3 * gap.Width() > xHeight)
            narrowestSpace = std::min(narrowestSpace.value_or(gap.Width()), gap.Width());
        if (gap.isThaiOrKorean && IsLetterGapSample(gap))
            widestJoint = std::max(widestJoint.value_or(gap.EffectiveWidth()), gap.EffectiveWidth());
    }
    // With no sample of a letter gap there is nothing to compare with.
    if (!widestJoint)
        return;
    // The limit is a third above the widest joint. Without a sample of a space the joint is first
    // raised by another third: a joint of 9 gives 12 with a sample and 16 without.
    const int limit = 4 * (narrowestSpace ? *widestJoint : 4 * *widestJoint / 3) / 3;
    for (CSpaceGap& gap : gaps) {
        const bool standsOut =
            gap.EffectiveWidth() > limit && (!narrowestSpace || gap.Width() >= 2 * *narrowestSpace / 3);
        if (gap.isThaiOrKorean && !standsOut)
            gap.Decide(false);
    }
}

void DecideHangulGaps(std::span<CSpaceGap> gaps)
{
    // In percent of the height of a syllable.
    constexpr int MinSpace = 14;
    constexpr int UsualPitch = 105;
    constexpr size_t MinSamples = 4;
    const auto isSyllable = [](const CGapSide& side) { return KoreanGraphemes().Has(side.Letter().grapheme); };
    std::vector<int> pitches;
    // The pitch is the distance between the middles of two neighbouring syllables: the gap and
    // half of each width.
    for (const CSpaceGap& gap : gaps)
        if (gap.IsInner() && isSyllable(gap.left) && isSyllable(gap.right))
            pitches.push_back(gap.Width() + (gap.left.Cell().Box().Width() + gap.right.Cell().Box().Width()) / 2);
    std::ranges::sort(pitches);

    for (CSpaceGap& gap : gaps) {
        if (!gap.IsInner() || !(isSyllable(gap.left) || isSyllable(gap.right)))
            continue;
        const int height = (isSyllable(gap.left) ? gap.left : gap.right).Cell().Line().XHeight();
        // The value a third of the way up the sorted list is taken, so that pairs with a space
        // between them hardly raise it. Of nine pitches it is the fourth. With fewer than four the
        // usual pitch serves.
        const int pitch = pitches.size() >= MinSamples ? 100 * pitches[pitches.size() / 3] / height : UsualPitch;
        const auto getMargin = [&](const CGapSide& side) {
            if (isSyllable(side))
                return (pitch - 100 * side.Cell().Box().Width() / height) / 2;
            return "1 . ,"_grids.Has(side.Letter().grapheme) ? 13 : 7;
        };
        // Decides both ways. Between two syllables with margins of 10, a gap of 35 percent leaves
        // 15 and is a space, while one of 33 leaves 13 and is not.
        gap.Decide(100 * gap.Width() / height - getMargin(gap.left) - getMargin(gap.right) >= MinSpace);
    }
}

void ApplyClassPairRules(std::span<CSpaceGap> gaps, int xHeight)
{
    const CLanguageSwitches& languages = CurrentParams().languages;
    if (!languages.japanese && !languages.chinese && !languages.chineseTaiwan)
        return;
    // The gaps around a row of marks are judged by the letters before and after the row.
    for (size_t first = 0, end = 0; first < gaps.size(); first = end) {
        // Each round takes at least one gap, so the outer loop always moves on. The gaps must be
        // in reading order.
        GridId next = NoGrid;
        // With a comma and a full stop standing apart between two characters, the three gaps form
        // one group and share the characters on either side as previous and next. If the gaps run
        // out first, next stays NoGrid and fits any class.
        while (next == NoGrid && end < gaps.size())
            next = FindSignificant(gaps[end++].right, 1);
        const GridId previous = FindSignificant(gaps[first].left, -1);
        // Korean puts spaces beside its marks.
        if (KoreanGraphemes().Has(previous) || KoreanGraphemes().Has(next))
            continue;
        for (CSpaceGap& gap : gaps.subspan(first, end - first))
            EvaluateGap(gap, previous, next, xHeight);
    }
}

} // namespace Kestrel
