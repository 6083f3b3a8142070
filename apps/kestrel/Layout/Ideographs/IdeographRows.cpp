#include "Layout/Ideographs/IdeographRows.h"

#include <algorithm>

namespace Kestrel {

namespace {

// In sizes of a character.
constexpr double MinPieceSide = 0.2;
constexpr double MaxPieceHeight = 4;
constexpr double MaxDashLength = 2.5;
constexpr double MaxWidth = 1.1;
constexpr double MaxGap = 0.75;  // more than a word space, and less than a gutter
constexpr double MaxPitch = 1.2; // from a full stop to the character behind it
constexpr double MaxFuriganaHeight = 0.65;
constexpr double MaxFuriganaDistance = 0.35;

bool MayBeOfCharacter(const CBlob& blob, int size)
{
    // A stripe that runs at a slant is as high as a line of text.
    const double thickness = std::min(double(blob.Height()), 3.0 * double(blob.ink) / blob.Width());
    const bool isRule = blob.Width() > std::max(MaxDashLength * size, 10 * thickness)
                        || blob.Height() > std::max(1.6 * size, 12.0 * blob.Width());
    return std::max(blob.Width(), blob.Height()) >= MinPieceSide * size && blob.Height() <= MaxPieceHeight * size
           && !isRule;
}

// A run of pieces that is still growing to the right.
struct CRun {
    CBlobList pieces;
    CRect box;
    int character = 0; // the left side of its last one

    // Where the next piece of its line stands at most. The white behind a full stop is a part of it.
    double Reach(int size) const
    {
        return std::max(box.right + MaxGap * std::max(size, box.Height() / 2), character + MaxPitch * size);
    }

    // The rows of its last few characters, so that it may follow a bent line.
    CRect Tail(int size) const
    {
        CRect tail;
        for (auto piece = pieces.rbegin();
             piece != pieces.rend() && (*piece)->box.left >= pieces.back()->box.left - 4 * size; ++piece)
            tail |= (*piece)->box;
        return tail;
    }
};

bool ShareBand(const CRect& first, const CRect& second)
{
    return 2 * Overlap(first.top, first.bottom, second.top, second.bottom) > std::min(first.Height(), second.Height());
}

// A short line may have no piece that reaches from its upper half into the lower. Those of a heading nearly touch, and
// its strokes are too long for a character of one of two lines.
bool AreHalvesOfRow(const CIdeographRow& row, const CChain& chain, int size)
{
    const CRect whole = row.box | chain.box;
    if (Overlap(row.box.left, row.box.right, chain.box.left, chain.box.right) <= 0 || whole.Height() > 2.5 * size)
        return false;
    const auto isLong = [&](const CBlob* piece) { return 5 * piece->Width() > 3 * whole.Height(); };
    const bool hasLongStroke = std::ranges::any_of(row.pieces, isLong) || std::ranges::any_of(chain.letters, isLong);
    const double gap = -Overlap(row.box.top, row.box.bottom, chain.box.top, chain.box.bottom);
    const bool nearlyTouch = 12.0 * gap < whole.Height();
    const bool isShort = whole.Width() < 5 * whole.Height();
    return whole.Height() <= 1.3 * size || (nearlyTouch && isShort && hasLongStroke);
}

bool IsFuriganaOf(const CIdeographRow& small, const CIdeographRow& row)
{
    const int height = row.box.Height();
    return small.box.Height() < MaxFuriganaHeight * height
           && row.box.top - small.box.bottom < MaxFuriganaDistance * height && small.box.left > row.box.left - height
           && small.box.right < row.box.right + height;
}

} // namespace

std::vector<CChain> LinkPieces(const CBlobList& pieces, int size)
{
    CBlobList sorted;
    std::ranges::copy_if(
        pieces, std::back_inserter(sorted), [&](const CBlob* piece) { return MayBeOfCharacter(*piece, size); });
    std::ranges::stable_sort(sorted, {}, [](const CBlob* piece) { return piece->box.left; });

    std::vector<CChain> chains;
    const auto close = [&](CRun& run) {
        chains.push_back({ std::move(run.pieces), run.box, run.box.top, run.box.bottom });
    };
    std::vector<CRun> open;
    for (const CBlob* piece : sorted) {
        CRun joined{ {}, piece->box, piece->box.left };
        std::erase_if(open, [&](CRun& run) {
            if (piece->box.left > run.Reach(size)) {
                close(run);
                return true;
            }
            if (Overlap(run.box.top, run.box.bottom, piece->box.top, piece->box.bottom) <= 0
                || !ShareBand(run.Tail(size), piece->box))
                return false;
            // A character that touches the one below it must not join their lines.
            if (!joined.pieces.empty()
                && (joined.Tail(size) | run.Tail(size)).Height() > 1.5 * std::max(size, piece->Height()))
                return false;
            if (joined.pieces.size() < run.pieces.size())
                joined.pieces.swap(run.pieces);
            joined.pieces.insert(joined.pieces.begin(), run.pieces.begin(), run.pieces.end());
            joined.box |= run.box;
            if (piece->box.right < run.character + MaxWidth * size)
                joined.character = std::min(joined.character, run.character);
            return true;
        });
        joined.pieces.push_back(piece);
        open.push_back(std::move(joined));
    }
    std::ranges::for_each(open, close);
    return chains;
}

std::vector<CIdeographRow> FindIdeographRows(const CBlobList& pieces, int size, bool hasFurigana)
{
    std::vector<CChain> chains = LinkPieces(pieces, size);
    std::ranges::stable_sort(chains, std::greater(), [](const CChain& chain) { return chain.box.Area(); });
    std::vector<CIdeographRow> rows;
    for (const CChain& chain : chains) {
        // The first chain of a row sets its band.
        const auto row = std::ranges::find_if(rows, [&](const CIdeographRow& other) {
            return ShareBand(other.box, chain.box) || AreHalvesOfRow(other, chain, size);
        });
        if (row == rows.end()) {
            rows.push_back({ chain.letters, chain.box });
        } else {
            row->box |= AreHalvesOfRow(*row, chain, size)
                            ? chain.box
                            : CRect(chain.box.left, row->box.top, chain.box.right, row->box.bottom);
            row->pieces.insert(row->pieces.end(), chain.letters.begin(), chain.letters.end());
        }
    }
    std::ranges::stable_sort(rows, {}, [](const CIdeographRow& row) { return row.box.top + row.box.bottom; });
    for (int index = int(rows.size()) - 1; hasFurigana && index > 0; --index) {
        if (IsFuriganaOf(rows[index - 1], rows[index])) {
            rows[index].furigana.insert(rows[index].furigana.end(), rows[index - 1].pieces.begin(),
                                        rows[index - 1].pieces.end());
            rows.erase(rows.begin() + index - 1);
        }
    }
    const auto isDirt = [&](const CIdeographRow& row) { return 5 * row.box.Height() < 2 * size; };
    std::erase_if(rows, isDirt);
    return rows;
}

} // namespace Kestrel
