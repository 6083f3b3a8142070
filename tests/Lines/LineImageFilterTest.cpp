/*
 * Checks that cleaning a line image removes rules and remains of neighbouring lines while the
 * letters stay pixel for pixel, and that edge smoothing acts only on jagged strokes. Each filter
 * test adds marks to the same three stems, describes the surroundings in info and compares the
 * result with the picture it expects.
 */
#include "Lines/Filter/LineImageFilter.h"
#include "Lines/Filter/EdgeSmoothing.h"
#include "Support/Images/Picture.h"
#include "Support/Lines/TestLines.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

// A line whose letters are three stems on the base line 40.
class LineImageFilter : public testing::Test {
protected:
    LineImageFilter()
    {
        static_cast<CBlockLineInfo&>(info) = { .baseLine = 40, .meanLine = 20, .bottom = 60, .extentRight = 200 };
    }

    static CRLEImage With(std::vector<CRect> extras)
    {
        extras.insert(extras.end(), { { 40, 20, 44, 40 }, { 60, 10, 64, 40 }, { 150, 20, 154, 40 } });
        return PictureOfRects(200, 60, extras);
    }
    CRLEImage Clean(const CRLEImage& image) const { return CLineImageFilter(image, info, 300).Image(); }

    CDefaultParams params;
    CLineImageInfo info;
};

TEST_F(LineImageFilter, ErasesRulesButNotTheLettersTakenForThem)
{
    // The second range encloses the stem at 60-64, whose flag keeps it from being erased. The rule
    // at the left end also takes the mark at 5-12 beyond it.
    info.verticalSeparators = { { 18, 25, 3, false, CLineSeparator::Position::LeftEnd },
                                { 58, 66, 4, true },
                                { 98, 105, 3 } };
    EXPECT_EQ(Clean(With({ { 5, 20, 12, 40 }, { 20, 0, 23, 60 }, { 100, 0, 103, 60 } })), With({}));
}

TEST_F(LineImageFilter, CutsOffARuleBelowTheText)
{
    const CRLEImage image = With({ { 0, 44, 200, 47 }, { 90, 44, 95, 58 } });
    info.lowerIntrusion = { 0, 42, 200, 49 };
    EXPECT_EQ(Clean(image), With({}));
}

TEST_F(LineImageFilter, DropsTheDescendersOfTheLineAboveAndKeepsDots)
{
    info.previousLine = { -5, 20 };
    const CRect dot(40, 12, 44, 16);
    EXPECT_EQ(Clean(With({ dot, { 100, 0, 110, 5 } })), With({ dot }));
}

TEST(EdgeSmoothing, PlanesJaggedStrokesOnly)
{
    const auto stem = [](int bumpSpacing) {
        return PictureWhere(20, 50, [=](int x, int y) {
            // A bump widens its row by 1 column on the left and 2 on the right. With a spacing of
            // 60 only row 2 of the 50 has one.
            const int bump = y % bumpSpacing == 2;
            return x >= 5 - bump && x < 12 + 2 * bump;
        });
    };
    EXPECT_EQ(SmoothEdges(stem(4), 30), PictureOfRects(20, 50, { { 5, 0, 12, 50 } }));
    EXPECT_EQ(SmoothEdges(stem(60), 30), stem(60));
    EXPECT_EQ(SmoothEdges(stem(4), 20), stem(4));
}

} // namespace
} // namespace Kestrel
