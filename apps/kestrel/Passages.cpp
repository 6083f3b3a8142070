/*
 * Cuts a block into bands of lines by how much of their text can be trusted, so that the doubtful
 * ones can be read in another script. GroupLines judges the lines and gathers neighbours of one
 * kind, and FindPassages stretches these groups until they cover the block without gaps.
 */
#include "Passages.h"

#include "Trust.h"

#include <algorithm>

namespace Kestrel {

namespace {

std::vector<CPassage> GroupLines(const CPageLayout& layout, size_t index)
{
    constexpr int MinLength = 5; // in heights of the line
    constexpr double MaxTrustedShare = 0.5;
    const CPageBlock& block = layout.Blocks()[index];
    std::vector<CPassage> passages;
    bool isTold = false; // by a line that is long enough
    for (size_t line = 0; line < block.lines.size(); ++line) {
        const CCharacterCounts counts = CountCharacters(block.text.lines[line]);
        const CRect place = layout.ToPicture(index, block.lines[line].Rect() & block.area.GetRect());
        const bool isLong = place.Width() >= MinLength * place.Height();
        // A long line with 20 of 40 characters trusted is strange, one with 21 is not. A long line
        // with nothing read is strange too.
        const bool isStrange = isLong && counts.trusted <= MaxTrustedShare * counts.read;
        // Short lines join the passage before them. Those at the top of the block wait for the
        // first long line, which decides for them.
        if (passages.empty() || (isTold && isLong && isStrange != passages.back().isStrange))
            passages.push_back({ place, isStrange });
        passages.back().isStrange |= isStrange;
        isTold |= isLong;
        passages.back().place |= place;
    }
    return passages;
}

// As columns do, and the lines of cells.
bool StandBesideOneAnother(std::span<const CPassage> passages)
{
    const auto middleOf = [](const CPassage& passage) { return (passage.place.top + passage.place.bottom) / 2; };
    // After a passage from 100 to 140, one from 118 to 160 stands beside it, as 118 is above the
    // middle at 120. One from 130 to 170 does not.
    const auto isBeside = [&](const CPassage& passage, const CPassage& next) {
        return middleOf(next) <= passage.place.bottom || next.place.top <= middleOf(passage);
    };
    return std::ranges::adjacent_find(passages, isBeside) != passages.end();
}

} // namespace

std::vector<CPassage> FindPassages(const CPageLayout& layout, size_t index)
{
    std::vector<CPassage> passages = GroupLines(layout, index);
    if (std::ranges::none_of(passages, &CPassage::isStrange))
        return {};
    const CPageBlock& block = layout.Blocks()[index];
    const CRect whole = layout.ToPicture(index, block.area.GetRect());
    // Cuts run straight across the block, so they would go through vertical lines or neighbouring
    // columns.
    if (block.flags.Has(BlockFlag::Vertical) || StandBesideOneAnother(passages))
        return { { whole, true } };
    for (size_t passage = 0; passage < passages.size(); ++passage) {
        CRect& place = passages[passage].place;
        const int end =
            passage + 1 < passages.size() ? (place.bottom + passages[passage + 1].place.top) / 2 : whole.bottom;
        // Passages ending at 300 and starting at 320 meet at 310. The next one starts at the
        // bottom already set here, so the order of the loop matters.
        place = { whole.left, passage > 0 ? passages[passage - 1].place.bottom : whole.top, whole.right, end };
    }
    return passages;
}

} // namespace Kestrel
