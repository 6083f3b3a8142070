/*
 * Weighs two letters against one by looking up the division that relates their graphemes and
 * comparing its two merged patterns on the image of the whole. Of the two parts only the graphemes
 * matter, not their cells. A separate test recognises cells that may be halves of a wider letter.
 */
#include "Context/Structural/LinearDivisionExpert.h"

#include "Graphemes/Shapes/GraphemeClasses.h"
#include "Lines/Graph/ImageSplitter.h"
#include "Patterns/Structural/LinearDivisions.h"
#include "Platform/Vsk/Setup.h"
#include "Recognizers/CellRequest.h"

namespace Kestrel {

namespace {

const Vsk::CCacheSetup<bool> UseEquivalentSticks("Kestrel\\Structural", "UseEquivalentSticks", false);

const CLinearDivision* FindDivision(GridId left, GridId right, GridId whole, const CGraphemeClasses& classes)
{
    const auto areAlike = [&](GridId a, GridId b) { return classes.GetClass(a) == classes.GetClass(b); };
    // The first match in the order of the table is taken, which matters where classes let several
    // rows match.
    for (const CLinearDivision& division : GetLinearDivisions())
        if (areAlike(division.whole, whole) && areAlike(division.left, left) && areAlike(division.right, right))
            return &division;
    return nullptr;
}

const CLinearDivision* FindDivision(GridId left, GridId right, GridId whole)
{
    // An exact match wins over one by look-alike sticks even when the setting is on.
    const CLinearDivision* const exact = FindDivision(left, right, whole, {});
    if (exact != nullptr || !UseEquivalentSticks.Get())
        return exact;
    static const CGraphemeClasses sticks{ "| l I 1" };
    return FindDivision(left, right, whole, sticks);
}

} // namespace

int EvaluateStructLinearDivision(const CLetter& left, const CLetter& right, const CLetter& whole, TextTypes textType)
{
    const CLinearDivision* const division = FindDivision(left.grapheme, right.grapheme, whole.grapheme);
    if (division == nullptr || whole.cell->Image().IsEmpty())
        return 0;
    const CRecognizerStores stores = CRecognizerStores::ForTextType(textType);
    // A comparison that yields no value counts as no opinion, like an unknown division or an empty
    // image.
    return stores.structural
        ->CompareGraphemes(division->mergeOfParts, division->mergeOfWhole,
                           stores.Subject(whole.cell->RecognizerImage()))
        .value_or(0);
}

bool IsMarkedSplitPart(const CImageRecognizer& cell, GridId grapheme)
{
    // The halves of "m" and of "M".
    return "r n I V"_grids.Has(grapheme) && cell.StartCut().CrossesInk();
}

} // namespace Kestrel
