// Whole numbers: their arithmetic, and whatever is counted or scored.
#include "Images/Cell/CellProbes.h"
#include "Images/Contours/MultipleContourParts.h"
#include "Images/Contours/PartProfile.h"
#include "Images/Strokes/StickRelations.h"
#include "Script/Library/BindForCell.h"
#include "Script/Library/Families.h"
#include "Script/Library/Library.h"
#include "Script/Objects/DiffFeaturesVector.h"
#include "Script/Objects/StructFirstLevelDecision.h"

namespace Kestrel::Qel {

namespace {

template <class Operation>
Integer Calculate(Integer a, Integer b)
{
    // Widening the first operand makes the operation run in 64 bits, where even the product of two
    // 32-bit values fits. Wrap then keeps the low 32 bits: 65536 times 65536 gives 0, and
    // 2147483647 plus 1 gives -2147483648. This depends on operations such as std::plus<>, which
    // take their type from the operands; std::plus<int> would overflow first.
    return Wrap(Operation()(std::int64_t{ a }, b));
}

// The turn belongs to the row, not to the script's operands: code 25 counts one way round and code
// 26 the other.
template <Turn turn>
Integer NotchCount(const CSingleContourPart& part, Direction direction, Length depth)
{
    return CountNotches(part, direction, depth, turn);
}

Integer Crossings(const CConnectedContour& contour, Line line)
{
    return CountLineCrossings(*contour.GetContour(), line);
}

// The size is compared by the contour itself, among its children. Scripts reach this directly
// through code 30, and through CountHoles without a size.
Integer CountHolesLargerThan(const CConnectedContour& contour, Length size)
{
    return contour.GetContour()->CountChildrenLargerThan(size);
}

// Uses the same test with a limit of zero, so the two forms of HoleCount cannot drift apart.
Integer CountHoles(const CConnectedContour& contour)
{
    return CountHolesLargerThan(contour, Number(0));
}

// Passes the area on with whatever sign it has, although the row is called just "Area". A script
// that needs the magnitude has to apply Abs.
Integer SignedArea(const CConnectedContour& contour)
{
    return contour.GetContour()->GetArea();
}

// That of the letters of the line, even when the image is empty by now. Scripts may divide by it.
Integer MetricHeight(const CRecognizerImage& image)
{
    // A height of 0 becomes 1, while a height of 20 stays 20.
    return std::max(image.XHeight(), 1);
}

template <auto Compare>
Integer CompareVariants(const CDiffFeaturesVector& pair)
{
    // Calls the chosen comparison on the pair's own context. The first variant goes in first, so
    // exchanging the two could change what the score means.
    return (pair.GetContext().*Compare)(pair.GetFirstVariant(), pair.GetSecondVariant());
}

Integer CountNames(const CStructPatternsProbableGraphemes& graphemes)
{
    return static_cast<int>(graphemes.GetNames().size());
}

using Context = CCalligraphAnalyzerContext;

// Codes 6 to 11 are left out here because BindMinAndMax fills them when the rows are joined. Abs
// of -2147483648 gives the same negative number back, since its negation wraps.
constexpr std::array ArithmeticRows = {
    Bind<&Rect::GetArea>(0, "Area"),       Bind<AbsInteger>(1, "Abs"),  Bind<Calculate<std::plus<>>>(2, "+"),
    Bind<Calculate<std::minus<>>>(3, "-"), Bind<NegateInteger>(4, "-"), Bind<Calculate<std::multiplies<>>>(5, "*"),
    Bind<&Number::Round>(19, "Round"),
};

// Relation gives one of the SticksRelation values, and the rows without operands after it supply
// those values for a script to compare with. Both sides draw on the same enumeration, so scripts
// need no literal numbers. The codes start at 12, right after the last Max.
constexpr std::array CountRows = {
    Bind<GetSticksRelation, Integer(Stick, Stick)>(12, "Relation"),
    Bind<Constant<SticksRelation::EndToEnd>, Integer()>(13, "EndToEnd"),
    Bind<Constant<SticksRelation::Cross>, Integer()>(14, "Cross"),
    Bind<Constant<SticksRelation::SecondEndsOnFirst>, Integer()>(15, "SecondEndsOnFirst"),
    Bind<Constant<SticksRelation::FirstEndsOnSecond>, Integer()>(16, "FirstEndsOnSecond"),
    Bind<Constant<SticksRelation::Overlap>, Integer()>(17, "Overlap"),
    Bind<Constant<SticksRelation::Apart>, Integer()>(18, "Apart"),

    Bind<NotchCount<Turn::CounterClockwise>>(25, "NotchCountCCW"),
    Bind<NotchCount<Turn::Clockwise>>(26, "NotchCountCW"),
    Bind<Crossings>(27, "Crossings"),
    Bind<CountHoles>(28, "HoleCount"),
    Bind<SignedArea>(29, "Area"),
    Bind<CountHolesLargerThan>(30, "HoleCount"),
    Bind<&CMultipleContourParts::GetCount>(31, "Count"),

    Bind<CompareVariants<&Context::CompareByRaster>>(32, "RasterComparison"),
    Bind<CompareVariants<&Context::CompareByRasterPatterns>>(33, "RasterPatternComparison"),
    Bind<CompareVariants<&Context::GetOmnifontPairScore>>(34, "OmnifontPairScore"),
    BindForCell<CountBlackPixelsInRect>(35, "BlackPixels"),
    BindForCell<CountContoursLargerThan, Integer(RecognizerImage, Length)>(36, "ContourCount"),
    BindForCell<CountRayColourChanges>(37, "ColourChanges"),
    BindForCell<MetricHeight>(38, "MetricHeight"),
    Bind<&Context::GetContourQuality>(39, "ContourQuality"),
    Bind<&Context::GetOmnifontQuality>(40, "OmnifontQuality"),
    Bind<&Context::GetRasterQuality>(41, "RasterQuality"),
    Bind<CountBlackPixelsInRect>(42, "BlackPixels"),
    Bind<CountContoursLargerThan, Integer(RecognizerImage, Length)>(43, "ContourCount"),
    Bind<CountRayColourChanges>(44, "ColourChanges"),
    Bind<MetricHeight>(45, "MetricHeight"),
    Bind<CountNames>(46, "NameCount"),
};

} // namespace

CFunctionGroup GetIntegerFunctions()
{
    // BindMinAndMax(6) takes codes 6 to 11, so no other row with an Integer result may use them.
    static constexpr auto Rows = Join(ArithmeticRows, BindMinAndMax<Integer>(6), CountRows);
    return Rows;
}

} // namespace Kestrel::Qel
