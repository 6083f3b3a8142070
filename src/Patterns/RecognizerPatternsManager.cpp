/*
 * Pointers to loaded stores are kept by store kind and text type. CleanUp fixes the graphemes that
 * later loads are cut down to, and preloading or widening the commas then fills the cache through
 * GetPatterns.
 */
#include "Patterns/RecognizerPatternsManager.h"

#include "Patterns/Contour/ContourPatterns.h"
#include "Patterns/Omnifont/ItalicDiffPatterns.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/Raster/RasterPatterns.h"
#include "Patterns/Structural/StructPatternsSelection.h"
#include "Platform/Vsk/DataFolder.h"
#include "Platform/Vsk/Setup.h"

namespace Kestrel {
namespace {

const Vsk::CCacheSetup<bool> ForcePatternsReload("Kestrel\\Control", "ForcePatternsReload", false);

} // namespace

CRecognizerPatternsManager::CRecognizerPatternsManager()
    : CPatternsManager(Vsk::GetSharedFilesFolder("StandardPatterns", "patterns"))
{
}

void CRecognizerPatternsManager::CleanUp(const CGridSet& graphemes)
{
    CPatList filter(graphemes);
    // Before the first CleanUp filter_ is empty and equals no list, so that call goes on to drop
    // the stores.
    if (filter_ == filter && !ForcePatternsReload.Get())
        return;
    // The cache holds plain pointers into the stores, so it is emptied before they are released.
    // References got from GetPatterns must not be kept across this.
    cache_ = {};
    ReleaseStores();
    filter_ = std::move(filter);
}

void CRecognizerPatternsManager::PreloadPatterns(TextTypes textType)
{
    GetPatterns<COmnifontPatterns>(textType);
    GetPatterns<CContourPatterns>(textType);
    GetPatterns<CRasterPatterns>(textType);
    GetPatterns<CStructPatternsSelection>(textType);
    GetPatterns<CItalicDiffPatterns>(textType);
}

void CRecognizerPatternsManager::WidenCommaGeometry()
{
    // The ranges are changed in the loaded stores, so call this again once CleanUp has dropped
    // them.
    for (const TextTypes textType : { TextTypes(), TextTypes(TextType::Bold) }) {
        COmnifontPatterns& store = GetPatterns<COmnifontPatterns>(textType);
        CGeometryRanges ranges = store.GetGeometryRanges(","_grid);
        ranges[CellHeight].high = 77;
        ranges[MiddleAboveBase].high = 26;
        ranges[TopAboveBase].high = 62;
        ranges[BottomBelowBase].low = 0;
        store.SetGeometryRanges(","_grid, ranges);
    }
}

} // namespace Kestrel
