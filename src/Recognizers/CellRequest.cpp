/*
 * Gathers pointers to the pattern stores of one text type: the omnifont store brings its own
 * raster store, and the contour and structural stores are added under the same text type. The set
 * owns none of them.
 */
#include "Recognizers/CellRequest.h"

#include "Patterns/Contour/ContourPatterns.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/RecognizerPatternsManager.h"
#include "Patterns/Structural/StructPatternsSelection.h"

namespace Kestrel {

CRecognizerStores CRecognizerStores::FromOmnifont(const COmnifontPatterns& omnifont)
{
    return { .omnifont = &omnifont, .raster = &omnifont.GetRasterPatterns() };
}

CRecognizerStores CRecognizerStores::ForTextType(TextTypes textType)
{
    CRecognizerStores stores = FromOmnifont(GetPatterns<COmnifontPatterns>(textType));
    stores.contour = &GetPatterns<CContourPatterns>(textType);
    stores.structural = &GetPatterns<CStructPatternsSelection>(textType);
    return stores;
}

} // namespace Kestrel
