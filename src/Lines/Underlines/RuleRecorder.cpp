/*
 * Turns the bands that an underline remover erased into weighted underlines and strike-throughs of
 * a text line. Each band is placed against the base line and the x-height and loses the segments
 * that no found candidate accounts for. The candidates, the flags of the line and the thickness
 * and length of the segments then decide whether rules outside the letters are recorded at all.
 * What remains is shifted by the left edge of the line, and the underlines are finally either
 * spread over the gaps of the line or rid of stray pieces.
 */
#include "Lines/Underlines/RuleRecorder.h"

#include <algorithm>
#include <numeric>

namespace Kestrel {

namespace {

enum class RulePlace { BelowText, AtBaseLine, InText, AboveText };

struct CPlacedRule {
    RulePlace place;
    std::vector<CErasedSegment> segments;
};

// Keeps the segments that were a found line and little else: a guessed continuation takes bits of letters too.
CPlacedRule Classify(const CRemovedUnderline& removed, const CRuleCandidates& candidates, const CLine& line)
{
    const CRect& band = removed.band;
    std::vector<CErasedSegment> segments = removed.segments;
    // A segment stays if it meets a candidate and its mean height is less than twice that of the
    // candidate. Against 300 pixels over 100 columns, a segment 20 columns wide stays with an
    // amount of 119 and goes with 120. Without candidates every segment goes.
    std::erase_if(segments, [&](const CErasedSegment& segment) {
        return std::ranges::none_of(candidates, [&](const CRuleCandidate& candidate) {
            return candidate.rect.Intersects({ segment.left, band.top, segment.right, band.bottom })
                   && std::int64_t{ 2 } * candidate.pixels * segment.Width()
                          > std::int64_t{ segment.amount } * candidate.rect.Width();
        });
    });
    int thickness = 0;
    for (const CErasedSegment& segment : segments)
        thickness = std::max(thickness, Vsk::CeilDivide(segment.amount, segment.Width()));

    const int base = line.Params().baseLine;
    const int h = line.XHeight();
    // With the base line at 100 and an x-height of 35, a band is below the text if its top is at
    // row 110 or further down, at the base line from row 93, and in the text if it at least
    // reaches down to row 72. A low band also needs the remaining ink to end above it, or else it
    // falls through to the base line case.
    if (band.top >= base + 2 * h / 7 && line.Image().GetBlackBounds().bottom < band.bottom - thickness)
        return { RulePlace::BelowText, segments };
    if (band.top >= base - h / 5)
        return { RulePlace::AtBaseLine, segments };
    return { band.bottom >= base - 4 * h / 5 ? RulePlace::InText : RulePlace::AboveText, segments };
}

// A hairline under all of the text is the line of a form that was filled in, not an underline.
bool IsFormLine(std::span<const CPlacedRule> rules, const CLine& line, Vsk::rational strokeWidth)
{
    int length = 0;
    for (const auto& [place, segments] : rules) {
        for (const CErasedSegment& segment : segments) {
            const Vsk::rational thickness(segment.amount, segment.Width());
            // Thickness rules out a form line just for these two places, but the segments of the
            // other places still add to the length.
            if ((place == RulePlace::BelowText && 10 * thickness > line.XHeight())
                || (place == RulePlace::AtBaseLine && 3 * thickness > strokeWidth))
                return false;
            length += segment.Width();
        }
    }
    return 4 * length > 3 * line.Image().Width();
}

// A short piece far from its neighbours is a serif or a scratch.
void DropScraps(std::vector<CErasedRule>& rules, int minLength)
{
    const auto isScrap = [&](size_t index) {
        const auto isFarFrom = [&](const CErasedRule& other) {
            const int gap = std::max(other.left - rules[index].right, rules[index].left - other.right);
            // The limit depends on the length of the neighbour, so a long piece can hold a short
            // one but hardly the reverse.
            return gap > std::min(other.Length() / 4, minLength / 2);
        };
        return rules[index].Length() < minLength && (index == 0 || isFarFrom(rules[index - 1]))
               && (index + 1 == rules.size() || isFarFrom(rules[index + 1]));
    };
    // Going backwards keeps the indexes that are still to be visited valid after an erasure.
    for (size_t index = rules.size(); index-- > 0;)
        if (isScrap(index))
            rules.erase(rules.begin() + static_cast<std::ptrdiff_t>(index));
    // The last piece may owe its place to a neighbour that went after it was judged. With a
    // minimum of 60, lengths of 50 and 8 and a gap of 10, the second stays because 10 is within 50
    // / 4, then the first goes because 10 exceeds 8 / 4.
    if (rules.size() == 1 && isScrap(0))
        rules.clear();
}

// The border under the last line of a block underlines no letter, but when it is whole it still fills the gaps.
std::vector<CErasedRule> SpreadOverGaps(const std::vector<CErasedRule>& border, const CLine& line)
{
    int length = 0;
    std::int64_t weight = 0;
    for (const CErasedRule& rule : border) {
        length += rule.Length();
        weight += rule.weight;
    }
    const auto getWidth = [](const CGap& gap) { return std::max(gap.end - gap.start, 0); };
    const int gapWidths = std::transform_reduce(line.Gaps().begin(), line.Gaps().end(), 0, std::plus(), getWidth);

    std::vector<CErasedRule> spread;
    if (10 * length <= 9 * line.Image().Width())
        return spread;
    for (const CGap& gap : line.Gaps()) {
        if (getWidth(gap) > 0) {
            // The weight is shared by width: 900 over gaps of 10 and 20 gives 300 and 600. The sum
            // of widths cannot be zero here, as this gap is part of it.
            InsertWeightedInterval(spread, { line.Params().left + gap.start, line.Params().left + gap.end,
                                             static_cast<int>(weight * getWidth(gap) / gapWidths) });
        }
    }
    return spread;
}

} // namespace

CErasedRules RecordErasedRules(const CUnderlineRemover& remover, const CLine& line, Vsk::rational strokeWidth)
{
    std::vector<CPlacedRule> rules;
    for (const CRemovedUnderline& removed : remover.RemovedBands())
        rules.push_back(Classify(removed, remover.Candidates(), line));

    const CLineParams& params = line.Params();
    const int height = line.Image().Height();
    const bool isBlockBorder =
        params.flags.Has(LineFlag::LastInBlock)
        && std::ranges::any_of(
            remover.Candidates(), [&](const CRuleCandidate& rule) { return rule.rect.bottom >= height; });
    const auto endsAboveBottom = [&](const CRemovedUnderline& removed) { return removed.band.bottom < height; };
    // When this is set, nothing but strike-throughs is recorded, and SpreadOverGaps then gets an
    // empty list and returns one.
    const bool isThin = isBlockBorder ? params.flags.Has(LineFlag::InvertedImage)
                                            || std::ranges::any_of(remover.RemovedBands(), endsAboveBottom)
                                      : IsFormLine(rules, line, strokeWidth);

    CErasedRules erased;
    for (const auto& [place, segments] : rules) {
        if (place == RulePlace::AboveText || (place != RulePlace::InText && isThin))
            continue;
        auto& list = place == RulePlace::InText ? erased.strikeThroughs : erased.underlines;
        for (const CErasedSegment& segment : segments)
            InsertWeightedInterval(list, { params.left + segment.left, params.left + segment.right, segment.amount });
    }
    if (isBlockBorder)
        erased.underlines = SpreadOverGaps(erased.underlines, line);
    else
        DropScraps(erased.underlines, std::min(2 * line.Image().Width() / 3, 3 * line.XHeight()));
    return erased;
}

} // namespace Kestrel
