/*
 * Compares the morphological filters with a slow reference that looks at single pixels, and checks
 * which filter is chosen for a damaged line of print. The reference searches the element for a
 * pixel of the opposite colour; its opening is its erosion passed on to its dilation. The selector
 * tests print artificial letters with one kind of damage each, and then pass the erosion so chosen
 * on to the refitting of its size.
 */
#include "Lines/Filter/FilterSelector.h"
#include "Support/Images/Picture.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using enum FilterElement;
using enum FilterOperation;

// The element covers the offsets 0 to size inclusive, so size 2 means three pixels. The arms of
// the cross meet at size / 2 rounded down: on row and column 0 at size 1, and on row and column 1
// at sizes 2 and 3.
bool IsInElement(FilterElement element, int size, int x, int y)
{
    switch (element) {
    case Horizontal:
        return y == 0;
    case Vertical:
        return x == 0;
    case Cross:
        return x == size / 2 || y == size / 2;
    default:
        return true;
    }
}

// Erosion makes the picture smaller by size and dilation makes it larger, in the directions in
// which the element extends. The two search to opposite sides of the pixel, so an erosion followed
// by a dilation restores both the size and the place of the picture.
CRLEImage FilterPixelByPixel(const CRLEImage& image, FilterElement element, int size, bool erodes)
{
    const std::vector<std::string> rows = RowsOf(image);
    const int sign = erodes ? 1 : -1;
    const auto hasOpposite = [&](int x, int y) {
        for (int dy = 0; dy <= size; ++dy) {
            for (int dx = 0; dx <= size; ++dx) {
                const CPoint pixel{ x + sign * dx, y + sign * dy };
                // Pixels outside the picture count as white. The bounds test has to come first, as
                // it guards the indexing.
                const bool isBlack = image.Rect().Contains(pixel) && rows[pixel.y][pixel.x] == '#';
                if (IsInElement(element, size, dx, dy) && isBlack != erodes)
                    return true;
            }
        }
        return false;
    };
    return PictureWhere(image.Width() - (element == Vertical ? 0 : sign * size),
                        image.Height() - (element == Horizontal ? 0 : sign * size),
                        [&](int x, int y) { return hasOpposite(x, y) != erodes; });
}

TEST(MorphologicalFilter, AgreesWithThePixelByPixelVersion)
{
    for (const FilterElement element : { Horizontal, Vertical, Square, Cross }) {
        for (int size = 1; size <= 3; ++size) {
            const CRLEImage image = RandomPicture(40, 30, size);
            const CRLEImage eroded = FilterPixelByPixel(image, element, size, true);
            EXPECT_EQ((CMorphologicalFilter{ Erosion, element, size }.Apply(image)), eroded);
            EXPECT_EQ((CMorphologicalFilter{ Opening, element, size }.Apply(image)),
                      FilterPixelByPixel(eroded, element, size, false));
            if (element != Square) {
                EXPECT_EQ((CMorphologicalFilter{ Dilation, element, size }.Apply(image)),
                          FilterPixelByPixel(image, element, size, false));
            }
        }
    }
    // A cross of size 2 needs three columns and the picture has two, so the erosion leaves a width
    // of 0 and the opening has to be null.
    EXPECT_TRUE((CMorphologicalFilter{ Opening, Cross, 2 }.Apply(Picture({ "##", "##", "##" })).IsNull()));
}

TEST(MorphologicalFilter, ClosingRoundsOnlyThickStrokes)
{
    const auto close = [](const CRLEImage& image) {
        return RowsOf(CMorphologicalFilter{ Closing, Horizontal, 1 }.Apply(image.Pad(1, 1, 1, 1)));
    };
    // Gaps of one pixel are filled in both pictures. Strokes of four pixels keep their length,
    // while those of five come back as three, one pixel shorter at each end.
    EXPECT_THAT(close(Picture({ "#.##", "##.#" })), testing::ElementsAre("......", ".####.", ".####.", "......"));
    EXPECT_THAT(close(Picture({ "#.###", "###.#" })), testing::ElementsAre(".......", "..###..", "..###..", "......."));
}

// Thirty letters, 20 pixels high, of the given shape.
template <class IsBlack>
CRLEImage Print(IsBlack isBlack)
{
    // The predicate gets y from -10 to 29, not just the letter's own rows 0 to 19.
    return PictureWhere(30 * 24, 40, [&](int x, int y) { return isBlack(x % 24, y - 10); });
}

bool IsStem(int x, int y, int left, int width)
{
    return x >= left && x < left + width && y >= 0 && y < 20;
}

TEST(FilterSelector, NamesTheRemedyForEachKindOfDamage)
{
    const auto isLetter = [](int x, int y) { return IsStem(x, y, 4, 4); };
    EXPECT_EQ(ChooseFilter(Print(isLetter), 20).state, FilterState::NoFilter);
    EXPECT_EQ(ChooseFilter(CRLEImage::Blank(50, 40), 20).state, FilterState::NoFilter);

    // The specks are four pixels wide but one high, at y = -8, 0, 8, 16 and 24, so the upright arm
    // of a size 2 cross, three pixels high, fits into none of them.
    const CRLEImage speckled = Print([&](int x, int y) { return isLetter(x, y) || (x >= 14 && x < 18 && y % 8 == 0); });
    EXPECT_EQ(ChooseFilter(speckled, 20), (CFilterChoice{ FilterState::First, { Opening, Cross, 2 } }));

    const CRLEImage porous = Print([](int x, int y) { return IsStem(x, y, 4, 5) && !(x == 6 && y % 5 == 2); });
    EXPECT_EQ(ChooseFilter(porous, 20).filter, (CMorphologicalFilter{ Closing, Cross, 2 }));

    const CRLEImage blotted = Print([](int x, int y) { return IsStem(x, y, 1, 21) && y < 14; });
    const CFilterChoice erosion = ChooseFilter(blotted, 20);
    EXPECT_EQ(erosion, (CFilterChoice{ FilterState::First, { Erosion, Cross, 3 } }));

    // Strokes too thin to be eroded first cast doubt on the choice, and then end it.
    const CFilterChoice refitted = RefitFilterSize(erosion, Print(isLetter), 20);
    EXPECT_EQ(refitted, (CFilterChoice{ FilterState::OnDoubt, { Erosion, Cross, 1 } }));
    EXPECT_FALSE(RefitFilterSize(refitted, Print(isLetter), 20).HasFilter());
}

} // namespace
} // namespace Kestrel
