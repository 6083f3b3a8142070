/*
 * Turns run-length images into a bare Group 4 bit stream and back. Each row is coded by its colour
 * changes relative to the row above, and the first row relative to a white one. Encoder and
 * decoder step through a row with the same position and colour, so a change to how one side treats
 * the pass, vertical or horizontal mode needs its counterpart in the other. The bit writer and
 * reader do the packing below them.
 */
#include "Images/Bases/Group4.h"

#include "Images/Bases/Group4Codes.h"
#include "Images/Rle/RowWriter.h"

#include <bit>
#include <cstdlib>

namespace Kestrel {

namespace {

using namespace Group4;

// The position before the first pixel of a row, which counts as white.
constexpr int RowStart = -1;

// For faults in the stream, which is data. Wrong arguments from the caller go to VSK_ASSERT
// instead.
void RequireSound(bool isSound)
{
    Vsk::Check(isSound, ERR_KS_IMP_DECOMPRESSION_ERROR);
}

// The columns at which a row changes its colour. Every change that it lacks lies at its width.
class CChanges {
public:
    explicit CChanges(int width) : width_(width) { Assign(EmptyRLERow); }

    void Assign(const CRLERun* row)
    {
        columns_.clear();
        for (; !row->IsTerminator(); ++row) {
            columns_.push_back(row->start);
            columns_.push_back(row->end);
        }
        // Three copies, because After may stop at the first, step on by one to match the colour,
        // and read one more behind that.
        columns_.insert(columns_.end(), 3, width_);
        next_ = 0;
    }

    // The first change away from the colour after the position, and the change after it. Positions must not decrease.
    std::pair<int, int> After(int position, bool isBlack)
    {
        // Ends at the first added width at the latest, since callers pass only positions below the
        // width. next_ is kept between calls, so a whole row costs one pass over its columns.
        while (columns_[next_] <= position)
            ++next_;
        // Even entries begin black runs and odd ones end them, so an entry of the wrong kind is
        // skipped. A run from 3 to 7 in a width of 10 gives 3, 7, 10, 10, 10: after position 3,
        // black gets 7 and 10, white gets 10 and 10.
        const std::size_t change = next_ + ((next_ % 2 == 1) != isBlack);
        return { columns_[change], columns_[change + 1] };
    }

private:
    int width_;
    std::vector<int> columns_;
    std::size_t next_ = 0;
};

class CBitWriter {
public:
    void Write(CCode code)
    {
        pending_ = pending_ << code.length | code.bits;
        // At most seven bits wait between calls. Bits already sent stay above them in pending_,
        // where the cast to a byte drops them.
        for (pendingBits_ += code.length; pendingBits_ >= 8; pendingBits_ -= 8)
            bytes_.push_back(static_cast<std::uint8_t>(pending_ >> (pendingBits_ - 8)));
    }

    void WriteRun(int length, bool isBlack)
    {
        while (length >= MakeUpUnit) {
            const int units = std::min(length, LongestMakeUp) / MakeUpUnit;
            // Entries below MakeUpUnit are plain lengths, and entry MakeUpUnit - 1 + n stands for
            // n units. With a unit of 64, a run of 200 becomes entry 66 for 192 and then entry 8.
            Write(RunCodes[isBlack][MakeUpUnit - 1 + units]);
            length -= units * MakeUpUnit;
        }
        // Written even when nothing is left, because the reader ends a run only at an entry below
        // MakeUpUnit.
        Write(RunCodes[isBlack][length]);
    }

    std::vector<std::uint8_t> Finish() &&
    {
        // Pushes out a byte that has been begun and adds none otherwise: 3 waiting bits become 10
        // and one byte leaves, while 0 become 7 and stay behind.
        Write({ .bits = 0, .length = 7 });
        return std::move(bytes_);
    }

private:
    std::vector<std::uint8_t> bytes_;
    std::uint32_t pending_ = 0;
    int pendingBits_ = 0;
};

class CBitReader {
public:
    explicit CBitReader(std::span<const std::uint8_t> bytes) : bytes_(bytes) {}

    // Returns the index of the code.
    template <std::size_t Size>
    int Read(const std::array<CDecoded, Size>& table)
    {
        // Unread bits lie at the top of the window with zeros below them, and a byte is added as
        // long as a whole one fits.
        for (; windowBits_ <= WindowSize - 8 && !bytes_.empty(); windowBits_ += 8) {
            window_ |= std::uint64_t(bytes_.front()) << (WindowSize - 8 - windowBits_);
            bytes_ = bytes_.subspan(1);
        }
        // Size must be a power of two, as its logarithm is the number of leading bits that choose
        // the entry.
        const CDecoded code = table[window_ >> (WindowSize - std::countr_zero(Size))];
        // The second test refuses a code that was completed with the zeros that follow the last
        // byte.
        RequireSound(code.length != 0 && code.length <= windowBits_);
        window_ <<= code.length;
        windowBits_ -= code.length;
        return code.index;
    }

    // Returns where the run ends.
    int ReadRun(int start, bool isBlack, int width)
    {
        for (int end = start;;) {
            const int index = Read(RunDecodingTables[isBlack]);
            end += index < MakeUpUnit ? index : (index - MakeUpUnit + 1) * MakeUpUnit;
            // Tested after every part, so that a long chain of make-up codes is stopped before the
            // sum can overflow.
            RequireSound(end <= width);
            if (index < MakeUpUnit)
                return end;
        }
    }

private:
    static constexpr int WindowSize = 64;

    std::span<const std::uint8_t> bytes_;
    std::uint64_t window_ = 0;
    int windowBits_ = 0;
};

void EncodeRow(CChanges& row, CChanges& above, int width, CBitWriter& writer)
{
    bool isBlack = false;
    for (int position = RowStart; position < width;) {
        const auto [change, nextChange] = row.After(position, isBlack);
        const auto [changeAbove, nextChangeAbove] = above.After(position, isBlack);
        if (nextChangeAbove < change) {
            writer.Write(ModeCodes[PassMode]);
            position = nextChangeAbove;
        } else if (std::abs(change - changeAbove) <= MaxVerticalOffset) {
            writer.Write(ModeCodes[change - changeAbove + MaxVerticalOffset]);
            position = change;
            isBlack = !isBlack;
        } else {
            writer.Write(ModeCodes[HorizontalMode]);
            // The first run is counted from column 0, although the position is still -1 there.
            writer.WriteRun(change - std::max(position, 0), isBlack);
            writer.WriteRun(nextChange - change, !isBlack);
            position = nextChange;
        }
    }
}

void DecodeRow(CBitReader& reader, CChanges& above, int width, CRLERun* row)
{
    CRowWriter writer(row);
    int position = RowStart;
    const auto paintTo = [&](int end, bool isBlack) {
        if (isBlack)
            writer.Add(position, end);
        position = end;
    };
    for (bool isBlack = false; position < width;) {
        const int mode = reader.Read(ModeDecodingTable);
        if (mode == HorizontalMode) {
            paintTo(reader.ReadRun(std::max(position, 0), isBlack, width), isBlack);
            // Has to be a statement of its own: the run starts at the position that the first
            // paintTo has just moved.
            paintTo(reader.ReadRun(position, !isBlack, width), !isBlack);
        } else if (mode == PassMode) {
            paintTo(above.After(position, isBlack).second, isBlack);
        } else {
            const int change = above.After(position, isBlack).first + mode - MaxVerticalOffset;
            // An offset to the left can lead back to the position or before it, which would paint
            // a run backwards or keep the row from advancing.
            RequireSound(change > position && change <= width);
            paintTo(change, isBlack);
            isBlack = !isBlack;
        }
    }
    writer.EndRow();
}

} // namespace

std::vector<std::uint8_t> EncodeGroup4(const CRLEImage& image)
{
    CBitWriter writer;
    CChanges own(image.Width());
    CChanges above(image.Width());
    for (const CRLERow& row : image.Rows()) {
        own.Assign(row.data());
        EncodeRow(own, above, image.Width(), writer);
        above.Assign(row.data());
    }
    return std::move(writer).Finish();
}

CRLEImage DecodeGroup4(std::span<const std::uint8_t> stream, int width, int height)
{
    CheckRLEImageSize(width, height);
    VSK_ASSERT(width >= 1 && height >= 1);
    // Pairs of empty runs use up bits without moving on, so the image alone does not limit what is
    // read. For 10 by 2 pixels at most (40 + 4) * 2 = 88 bytes are looked at.
    const std::size_t longestStream = (4 * std::size_t(width) + 4) * height;
    CBitReader reader(stream.first(std::min(stream.size(), longestStream)));
    CChanges above(width);
    CRLEImageBuilder image(width);
    std::vector<CRLERun> row(MaxRLERowCells(width));
    while (image.Height() < height) {
        DecodeRow(reader, above, width, row.data());
        above.Assign(row.data());
        image.AddRows(row.data());
    }
    return image.Build();
}

} // namespace Kestrel
