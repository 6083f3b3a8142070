/*
 * Reorders the first few variants of a cell by asking difference patterns about pairs of them. The
 * variant in front meets each following rival once; a rival that wins moves to the front and meets
 * the next one. A pair must first pass the tests of flags and qualities and, when there are hints,
 * those of the first pass; then a pattern is looked up and run. The margins of these comparisons
 * finally set qualities that fall in the new order. The analysis of the cell is made when the
 * first pattern is found, and its presence tells Sort to adjust the qualities.
 */
#include "Patterns/Structural/StructDiffSorter.h"

#include "Graphemes/Accents/GridAccentTable.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Script/Objects/DiffFeaturesVector.h"

namespace Kestrel {

namespace {

constexpr int MinLeaderQuality = 13;
constexpr int MinRivalQuality = 11;
constexpr int MaxLead = 30;
constexpr int MaxLeadOfCache = 10;

// So much of a pattern's score makes a point of quality, up to a limit.
constexpr int ScorePerPoint = 20;
constexpr int MaxLeadByScore = 4;

const CGridSet& Quotes()
{
    return "ar_! ar_? ' \" ` \"1 << >> * + |"_grids;
}

const CGridSet& DigitsAndSticks()
{
    return "1 2 3 4 5 6 7 8 9 01 I l"_grids;
}

// What may end a word or a number, and what may begin one. No dictionary will choose among these.
const CGridSet& TrailingSigns()
{
    static const CGridSet grids = "@ (R) (c) TM , . : ; ! ? ) } ]"_grids | Quotes() | DigitsAndSticks();
    return grids;
}

const CGridSet& LeadingSigns()
{
    static const CGridSet grids =
        "!1 ?1 $ Pnd # i I ( { ["_grids | Quotes() | DigitsAndSticks() | GeometricSymbolGrids();
    return grids;
}

// A small stroke or dash resembles more graphemes than a letter does.
int CountVariantsToSort(const CMetricImage& cell)
{
    // The short side may be at most two fifths of the long one, and the height at most six fifths
    // of the x-height. With an x-height of 20, a cell 10 wide and 4 high passes (20 <= 20 and 20
    // <= 120) and gets five variants; one 10 wide and 12 high fails (50 > 24) and gets three.
    const auto [shortSide, longSide] = std::minmax({ cell.Width(), cell.Height() });
    return 5 * shortSide <= 2 * longSide && 5 * cell.Height() <= 6 * cell.xHeight ? 5 : 3;
}

} // namespace

bool AreCloseEnoughToSort(const CRecVariant& leader, const CRecVariant& rival, bool isItalic)
{
    // A script position on either variant rules the pair out, but a rotation does so only when one
    // has it and the other has not.
    if ((leader.flags | rival.flags).HasAny(ScriptPositionFlags)
        || (leader.flags ^ rival.flags).Has(VariantFlag::Rotated))
        return false;
    // Two small marks in italics skip the limits on quality and lead that follow.
    const CGridSet& smallMarks = SmallPunctuationClassifierGrids();
    if (isItalic && smallMarks.Has(leader.grid) && smallMarks.Has(rival.grid))
        return true;
    if (rival.quality < MinRivalQuality || leader.quality < MinLeaderQuality)
        return false;

    const int lead = leader.quality - rival.quality;
    // This limit is final: a cached leader that is 20 points ahead of an uncached rival is out of
    // reach, even if the omnifont distances favour the rival.
    if (leader.Has(VariantFlag::Cache) && !rival.Has(VariantFlag::Cache))
        return lead <= MaxLeadOfCache;
    // The distances mean something only when both variants have an omnifont answer. A smaller one
    // is better, and lets the rival be compared however far it is behind.
    const bool omnifontPrefersRival =
        (leader.flags & rival.flags).Has(VariantFlag::Omnifont) && leader.omnifont.distance > rival.omnifont.distance;
    return omnifontPrefersRival || lead <= MaxLead;
}

// The result must hold at least two variants, as one alone has no rival. Sorting covers the first
// three or five of them, or fewer if the result is shorter.
CStructDiffSorter::CStructDiffSorter(CRecResult& result, const CStructPatternSet& patterns,
                                     const CStructuralSubject& subject, std::string_view style,
                                     const std::optional<CStructuralSortHints>& hints)
    : result_(result),
      patterns_(patterns),
      subject_(subject),
      cell_(subject.image.GetMetricImage()),
      style_(style),
      isItalic_(style == "Italic"),
      hints_(hints),
      count_(std::min(CountVariantsToSort(cell_), result.GetCount()))
{
    VSK_ASSERT(!cell_.IsEmpty() && result.GetCount() > 1);
}

void CStructDiffSorter::Sort()
{
    // Taken before anything moves, because the variant that ends in front is to get the quality of
    // the one that began there.
    const int topQuality = result_.front().quality;
    // Margins from an earlier comparison would otherwise pass for results of this one.
    for (int index = 0; index < count_; ++index)
        result_[index].pairMargin = NoPairMargin;

    for (auto rival = result_.begin() + 1; rival != result_.begin() + count_; ++rival) {
        CRecVariant& leader = result_.front();
        const std::optional<int> score = IsPairComparable(leader, *rival) ? ComparePair(leader, *rival) : std::nullopt;
        // A score of zero leaves the leader in front. The margin goes to the loser, so the variant
        // in front has none.
        if (score && *score >= 0) {
            rival->pairMargin = *score;
        } else if (score) {
            leader.pairMargin = -*score;
            // Moves the winner to the front and shifts those before it back by one, in their old
            // order. If A beats B by 45 and C then beats A by 100, the order becomes C, A, B, with
            // margins of 100 for A and 45 for B.
            std::rotate(result_.begin(), rival, rival + 1);
        }
    }
    // Without any pattern for the pairs, the qualities stay untouched.
    if (analysis_)
        AdjustQualities(topQuality);
}

bool CStructDiffSorter::IsPairComparable(const CRecVariant& leader, const CRecVariant& rival) const
{
    if (!AreCloseEnoughToSort(leader, rival, isItalic_))
        return false;
    VSK_ASSERT(leader.grid != rival.grid);
    // Without hints, closeness is enough. With them, a rival that is the reference grapheme is
    // compared whatever the first-pass rules say.
    return !hints_ || rival.grid == hints_->referenceGrapheme || IsWorthFirstPass(leader, rival);
}

// The first pass leaves to the context what the context can settle.
bool CStructDiffSorter::IsWorthFirstPass(const CRecVariant& leader, const CRecVariant& rival) const
{
    const auto areBothIn = [&](const CGridSet& set) { return set.Has(leader.grid) && set.Has(rival.grid); };
    const auto isTAgainst = [&](const CGridSet& set) {
        return (leader.grid == "t"_grid && set.Has(rival.grid)) || (rival.grid == "t"_grid && set.Has(leader.grid));
    };
    // IsPairComparable comes here only when hints_ is set, so it is read without a test.
    const bool isLeaderConfirmed = leader.grid == hints_->referenceGrapheme;

    // This stands before the test for a cut letter, so such italic pairs are compared even then.
    // The leader's flags must be Merged and nothing else.
    if (isItalic_ && !isLeaderConfirmed && (leader.flags == VariantFlag::Merged || areBothIn("b h P F Y V"_grids)))
        return true;
    if (IsLetterCutThroughInk())
        return false;
    if ((isItalic_ && isTAgainst("l l1 I i f"_grids)) || areBothIn(Quotes()))
        return true;
    if (hints_->hasInnerGap && (areBothIn("H П И Ц N n Н, U u1"_grids) || areBothIn("m Ш Щ"_grids)))
        return true;
    if (!(leader.flags | rival.flags).Has(VariantFlag::Cache) && (areBothIn("f F"_grids) || areBothIn("j J"_grids)))
        return true;
    if (DifferInAccent(leader.grid, rival.grid))
        return true;
    // The tests since the one for a cut letter apply to a confirmed leader too. From here on it
    // keeps its place, unless the rival comes from the cache.
    if (isLeaderConfirmed && !rival.Has(VariantFlag::Cache))
        return false;
    if (!isItalic_ && (isTAgainst("f"_grids) || leader.grid == "l1"_grid))
        return true;
    // Both must be in the same set: a closing bracket and an opening one fail, as neither set
    // holds both.
    return areBothIn(TrailingSigns()) || areBothIn(LeadingSigns());
}

bool CStructDiffSorter::IsLetterCutThroughInk() const
{
    // With an x-height of 20, half is 10: a cell of height 18 and offset 20 passes, as 20 - 18 = 2
    // is within the half. One of height 8 is too low, and one of height 12 and offset 30 lies too
    // high, as 18 exceeds 10.
    const int half = cell_.xHeight / 2;
    return hints_->isCutThroughInk && cell_.Height() >= half && cell_.baseLineOffset >= half
           && cell_.baseLineOffset - cell_.Height() <= half;
}

// Two accents over one letter, or an accent against none on a cell that is tall enough to have one.
bool CStructDiffSorter::DifferInAccent(GridId leader, GridId rival) const
{
    const CGridAccentTable& accents = GetGridAccentTable();
    const GridId leaderBase = accents.GetBase(leader);
    const GridId rivalBase = accents.GetBase(rival);
    // A grapheme that is its own base has no accent.
    const bool isLeaderAccented = leaderBase != leader;
    const bool isRivalAccented = rivalBase != rival;
    const bool isSameLetter = leaderBase == rivalBase || ("U u1"_grids.Has(leaderBase) && "U u1"_grids.Has(rivalBase));
    // For one letter, two accented forms differ and two plain ones do not. One of each goes on to
    // the test of the height.
    if (!isSameLetter || isLeaderAccented == isRivalAccented)
        return isSameLetter && isLeaderAccented;
    // The cell must be higher than four thirds of the x-height: with an x-height of 30, a height
    // of 41 passes (123 > 120) and 40 does not. Sticks are left out.
    return accents[isLeaderAccented ? leader : rival].kind != AccentKind::Inseparable
           && 3 * cell_.Height() > 4 * cell_.xHeight && !StickLikeGrids().Has(leaderBase);
}

// Positive for the leader.
std::optional<int> CStructDiffSorter::ComparePair(CRecVariant& leader, CRecVariant& rival)
{
    // Patterns are looked up with the smaller grapheme first, and their score is positive for that
    // one. If the leader is the second, a score of 30 is returned as -30, which lets the rival
    // win.
    const bool isLeaderFirst = leader.grid < rival.grid;
    CRecVariant& first = isLeaderFirst ? leader : rival;
    CRecVariant& second = isLeaderFirst ? rival : leader;
    const CStructDiffPattern* const pattern = patterns_.Find(first.grid, second.grid);
    if (pattern == nullptr)
        return std::nullopt;
    if (!analysis_)
        analysis_.emplace(subject_, style_);
    // The context belongs to the one analysis of this sorter, so what it has worked out about the
    // cell can serve later pairs.
    CDiffFeaturesVector features(first, second, analysis_->Context());
    const std::optional<int> score = pattern->Evaluate(features);
    return score && !isLeaderFirst ? -*score : score;
}

void CStructDiffSorter::AdjustQualities(int topQuality)
{
    // Lowers a quality if need be but does not raise it. The variant before must have its final
    // place already, so the loops run from front to back.
    const auto keepBehind = [this](int index, int lag) {
        std::int16_t& quality = result_[index].quality;
        quality = static_cast<std::int16_t>(std::min<int>(quality, result_[index - 1].quality - lag));
    };
    for (int index = 1; index < count_; ++index) {
        const CRecVariant& variant = result_[index];
        // Margins of 10, 45 and 100 give lags of 1, 2 and 4, after division by 20 and the limits.
        // A variant without a margin lags by 4 if it had the higher quality and was passed,
        // otherwise by 1.
        if (variant.pairMargin != NoPairMargin)
            keepBehind(index, std::clamp(variant.pairMargin / ScorePerPoint, 1, MaxLeadByScore));
        else
            keepBehind(index, variant.quality > result_[index - 1].quality ? MaxLeadByScore : 1);
    }
    // If the old leader had 50 and the new one has 44, the sorted variants all rise by 6, which
    // keeps the gaps between them.
    const int raise = topQuality - result_.front().quality;
    for (int index = 0; index < count_; ++index)
        result_[index].quality = static_cast<std::int16_t>(result_[index].quality + raise);
    // The rest are not raised, but must still fall behind the sorted ones. This has to follow the
    // raise, or they would be pushed down further than needed.
    for (int index = count_; index < result_.GetCount(); ++index)
        keepBehind(index, 1);
}

} // namespace Kestrel
