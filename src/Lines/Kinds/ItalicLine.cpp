/*
 * Finds the gaps and space thresholds of a slanted piece once it is sheared upright. FindSpaces
 * adjusts the thresholds that the line already has, weighs them against the piece's own when it is
 * long, and hands only the lower one to the letter spacing.
 */
#include "Lines/Kinds/ItalicLine.h"

#include "Lines/Spaces/SpaceThresholdFinder.h"

namespace Kestrel {

CItalicLine::CItalicLine(int leftShift, Vsk::rational slant, const CFragmentImageInfo& source, CRLEImage shearedImage)
    : CDerivedLine(std::move(shearedImage), GetShearedParams(source, leftShift), source), slant_(slant)
{
}

CLineParams CItalicLine::GetShearedParams(const CFragmentImageInfo& source, int leftShift)
{
    CLineParams params = GetPieceParams(source);
    params.left += leftShift;
    params.textType.Set(TextType::Italic);
    return params;
}

bool CItalicLine::Initialize()
{
    const bool isInitialized = CDerivedLine::Initialize();
    VSK_ASSERT(Pieces().size() <= 1);
    return isInitialized;
}

bool CItalicLine::FindSpaces()
{
    const int h = XHeight();
    CSpaceThresholds thresholds = SpaceThresholds();
    thresholds.upper = std::max(thresholds.upper, 3 * h / 5);
    // A slant hides spaces from the upright line, so a long piece may well be several words.
    if (Image().Width() >= 10 * h) {
        const CSpaceThresholds own = CreateThresholdFinder().Find().value();
        // With h = 20 and an upper threshold of 12, a measured 8 exceeds 6 and replaces it; a
        // measured 6 does not.
        if (own.upper > std::max(h / 4, thresholds.upper / 2))
            thresholds.upper = own.upper;
        // Capped because SetSpaceThresholds asserts that lower does not exceed upper.
        thresholds.lower = std::min(thresholds.upper, std::max(thresholds.lower, own.lower));
    }
    SetSpaceThresholds(thresholds, MeanSpaceWidth());
    ClassifyGaps(MaxRLEImageSide, (h + 2) / 5);
    ApplyLetterSpacing({ .upper = MaxRLEImageSide, .lower = thresholds.lower });
    return true;
}

} // namespace Kestrel
