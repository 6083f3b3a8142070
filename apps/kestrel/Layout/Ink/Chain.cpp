/*
 * Gathers blobs into chains in one pass from left to right. LinkLetters offers each letter to the
 * chains still near enough, RateLink scores its fit with their body rows, and MeasureBody renews
 * those rows after each link. Chains hold pointers into the caller's blobs, which must outlive
 * them. Alignment and IsRowOfLumps then judge a chain as a whole.
 */
#include "Layout/Ink/Chain.h"

#include "Layout/Median.h"

#include <optional>

namespace Kestrel {

namespace {

constexpr size_t LettersToFollow = 7;
constexpr double MaxHeightRatio = 2.3; // a bracket beside an x

void MeasureBody(CChain& chain, std::span<const CBlob* const> letters)
{
    // Both medians lean inwards, away from ascenders and descenders.
    chain.bodyTop = Median(
        letters, [](const CBlob* letter) { return letter->box.top; });
    chain.bodyBottom = -Median(letters, [](const CBlob* letter) { return -letter->box.bottom; });
    // Scattered letters can put the median bottom at or above the median top. At least one row
    // keeps the limits measured in body heights above zero.
    chain.bodyBottom = std::max(chain.bodyBottom, chain.bodyTop + 1);
}

std::optional<double> RateLink(const CChain& chain, const CBlob& letter)
{
    const int lower = std::min(chain.BodyHeight(), letter.Height());
    const int higher = std::max(chain.BodyHeight(), letter.Height());
    const double shared = Overlap(chain.bodyTop, chain.bodyBottom, letter.box.top, letter.box.bottom);
    // Beside a body of 20 rows, a letter of 10 must share 5.5 of them, and one of 47 is too high.
    if (shared < 0.55 * lower || higher > MaxHeightRatio * lower)
        return std::nullopt;
    // An established chain must not lose its letters to one that a stray mark has just begun.
    return shared / higher + 0.1 * std::min(chain.Count(), 5);
}

} // namespace

// Bottoms at 100, 100, 104 and 100 with a body of 20 allow 2 rows of difference, which gives 0.75.
// A lone letter gives 0.
double CChain::Alignment() const
{
    const int tolerance = std::max(1, BodyHeight() / 10);
    int aligned = 0;
    for (int index = 0; index < Count(); ++index) {
        for (const int other : { index - 1, index + 1, index - 2, index + 2 }) {
            if (other >= 0 && other < Count()
                && std::abs(letters[other]->box.bottom - letters[index]->box.bottom) <= tolerance) {
                ++aligned;
                break;
            }
        }
    }
    return double(aligned) / Count();
}

bool CChain::IsRowOfLumps() const
{
    // A rating of five dots may follow a word of two letters.
    constexpr double MaxLumpsPerLetter = 2.5;
    const auto lumps = std::ranges::count_if(letters, [](const CBlob* letter) { return IsLump(*letter); });
    return double(lumps) > MaxLumpsPerLetter * double(Count() - lumps);
}

CChain Mirrored(CChain chain)
{
    chain.box = chain.box.Shifted(-chain.box.right - chain.box.left, 0);
    return chain;
}

std::vector<CChain> LinkLetters(CBlobList letters, double maxGap)
{
    std::ranges::stable_sort(letters, {}, [](const CBlob* letter) { return letter->box.left; });
    std::vector<CChain> chains;
    std::vector<size_t> open;
    for (const CBlob* letter : letters) {
        // Closed for good: later letters start no further left, so the gap cannot shrink.
        std::erase_if(open, [&](size_t index) {
            return letter->box.left - chains[index].box.right > maxGap * chains[index].BodyHeight();
        });
        size_t best = chains.size();
        double bestRating = 0;
        for (const size_t index : open) {
            if (const double rating = RateLink(chains[index], *letter).value_or(0); rating > bestRating) {
                best = index;
                bestRating = rating;
            }
        }
        if (best == chains.size()) {
            // The index that emplace_back is about to fill.
            open.push_back(best);
            chains.emplace_back();
        }
        CChain& chain = chains[best];
        chain.letters.push_back(letter);
        chain.box |= letter->box;
        MeasureBody(chain, std::span(chain.letters).last(std::min(LettersToFollow, chain.letters.size())));
    }
    // Linking used only the latest letters; the final body counts them all.
    for (CChain& chain : chains)
        MeasureBody(chain, chain.letters);
    return chains;
}

} // namespace Kestrel
