// Leptonica has the same, with a pass over the picture for each row and column of the rectangle. Here each pass doubles
// what a pixel stands for.
#include "Layout/Picture/Opening.h"

#include <algorithm>

namespace Kestrel {

namespace {

constexpr int WordBits = 32;

class CBits {
public:
    explicit CBits(const CPix& bilevel)
        : words_(pixGetData(bilevel.get())), wordsInRow_(pixGetWpl(bilevel.get())), height_(HeightOf(bilevel))
    {
    }

    // Leaves black what has black at the distance to its right too.
    void AndRight(int distance)
    {
        const int shift = distance % WordBits;
        for (int y = 0; y < height_; ++y) {
            l_uint32* const row = Row(y);
            const int whole = std::min(distance / WordBits, wordsInRow_);
            const int last = wordsInRow_ - whole - 1;
            for (int x = 0; x < last; ++x)
                row[x] &= l_uint32((uint64_t{ row[x + whole] } << WordBits | row[x + whole + 1]) >> (WordBits - shift));
            if (last >= 0)
                row[last] &= row[wordsInRow_ - 1] << shift;
            std::fill(row + last + 1, row + wordsInRow_, 0);
        }
    }

    // Blackens what has black at the distance to its left.
    void OrLeft(int distance)
    {
        const int whole = distance / WordBits;
        const int shift = distance % WordBits;
        for (int y = 0; y < height_; ++y) {
            l_uint32* const row = Row(y);
            for (int x = wordsInRow_ - 1; x > whole; --x)
                row[x] |= l_uint32((uint64_t{ row[x - whole - 1] } << WordBits | row[x - whole]) >> shift);
            if (whole < wordsInRow_)
                row[whole] |= row[0] >> shift;
        }
    }

    void AndBelow(int distance)
    {
        for (int y = 0; y < height_; ++y)
            for (int x = 0; x < wordsInRow_; ++x)
                Row(y)[x] &= y + distance < height_ ? Row(y + distance)[x] : 0;
    }

    void OrAbove(int distance)
    {
        for (int y = height_ - 1; y >= distance; --y)
            for (int x = 0; x < wordsInRow_; ++x)
                Row(y)[x] |= Row(y - distance)[x];
    }

private:
    l_uint32* Row(int y) const { return words_ + size_t(y) * wordsInRow_; }

    l_uint32* words_;
    int wordsInRow_;
    int height_;
};

// The distances that make one pixel stand for a run of the length.
template <class Step>
void Double(int length, Step step)
{
    for (int reach = 1; reach < length;) {
        const int distance = std::min(reach, length - reach);
        step(distance);
        reach += distance;
    }
}

} // namespace

CPix Open(const CPix& bilevel, int width, int height)
{
    CPix opened = Own(pixCopy(nullptr, bilevel.get()));
    pixSetPadBits(opened.get(), 0);
    CBits bits(opened);
    Double(
        height, [&](int distance) { bits.AndBelow(distance); });
    Double(
        width, [&](int distance) { bits.AndRight(distance); });
    Double(
        width, [&](int distance) { bits.OrLeft(distance); });
    Double(height, [&](int distance) { bits.OrAbove(distance); });
    return opened;
}

} // namespace Kestrel
