// Connected pieces by their runs, which takes a fraction of the time of filling them pixel by pixel.
#include "Layout/Ink/Blob.h"

#include <bit>

namespace Kestrel {

namespace {

constexpr int WordBits = 32;

// Covers the pixels [start, end) of a row. Links are indices, as the vector moves its runs when it
// grows.
struct CRun {
    int y = 0;
    int start = 0;
    int end = 0;
    // An earlier run of the same piece, or itself for the first.
    int link = 0;
};

// An edge is a pixel unlike its left neighbour; for the first bit of a word, that is the last
// pixel of the word before, carried in isInRun. Black pixels 3 to 5 give edges at 3 and 6.
void AddRunsOfRow(const CPix& bilevel, int y, std::vector<CRun>& runs)
{
    const l_uint32* const row = pixGetData(bilevel.get()) + size_t(y) * pixGetWpl(bilevel.get());
    const int width = WidthOf(bilevel);
    bool isInRun = false;
    for (int left = 0; left < width; left += WordBits) {
        const l_uint32 word = row[left / WordBits];
        for (l_uint32 edges = word ^ (word >> 1 | l_uint32{ isInRun } << (WordBits - 1)); edges != 0;) {
            const int bit = std::countl_zero(edges);
            // Bits past the width are padding. A run still open here keeps the width as its end.
            if (left + bit >= width)
                return;
            edges ^= l_uint32{ 1 } << (WordBits - 1 - bit);
            if (isInRun)
                runs.back().end = left + bit;
            else
                runs.push_back({ y, left + bit, width, int(runs.size()) });
            isInRun = !isInRun;
        }
    }
}

// Halves the path on its way, so that later searches are shorter.
int FindFirstRun(std::vector<CRun>& runs, int run)
{
    while (runs[run].link != run)
        run = runs[run].link = runs[runs[run].link].link;
    return run;
}

// Pixels that touch at a corner are connected.
std::vector<CRun> LinkRuns(const CPix& bilevel)
{
    std::vector<CRun> runs;
    for (int y = 0, above = 0; y < HeightOf(bilevel); ++y) {
        const int rowStart = int(runs.size());
        AddRunsOfRow(bilevel, y, runs);
        for (int run = rowStart; run < std::ssize(runs) && above < rowStart;) {
            // Ends are exclusive, so equality means a shared corner: 3 to 6 touches 6 to 8.
            if (runs[above].start <= runs[run].end && runs[run].start <= runs[above].end) {
                const int one = FindFirstRun(runs, above);
                const int other = FindFirstRun(runs, run);
                // Links must point backwards, since FindBlobs resolves them in one pass.
                runs[std::max(one, other)].link = std::min(one, other);
            }
            // Whichever ends first can touch nothing further along the other row.
            ++(runs[above].end < runs[run].end ? above : run);
        }
        above = rowStart;
    }
    return runs;
}

// Needs start < end. Pixels 30 to 35 set the last two bits of one word and the first three of the
// next. No shift reaches 32, which would be undefined.
void Fill(l_uint32* row, int start, int end)
{
    for (int word = start / WordBits; word * WordBits < end; ++word) {
        const int first = std::max(start - word * WordBits, 0);
        const int last = std::min(end - word * WordBits, WordBits);
        row[word] |= (UINT32_MAX >> first) & (UINT32_MAX << (WordBits - last));
    }
}

} // namespace

std::vector<CBlob> FindBlobs(const CPix& bilevel)
{
    const std::vector<CRun> runs = LinkRuns(bilevel);
    std::vector<CBlob> blobs;
    std::vector<int> blobOfRun(runs.size());
    for (int index = 0; index < std::ssize(runs); ++index) {
        const CRun& run = runs[index];
        // The linked run came earlier, so its blob is already known.
        blobOfRun[index] = run.link == index ? int(blobs.size()) : blobOfRun[run.link];
        CBlob& blob = run.link == index ? blobs.emplace_back() : blobs[blobOfRun[index]];
        blob.box |= CRect(run.start, run.y, run.end, run.y + 1);
        blob.ink += run.end - run.start;
    }
    // Images wait until the boxes have stopped growing.
    for (CBlob& blob : blobs) {
        blob.scanBox = blob.box;
        blob.pixels = Own(pixCreate(blob.Width(), blob.Height(), 1));
    }
    for (size_t index = 0; index < runs.size(); ++index) {
        const CRun& run = runs[index];
        const CBlob& blob = blobs[blobOfRun[index]];
        l_uint32* const row =
            pixGetData(blob.pixels.get()) + size_t(run.y - blob.box.top) * pixGetWpl(blob.pixels.get());
        // Only sets bits, so holes and other pieces inside the box stay white.
        Fill(row, run.start - blob.box.left, run.end - blob.box.left);
    }
    return blobs;
}

} // namespace Kestrel
