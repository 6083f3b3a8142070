/*
 * Reads and writes the pieces that several kinds of pattern file share: counted lists of curve
 * points, padded headers, version checks and closing texts. A confidence curve is stored through
 * the same point functions that serve other lists, and adds its own rules about the points when it
 * is read.
 */
#include "Patterns/Stores/StandardPatternsFile.h"

#include "Graphemes/Results/CellQuality.h"
#include "Patterns/Stores/FileMaker.h"
#include "Platform/Vsk/Strings.h"

namespace Kestrel {

CConfidenceCurve CConfidenceCurve::Read(Vsk::CArchive& archive)
{
    std::vector<CCurvePoint> points = ReadCurvePoints(archive);
    // Interpolation needs at least one segment, hence two points.
    archive.Require(points.size() >= 2);
    // An imaginary point before the first: it makes the loop demand a first x of 0 or more and a
    // first y no better than Perfect.
    CCurvePoint previous{ -1, CellQuality::Perfect };
    for (const CCurvePoint& point : points) {
        // The x must rise strictly, so points at 0, 50 and 50 fail at the third, while y may stay
        // level or fall.
        archive.Require(point.x > previous.x && point.y >= INT16_MIN && point.y <= previous.y);
        previous = point;
    }
    return CConfidenceCurve(std::move(points));
}

void CConfidenceCurve::Write(Vsk::CArchive& archive) const
{
    WriteCurvePoints(archive, points_);
}

std::vector<CCurvePoint> ReadCurvePoints(Vsk::CArchive& archive)
{
    std::vector<CCurvePoint> points(archive.ReadCount(2 * sizeof(int32_t)));
    // Inside braces the two reads happen from left to right, so x is taken before y, as
    // WriteCurvePoints puts them.
    for (CCurvePoint& point : points)
        point = { archive.Read<int32_t>(), archive.Read<int32_t>() };
    return points;
}

void WriteCurvePoints(Vsk::CArchive& archive, std::span<const CCurvePoint> points)
{
    archive.Write<int32_t>(static_cast<int32_t>(points.size()));
    for (const CCurvePoint& point : points) {
        archive.Write<int32_t>(point.x);
        archive.Write<int32_t>(point.y);
    }
}

void SkipCountedRecords(Vsk::CArchive& archive, size_t recordSize)
{
    archive.ReadBytes(archive.ReadCount(recordSize) * recordSize);
}

void WriteHeader(Vsk::CArchive& archive, int wordCount, std::initializer_list<int32_t> words)
{
    std::vector<int32_t> header = words;
    // Words that were not given become zero; a list longer than wordCount would lose its tail.
    header.resize(wordCount);
    archive.WriteArray<int32_t>(header);
}

void RequireVersion(const Vsk::CArchive& archive, bool isKnown)
{
    Vsk::Check(isKnown, Vsk::ERR_BAD_ARCHIVE_VERSION, archive.Name());
}

void WriteBanner(Vsk::CArchive& archive, std::string_view title, std::string_view plea)
{
    // The views are copied into strings because %s needs a terminating null, which a view need not
    // have.
    archive.WriteString(Vsk::Format("\r\n\r\n%s. %s\r\n%s build version %s\r\n", std::string(title).c_str(),
                                    std::string(plea).c_str(), FileMaker.product, FileMaker.version));
}

void WriteStandardBanner(Vsk::CArchive& archive)
{
    WriteBanner(archive, "Standard patterns file");
}

} // namespace Kestrel
