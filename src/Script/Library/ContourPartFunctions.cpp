// Whole contours, stretches of them and sets of both: how scripts pick, combine and compare them.
#include "Images/Cell/RecognizerImage.h"
#include "Images/Contours/CellContours.h"
#include "Images/Contours/PartSelection.h"
#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

namespace {

using Set = CMultipleContourParts;

// Kind is a script type, so the signature deduced for a row names both ends of the conversion.
// Thanks to the three rows, "Contains", "Length" and other functions of a ContourPart accept a
// stretch, a whole contour or a set.
template <class Kind>
ContourPart AsContourPart(const Kind& part)
{
    return part;
}

// Returns an empty object by value, and the row turns it into a script object. Codes 0 and 1 both
// lead here.
CConnectedContour UndefinedContour()
{
    return {};
}

CConnectedContour ContourOfPixel(const ContourPixel& pixel)
{
    return CConnectedContour(*pixel.GetContour());
}

// The context is not used, but it has to stay in the signature: the row reads its operands from
// the parameter list, and without it the contour would be read where the context stands.
CConnectedContour HoleInRect(CalligraphContext, const ConnectedContour& contour, const Rect& rect)
{
    // Invoke hands over the operands either all as they are or all dereferenced. As the context is
    // taken as it is, the contour comes in the same way and is dereferenced here.
    return FindInnerContourInRect(*contour, rect);
}

Set Holes(const CConnectedContour& contour)
{
    return GetInnerContours(*contour.GetContour());
}

template <class Kind>
Set SetOf(const Kind& part)
{
    // An undefined contour or stretch is refused before a set is built from it, so "Parts" does
    // not produce a set with an invalid member.
    CheckInterpreterArgument(part.IsValid(), "Contour is undefined.");
    return Set(part);
}

// Collects the top-level contours, whereas AllContours also includes the nested ones.
Set Outlines(const CRecognizerImage& image)
{
    return GetTopLevelContours(*GetContourImage(image));
}

Set AllContours(const CRecognizerImage& image)
{
    return GetAllContours(*GetContourImage(image));
}

Set UnsharedPieces(const CRecognizerImage& image, const CSingleContourPart& part)
{
    return GetUnsharedPartPieces(*GetContourImage(image), part);
}

// The set's own functions take a CContour, but scripts hold a CConnectedContour, so the contour is
// unwrapped first. The set is changed in place and nothing is returned, which makes the rows
// statements.
template <auto Change>
void WithContour(Set& set, const CConnectedContour& contour)
{
    (set.*Change)(*contour.GetContour());
}

Boolean LiesOn(const CSingleContourPart& part, const CConnectedContour& contour)
{
    return part.GetContour() == *contour.GetContour();
}

// LiesOn with its operands exchanged, so that scripts may name the contour and the stretch in
// either order.
Boolean Holds(const CConnectedContour& contour, const CSingleContourPart& part)
{
    return LiesOn(part, contour);
}

Boolean IsSameContour(const CConnectedContour& first, const CConnectedContour& second)
{
    // Compares addresses, so the answer is true for one and the same contour object and not for
    // two that merely have equal shapes.
    return &*first.GetContour() == &*second.GetContour();
}

Boolean HasHoles(const CConnectedContour& contour)
{
    // Any descendant counts as a hole here, at whatever depth it is nested.
    return !contour.GetContour()->GetDescendants().empty();
}

// Every contour that is not a hole counts as an outline.
Boolean IsOutline(const CConnectedContour& contour)
{
    return !contour.GetContour()->IsHole();
}

Boolean HasHoleLargerThan(const CConnectedContour& contour, Length size)
{
    return contour.GetContour()->HasChildLargerThan(size);
}

// Overloads such as "Add", "Remove" and "IsOnSameContour" are chosen by operand type. Statement
// codes 82 to 89 lie between those of ConnectedContour, which end at 81, and of
// MultipleContourParts, which begin at 90. The conditions skip 65 to 68, the constructs of
// Boolean. Code 6 occurs three times, each time with another result type.
constexpr CFunction Functions[] = {
    BindConversion<AsContourPart<SingleContourPart>>(1),
    BindConversion<AsContourPart<ConnectedContour>>(2),
    BindConversion<AsContourPart<MultipleContourParts>>(3),

    // Stretches
    Bind<GetLongestSinglePart>(4, "LongestPart"),
    Bind<GetTopmostSinglePart>(5, "TopmostPart"),
    Bind<GetBottommostSinglePart>(6, "BottommostPart"),
    Bind<MakeSinglePartBetweenPixels>(7, "Part"),

    // Whole contours
    Bind<UndefinedContour>(0, "UndefinedContour"),
    Bind<UndefinedContour>(1, "UndefinedContour"),
    Bind<GetLargestContour>(6, "Largest"),
    Bind<GetLargestAreaContour>(7, "LargestByArea"),
    Bind<GetTopmostContour>(8, "Topmost"),
    Bind<GetBottommostContour>(9, "Bottommost"),
    Bind<GetLeftmostContour>(10, "Leftmost"),
    Bind<GetRightmostContour>(11, "Rightmost"),
    Bind<ContourOfPixel>(12, "Contour"),
    Bind<HoleInRect>(13, "HoleInRect"),

    // Sets
    Bind<Holes>(1, "Holes"),
    Bind<SetOf<CConnectedContour>>(5, "Parts"),
    Bind<SetOf<CSingleContourPart>>(6, "Parts"),
    Bind<MakeOtherContoursOfImage>(7, "Complement"),
    Bind<MakeComplementOfSinglePart>(8, "Complement"),
    Bind<Outlines>(9, "Outlines"),
    Bind<AllContours>(10, "AllContours"),
    Bind<UnsharedPieces>(11, "UnsharedPieces"),

    // Statements
    Bind<&Set::AddSinglePart>(82, "Add"),
    Bind<WithContour<&Set::AddContour>>(83, "Add"),
    Bind<&Set::AddParts>(84, "Add"),
    Bind<WithContour<&Set::RemoveContour>>(85, "Remove"),
    Bind<&Set::RemoveSinglePart>(86, "Remove"),
    Bind<&Set::RemoveParts>(87, "Remove"),
    Bind<&Set::KeepTopLevelContours>(88, "KeepTopLevel"),
    Bind<&Set::KeepNestedContours>(89, "KeepNested"),

    // Conditions
    Bind<&CSingleContourPart::Intersects>(60, "Intersects"),
    Bind<LiesOn>(61, "IsOnSameContour"),
    Bind<Holds>(62, "IsOnSameContour"),
    Bind<IsSameContour>(63, "IsOnSameContour"),
    Bind<&CImageContourPart::IsValid>(74, "IsDefined"),
    Bind<&CImageContourPart::ContainsPoint>(75, "Contains"),
    Bind<&CConnectedContour::IsInside, Boolean(ConnectedContour, ConnectedContour)>(76, "IsInside"),
    Bind<HasHoles>(77, "HasHoles"),
    Bind<IsOutline>(78, "IsOutline"),
    Bind<HasHoleLargerThan>(79, "HasHoleLargerThan"),
};

} // namespace

CFunctionGroup GetContourPartFunctions()
{
    return Functions;
}

} // namespace Kestrel::Qel
