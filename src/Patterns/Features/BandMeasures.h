// What the features of letters and of ideographs take from bands of an image's rows: the runs, the margins and the ink.
#pragma once

#include "Images/Cell/GraphemeImage.h"

#include <array>

namespace Kestrel {

struct CInkTotals {
    int64_t ink = 0;
    int64_t squares = 0; // of the run lengths

    CInkTotals operator+(const CInkTotals& other) const { return { ink + other.ink, squares + other.squares }; }
};

// From 0 to 30.
uint8_t ToShare(int64_t part, int64_t whole);

// Measures one image after another. Each band's measures are written to a group of bytes.
class CBandMeasurer {
public:
    // The further measure says how much the ink varies from row to row.
    static constexpr int BasicMeasureCount = 7;
    static constexpr int FullMeasureCount = 8;
    // What becomes of the margins of the first and the last row.
    enum class Edges { Cleared, Kept };

    explicit CBandMeasurer(int measureCount) : measureCount_(measureCount) {}

    // The margins are measured against the frame.
    void Scan(const CRLEImage& image, int frame, Edges edges = Edges::Cleared);
    int Count() const { return static_cast<int>(lines_.size()); }

    // Two outer bands of about `outerSize` rows and the band between them. Returns the ink of all three.
    CInkTotals MeasureThreeBands(int outerSize, const std::array<uint8_t*, 3>& groups) const;
    // The bands just before and just after the middle.
    void MeasureInnerBands(const CInkTotals& whole, uint8_t* firstGroup, uint8_t* secondGroup) const;
    // Scans the strips along the two diagonals. Their ink is measured against half of the given.
    void MeasureDiagonals(const CGraphemeImage& image, const CInkTotals& ink, Edges edges, uint8_t* firstGroup,
                          uint8_t* secondGroup);

private:
    struct CScanLine {
        int lead = 0;  // white before the first run
        int trail = 0; // white after the last
        int runs = 0;
        int ink = 0;
        int squares = 0;
    };
    // Rows [first, end), and the number of frames that their summed margins are divided by.
    struct CBand {
        int first = 0;
        int end = 0;
        int marginRows = 1;
    };

    int measureCount_;
    std::vector<CScanLine> lines_;
    int width_ = 0;
    int frame_ = 0;

    void Smooth(int CScanLine::*field);
    uint8_t SumJumps(const CBand& band, int CScanLine::*margin) const;
    uint8_t SumInkVariation(const CBand& band) const;
    // All but the shares of ink, which depend on the other bands.
    CInkTotals Measure(const CBand& band, uint8_t* group) const;
    CBand GetOnlyBand() const { return { 0, Count(), Count() - 2 }; }
};

} // namespace Kestrel
