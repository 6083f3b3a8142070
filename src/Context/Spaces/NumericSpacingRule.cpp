/*
 * Votes for or against spaces around the digits of a line, judging by the size and pitch of the
 * digits themselves. Apply turns the gaps into symbols, so that symbol i stands between gaps i and
 * i + 1, and picks out runs that begin and end with a digit. VoteOnRun measures a run and has the
 * gaps inside it and at both its ends voted on. Several tests may vote on the same gap, even in
 * opposite directions, and the outcome is not decided here.
 */
#include "Context/Spaces/NumericSpacingRule.h"

#include "Context/Models/CharacterSets.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Lines/Graph/ImageSplitter.h"

#include <cmath>
#include <numeric>

namespace Kestrel {

namespace {

constexpr int Vote = 50;

// What stands between two gaps.
struct CSymbol {
    char16_t character = Unicode::UnknownSymbol;
    CRect box;
    // No space was suspected after it.
    bool isTight = false;

    bool IsDigit() const { return Kestrel::IsDigit(character); }
    // The ink of a one says little about its place.
    bool IsWideDigit() const { return IsDigit() && character != u'1'; }
};

CSymbol SymbolBetween(const CSpaceGap& before, const CSpaceGap& after)
{
    // An empty symbol is returned where the gaps do not enclose one and the same letter, so that
    // the numbering of symbols keeps in step with that of the gaps.
    if (before.right.word == nullptr || before.right.word != after.left.word || before.right.index != after.left.index)
        return {};
    const CLetter& letter = before.right.Letter();
    const CSpaceMarks& space = letter.cell->EndCut().space;
    CSymbol symbol{ .box = letter.cell->Box(),
                    .isTight = !letter.cell->EndCut().IsFinal() && !space.isPossible && !space.isSure };
    // A digit needs better quality than other signs. Below the limit the character stays unknown,
    // but its box is still used for measuring.
    const int minQuality = IsDigit(letter.Character()) ? 45 : 30;
    if (letter.Quality() >= minQuality && !symbol.box.IsEmpty()
        && !before.right.Reading().Has(ReadingFlag::OldStyleDigits))
        symbol.character = letter.Character();
    return symbol;
}

int CentreDistance(const CSymbol& left, const CSymbol& right)
{
    // Boxes from 10 to 20 and from 40 to 50 give (90 - 30) / 2 = 30. Boxes in the wrong order give
    // 0.
    return std::max((right.box.left + right.box.right - left.box.left - left.box.right) / 2, 0);
}

int Mean(std::span<const int> values)
{
    return values.empty() ? 0 : Vsk::RoundDivide(std::accumulate(values.begin(), values.end(), 0), std::ssize(values));
}

double Deviation(std::span<const int> values)
{
    if (values.empty())
        return 0;
    const double mean = std::accumulate(values.begin(), values.end(), 0.0) / values.size();
    const double meanSquare = std::inner_product(values.begin(), values.end(), values.begin(), 0.0) / values.size();
    return std::sqrt(std::max(meanSquare - mean * mean, 0.0));
}

// The distances fall into those within groups of digits and those across spaces; the pitch is the mean of the first.
std::optional<int> FindPitch(std::vector<int> distances, int digitWidth)
{
    // Expects at least one distance, since the largest is read below. VoteOnRun sees to it that
    // there are two.
    std::ranges::sort(distances);
    const std::span<const int> all = distances;
    const auto countBelow = [&](int limit) { return std::ranges::lower_bound(all, limit) - all.begin(); };
    int split = digitWidth;
    std::optional<double> leastSpread;
    // The range goes one past the largest distance, so that leaving them undivided is tried too.
    for (int candidate = digitWidth; candidate <= all.back() + 1; ++candidate) {
        // Only values that do not occur can divide, so distances such as 21, 22 and 23 stay in one
        // group.
        if (std::ranges::binary_search(all, candidate))
            continue;
        const double spread =
            Deviation(all.first(countBelow(candidate))) + Deviation(all.subspan(countBelow(candidate)));
        // Among equal spreads the smallest split wins. For digits 20 wide and distances 22, 22,
        // 23, 40 and 41, that is 24, and the pitch becomes 22.
        if (!leastSpread || spread < *leastSpread) {
            leastSpread = spread;
            split = candidate;
        }
    }
    const int pitch = Mean(all.first(countBelow(split)));
    // The split must lie below one and three quarter digit widths, so up to 34 for a width of 20.
    // If no distance lies below it the mean is 0, which is rejected as narrower than a digit.
    return 20 * split < 35 * digitWidth && pitch >= digitWidth ? std::optional(pitch) : std::nullopt;
}

// On the gap between symbols `index` and `index + 1`.
void VoteOnGap(std::span<const CSymbol> symbols, int index, int digitWidth, std::optional<int> pitch,
               CSpacingVotes& votes)
{
    const CSymbol& left = symbols[index];
    const CSymbol& right = symbols[index + 1];
    if ((!left.IsDigit() && !right.IsDigit()) || left.box.IsEmpty() || right.box.IsEmpty())
        return;
    const int gap = index + 1;
    const int blank = right.box.left - left.box.right;
    // For digits 20 wide, a blank of 17 or more suggests a space, provided both symbols are at
    // least 10 wide. Beside a thin sign such as a comma, wide white is normal.
    if (!left.isTight && 20 * blank > 16 * digitWidth
        && 20 * std::min(left.box.Width(), right.box.Width()) > 9 * digitWidth)
        votes.VoteSpace(gap, Vote);
    // For digits 20 wide, this is a blank of 5 or less, overlaps included.
    if (40 * blank < 12 * digitWidth)
        votes.VoteNoSpace(gap, Vote);
    if (!pitch)
        return;
    // At a pitch of 22, centres up to 26 apart belong to neighbouring digits.
    if (left.IsDigit() && right.IsDigit() && 20 * CentreDistance(left, right) < 24 * *pitch)
        votes.VoteNoSpace(gap, Vote);
    // Looks at the groups of three symbols that contain this gap, the outer two being digits. At a
    // pitch of 22, outer centres more than 55 apart leave room for a space, but not on which side
    // of the middle symbol, so both its gaps get the vote.
    for (int first = std::max(index - 1, 0); first <= index && first + 2 < std::ssize(symbols); ++first)
        if (symbols[first].IsWideDigit() && symbols[first + 2].IsWideDigit()
            && 20 * CentreDistance(symbols[first], symbols[first + 2]) > 50 * *pitch)
            votes.VoteSpace(gap, Vote);
}

void VoteOnRun(std::span<const CSymbol> symbols, int start, int end, CSpacingVotes& votes)
{
    std::vector<int> widths;
    std::vector<int> distances;
    for (int i = start; i < end; ++i) {
        if (!symbols[i].IsWideDigit())
            continue;
        widths.push_back(symbols[i].box.Width());
        if (i > start && symbols[i - 1].IsWideDigit())
            distances.push_back(CentreDistance(symbols[i - 1], symbols[i]));
    }
    // A single distance cannot show a pitch, so such a run gets no votes.
    if (distances.size() < 2)
        return;
    const int digitWidth = Mean(widths);
    const std::optional<int> pitch = FindPitch(std::move(distances), digitWidth);
    // Starts one symbol early to take in the gap before the run, and its last step takes in the
    // gap after it. The upper bound keeps a right neighbour within the list.
    for (int i = std::max(start - 1, 0); i < std::min<int>(end, symbols.size() - 1); ++i)
        VoteOnGap(symbols, i, digitWidth, pitch, votes);
}

} // namespace

void CNumericSpacingRule::Apply(CSpacingVotes& votes) const
{
    std::vector<CSymbol> symbols;
    for (size_t i = 1; i < votes.Gaps().size(); ++i)
        symbols.push_back(SymbolBetween(votes.Gaps()[i - 1], votes.Gaps()[i]));

    const auto continuesNumber = [](const CSymbol& symbol) {
        return symbol.IsDigit() || CharacterSets::NumberPunctuation().Has(symbol.character);
    };
    auto end = symbols.begin();
    for (auto start = end; (start = std::ranges::find_if(end, symbols.end(), &CSymbol::IsDigit)) != symbols.end();) {
        // The end of the search is never placed before its start, so a digit that is the last
        // symbol still forms a run of its own.
        end = std::find_if_not(start + 1, std::max(start + 1, symbols.end() - 1), continuesNumber);
        // Punctuation after the last digit does not belong to the number: "12," is cut back to
        // "12". The digit at the start stops this at the latest, so the outer loop moves on.
        while (!end[-1].IsDigit())
            --end;
        VoteOnRun(symbols, start - symbols.begin(), end - symbols.begin(), votes);
    }
}

} // namespace Kestrel
