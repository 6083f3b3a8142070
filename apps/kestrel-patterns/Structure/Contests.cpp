/*
 * Makes the contests that structural patterns are trained on: a cell with two readings, one of
 * them right. One kind comes from reading the sample letters without structure and keeping close
 * rivals; the other is printed on purpose, as one letter or as two side by side. In both kinds the
 * line is sometimes misjudged. The work runs in parallel, but each number has its own random
 * generator and its own slot for results, so the outcome does not depend on the order of the
 * threads. GroupByPair then gathers the contests by their two graphemes.
 */
#include "Structure/Contests.h"

#include "Parallel.h"
#include "Patterns/Structural/LinearDivisions.h"
#include "Patterns/Structural/StructDiffSorter.h"
#include "Recognizers/Omnifont/OmnifontCharRecognizer.h"
#include "Samples/Impression.h"

#include <cmath>

namespace Kestrel {
namespace {

constexpr int SortedVariants = 3;
// The chance that a contest is kept halves with every so many points between its variants.
constexpr int HalvingLead = 5;

// A pattern has the last word, so it must not trust the line more than a real page allows. In x-heights.
constexpr float MisjudgedLineShare = 0.4F;
constexpr float BaseLineError = 0.3F;
constexpr float LineHeightError = 0.25F;

// For each sample of a grapheme of frequency 1.
constexpr float DivisionSamples = 0.6F;
// The one letter is the commoner reading.
constexpr float WholeLetterShare = 0.65F;
constexpr CInterval DivisionGap{ -0.06F, 0.16F };
constexpr CInterval NoCuts{ -100, 100 };

CContest MakeContest(CMetricImage cell, const CRecVariant& right, const CRecVariant& wrong, int face)
{
    // The lower grapheme number goes first, whoever is right, so that both outcomes fall under one
    // pair. With 20 right and 12 wrong, 12 is first and isFirstRight is false.
    const bool isFirstRight = right.grid < wrong.grid;
    return { std::move(cell), isFirstRight ? right : wrong, isFirstRight ? wrong : right, isFirstRight, face };
}

CContestsByPair GroupByPair(std::vector<std::vector<CContest>> byCell)
{
    CContestsByPair byPair;
    for (std::vector<CContest>& contests : byCell) {
        // The exchange empties the cell's list, so its memory is released cell by cell while the
        // map grows.
        for (CContest& contest : std::exchange(contests, {})) {
            const CCompactPatIdPair pair{ { static_cast<int16_t>(contest.first.grid) },
                                          { static_cast<int16_t>(contest.second.grid) } };
            byPair[pair].push_back(std::move(contest));
        }
    }
    return byPair;
}

void MisjudgeLine(CMetricImage& cell, CRandom& random)
{
    if (!random.Chance(MisjudgedLineShare))
        return;
    // At an x-height of 40 the base line moves by up to 12 either way and the height by up to 10.
    // The base line goes first, as its error is a share of the x-height before that changes.
    const auto error = [&](float most) { return std::lround(cell.xHeight * random.Peaked(-most, most)); };
    cell.baseLineOffset += error(BaseLineError);
    cell.xHeight += error(LineHeightError);
}

// The variants as the sorter would get them.
CRecResult ReadWithoutStructure(const CMetricImage& cell, const CGridSet& alphabet, const CRecognizerStores& stores,
                                TextTypes textType)
{
    using enum RecognizerMode;
    const CCellRequest request{ .mode = { Omnifont, SmallPunctuation, DifferencePatterns, Contour, Raster,
                                          RasterGeometry, OmnifontGeometry, RasterSubstitutions },
                                .textType = textType,
                                .alphabet = &alphabet,
                                .stores = stores };
    const CRecognizerImage image(cell);
    CRecResult result;
    CRecVariant reference;
    COmnifontCharRecognizer recognizer(image, request, result, reference);
    recognizer.CompleteResult();
    recognizer.Recognize();
    return result;
}

// Sets the leader against the second and third variants, and considers a pair only if one of the
// two is right and they are close. A lead of 0 to 4 is then kept every time, 5 to 9 one time in 2,
// and 12 one time in 4, since 12 / 5 gives 2 and 1 << 2 is 4.
std::vector<CContest> ListContests(const CLabelledCell& cell, const CRecResult& result, bool isItalic, CRandom& random)
{
    std::vector<CContest> contests;
    for (int index = 1; index < std::min(result.GetCount(), SortedVariants); ++index) {
        const CRecVariant& leader = result.front();
        const CRecVariant& rival = result[index];
        if ((leader.grid != cell.grid && rival.grid != cell.grid) || !AreCloseEnoughToSort(leader, rival, isItalic))
            continue;
        // Who is right has no say in what is kept, so the odds among the kept ones stay true.
        if (random.Below(1 << (leader.quality - rival.quality) / HalvingLead) == 0) {
            contests.push_back(leader.grid == cell.grid ? MakeContest(cell.image, leader, rival, cell.face)
                                                        : MakeContest(cell.image, rival, leader, cell.face));
        }
    }
    return contests;
}

// Null when the face does not draw the grapheme.
const CGlyph* DrawGlyphOfFace(const CShape& shape, int face, CRandom& random)
{
    // The loop below draws until the face matches, so for a face without a glyph it would never
    // end.
    if (!shape.faceShares.contains(face))
        return nullptr;
    for (;;)
        if (const CGlyph* const glyph = shape.glyphs.Draw(random); glyph->face == face)
            return glyph;
}

std::vector<CContest> MakeDivisionContest(const CSampleSource& source, const CLinearDivision& division, CRandom random)
{
    // The left part decides the face, and the other two glyphs must come from it as well, so that
    // the one letter and the two differ in shape and not in typeface. If the face lacks either,
    // there is no contest.
    const CGlyph& left = *source.Shapes().at(division.left).glyphs.Draw(random);
    const CGlyph* const right = DrawGlyphOfFace(source.Shapes().at(division.right), left.face, random);
    const CGlyph* const whole = DrawGlyphOfFace(source.Shapes().at(division.whole), left.face, random);
    if (right == nullptr || whole == nullptr)
        return {};

    CImpression impression(source.Set().print, random);
    const bool isWhole = random.Chance(WholeLetterShare);
    impression.Set(isWhole ? *whole : left);
    if (!isWhole)
        impression.Set(*right, random.Uniform(DivisionGap));
    CMetricImage cell = impression.Cut(NoCuts, NoCuts);
    if (cell.IsEmpty())
        return {};
    MisjudgeLine(cell, random);
    const CRecVariant one(division.mergeOfWhole);
    const CRecVariant two(division.mergeOfParts);
    return { MakeContest(std::move(cell), isWhole ? one : two, isWhole ? two : one, left.face) };
}

} // namespace

CContestsByPair FindContests(const CSampleSource& source, const CRecognizerStores& stores, TextTypes textType)
{
    const CGridSet alphabet = source.ListGraphemes();
    std::vector<std::vector<CContest>> byCell(source.GetLetterCount());
    ParallelFor(byCell.size(), 256, [&](size_t number) {
        CLabelledCell cell = source.MakeCell(number);
        CRandom random(MixBits(source.Set().seed), number);
        // Misjudged before the reading, so that the recognizer and the stored contest go by the
        // same line.
        MisjudgeLine(cell.image, random);
        byCell[number] = ListContests(cell, ReadWithoutStructure(cell.image, alphabet, stores, textType),
                                      textType.Has(TextType::Italic), random);
    });
    return GroupByPair(std::move(byCell));
}

CContestsByPair MakeDivisionContests(const CSampleSource& source)
{
    const auto isDrawn = [&](GridId grid) { return source.Shapes().contains(grid); };
    std::vector<CLinearDivision> divisions;
    // All three must be drawn, because MakeDivisionContest looks up each of them with at().
    for (const CLinearDivision& division : GetLinearDivisions())
        if (isDrawn(division.left) && isDrawn(division.right) && isDrawn(division.whole))
            divisions.push_back(division);

    // With 100 samples and 7 divisions there are 60 * 7 = 420 numbers, and the remainder below
    // deals 60 to each division. Without divisions the list is empty and no remainder is taken.
    std::vector<std::vector<CContest>> byCell(divisions.size() * std::lround(DivisionSamples * source.Set().samples));
    ParallelFor(byCell.size(), 256, [&](size_t number) {
        byCell[number] =
            MakeDivisionContest(source, divisions[number % divisions.size()], CRandom(~source.Set().seed, number));
    });
    return GroupByPair(std::move(byCell));
}

} // namespace Kestrel
