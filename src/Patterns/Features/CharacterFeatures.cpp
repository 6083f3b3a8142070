/*
 * Turns a cell image into 73 small numbers for pattern matching. CalculateFeatures scans the
 * upright image for rows and the transposed one for columns, lets one band measurer write its
 * values straight into the array, and adds three measures of size and place on the line.
 * GetFeatures puts two caches in front of it, one in the cell and one per thread, keyed by the
 * pixels.
 */
#include "Patterns/Features/CharacterFeatures.h"

#include "Patterns/Features/BandMeasures.h"
#include "Patterns/Stores/RecentAnswers.h"

#include <algorithm>

namespace Kestrel {
namespace {

// The order of the bands in the feature vector.
enum Group { TopRows = 0, LeftColumns = 3, InnerColumns = 6, Diagonals = 8 };

void MeasureWholeCell(const CGraphemeImage& image, CCharacterFeatures& features)
{
    const int height = image.image.Height();
    // A low image is measured against fullHeight, not its own height, so that a dot does not pass
    // for a large square. With xHeight 28, fullHeight is 20, and a dot of 4 by 4 has the aspect 4
    // of 40 instead of 4 of 8.
    const int fullHeight = 5 * image.xHeight / 7;
    features[features.Aspect] = ToShare(image.image.Width(), 2 * std::max(fullHeight, height));
    // An image that stands on the base line gets one half; one that reaches xHeight or more below
    // it gets 0.
    features[features.Position] = ToShare(std::max(image.xHeight - GetHeightBelowBaseRow(image), 0), 2 * image.xHeight);
    features[features.Height] = height < fullHeight ? ToShare(height, fullHeight) : MaxFeatureValue;
}

} // namespace

CCharacterFeatures CalculateFeatures(const CGraphemeImage& image)
{
    CCharacterFeatures features{};
    constexpr int MeasureCount = CBandMeasurer::BasicMeasureCount;
    const auto at = [&](Group group, int band = 0) { return &features[(group + band) * MeasureCount]; };
    thread_local CBandMeasurer bands(MeasureCount);

    bands.Scan(image.image, image.frameWidth);
    const CInkTotals rows = bands.MeasureThreeBands(bands.Count() / 4, { at(TopRows), at(TopRows, 1), at(TopRows, 2) });

    // MeasureInnerBands is given no image and works on the columns scanned here, so it must come
    // before another scan. The diagonals need the totals of both scans.
    bands.Scan(image.transposedImage, image.frameHeight);
    const CInkTotals columns =
        bands.MeasureThreeBands(3 * bands.Count() / 8, { at(LeftColumns), at(LeftColumns, 1), at(LeftColumns, 2) });
    bands.MeasureInnerBands(columns, at(InnerColumns), at(InnerColumns, 1));

    bands.MeasureDiagonals(image, rows + columns, CBandMeasurer::Edges::Kept, at(Diagonals), at(Diagonals, 1));
    MeasureWholeCell(image, features);
    return features;
}

const CCharacterFeatures& GetFeatures(const CRecognizerImage& cell)
{
    return cell.Cached<CCharacterFeatures>([&] {
        // A letter that is printed again, to the pixel, has the same features.
        thread_local CRecentAnswers<CCharacterFeatures> recentFeatures;
        static const CPatternsIdentity noPatterns;
        const CGraphemeImage& image = cell.GetGraphemeImage();
        // The pixels alone do not settle the result: Position and Height also depend on the base
        // line and xHeight, so these numbers belong in the key.
        std::string key = std::string(BytesOf(image.image));
        for (const int measure :
             { image.image.Width(), image.frameWidth, image.frameHeight, image.baseLineOffset, image.xHeight })
            key.append(reinterpret_cast<const char*>(&measure), sizeof(measure));
        return recentFeatures.Get(
            noPatterns, key, [&](CCharacterFeatures& features) { features = CalculateFeatures(image); });
    });
}

void CalculateCjkGlobalFeatures(CCharacterFeatures& features, const CGraphemeImage& image)
{
    features[features.Aspect] = ToShare(image.image.Width(), 2 * image.image.Height());
    features[features.Position] = MaxFeatureValue / 2;
    features[features.Height] = MaxFeatureValue;
}

int GetHeightBelowBaseRow(const CGraphemeImage& image)
{
    return image.image.Height() - image.baseLineOffset;
}

CRLEImage BuildDiagonalBandImage(const CRLEImage& image)
{
    const int width = image.Width();
    const int height = image.Height();
    const int reach = std::max(width / 6, 1);
    const int stripWidth = 2 * reach + 1;

    // A run is copied at most twice, once for each strip, which bounds the room needed.
    CRLEImage bands(2 * stripWidth + 1, height, 2 * image.GetDataLength());
    CRLERun* output = bands.MutableRuns();
    const auto copyStrip = [&](const CRLERow& row, int centre, int left) {
        // Brings column centre to the middle of the strip. For a width of 24, reach is 4, and
        // centre 10 moves to column 4 of the first strip.
        const int shift = left + reach - centre;
        for (const CRLERun run : row) {
            const int start = std::max(run.start + shift, left);
            const int end = std::min(run.end + shift, left + stripWidth);
            if (start < end)
                *output++ = CRLERun(start, end);
        }
    };
    int y = 0;
    int column = 0; // where the main diagonal crosses the row
    for (const CRLERow& row : image.Rows()) {
        // The slope is kept in whole numbers. In an image 24 wide and 30 high, column is 0 in row
        // 0 and 23 in row 29, so the diagonal ends in the corner.
        while ((column + 1) * height + width / 2 < (y + 1) * width)
            ++column;
        copyStrip(row, column, 0);
        copyStrip(row, width - 1 - column, stripWidth + 1);
        *output++ = RLETerminator;
        ++y;
    }
    return bands;
}

} // namespace Kestrel
