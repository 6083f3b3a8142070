// One raster template: a signed weight for every pixel of a stretched cell. The weights of a row are kept as running
// sums, so a black run of any length is scored with two bytes.
#pragma once

#include "Graphemes/Results/PatId.h"
#include "Images/Cell/StretchedImage.h"

namespace Kestrel {

struct CRasterShape {
    static constexpr int MaxSide = 32;
    // Of a record, before its rows.
    static constexpr int HeadSize = 15;

    int rows = 14;
    int columns = 14;
    Vsk::CFlags<StretchFlag> stretching = StretchFlag::LimitAspect;
    // Bit r: after row r a record holds the sum at or below which the template can no longer match.
    uint32_t thresholdRows = 0xAAAAAAA8;
    // A template at this distance or farther gives no variant.
    int distanceLimit = 400;

    CStretchKey GetStretchKey() const { return { rows, columns, stretching }; }
    int GetRecordSize() const;

    static CRasterShape Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;

    // Calls visit(row, offset of the row's sums, offset of its threshold if it has one) for the rows of a record, and
    // returns the offset after them.
    template <class Visit>
    int ForEachRow(Visit visit) const
    {
        int offset = HeadSize;
        for (int row = 0; row < rows; ++row) {
            const int sums = offset;
            offset += columns + 1;
            std::optional<int> threshold;
            if ((thresholdRows >> row & 1) != 0) {
                threshold = offset + offset % 2;
                offset = *threshold + static_cast<int>(sizeof(int16_t));
            }
            visit(row, sums, threshold);
        }
        return offset;
    }
};

// A view of a record in the form that the file has.
class CRasterPattern {
public:
    // From a perfect match, 0, over 1000 for no likeness to twice that for the negative image.
    static constexpr int NeutralDistance = 1000;

    explicit CRasterPattern(const uint8_t* record) : record_(record) {}

    const uint8_t* Data() const { return record_; }
    CPatId GetId() const;
    uint8_t GetAttribute() const;
    // What turns the summed weight of a cell's black pixels into a distance: (base - factor * sum) >> ScaleBits.
    struct CScale {
        static constexpr int ScaleBits = 20;
        uint32_t base = 0;
        uint32_t factor = 0;

        int GetDistance(int sum) const
        {
            return static_cast<int32_t>(base - factor * static_cast<uint32_t>(sum)) >> ScaleBits;
        }
    };
    CScale GetScale() const;
    // From 0 to twice the neutral one, even for a template whose scale is so steep that CScale would wrap around.
    int GetDistance(int sum) const;
    // The weights row by row.
    std::vector<int> GetWeights(const CRasterShape& shape) const;

    // The running sums of each row must span no more than a byte.
    static std::vector<uint8_t> MakeRecord(const CRasterShape& shape, const CPatId& id, std::span<const int> weights,
                                           uint8_t attribute);

private:
    const uint8_t* record_;
};

} // namespace Kestrel
