// Pattern files with some of their bytes changed. A file may be refused; one that loads must read a cell without harm.

#include "ChangedStore.h"
#include "Patterns/Contour/ContourPatterns.h"
#include "Patterns/Omnifont/ItalicDiffPatterns.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/Raster/RasterPatterns.h"
#include "Patterns/RecognizerPatternsManager.h"
#include "Patterns/Structural/StructPatternsSelection.h"
#include "Platform/Vsk/DataFolder.h"
#include "Platform/Vsk/Files.h"

namespace Kestrel {
namespace {

// Fuzz picks one of six kinds of pattern store, and LoadChanged prepares it and loads the standard
// file of that kind with changes drawn from the same input. If a store comes back, its reading
// methods run on a ring drawn by MakeRing, mostly against a fixed list of ten candidates; one kind
// is only loaded. The choice of kind is drawn first, and the changes use what follows.
template <class Store>
std::optional<Store> LoadChanged(const char* name, FuzzedDataProvider& input)
{
    static CRecognizerPatternsManager manager;
    // Static in a template, so there is one file for each Store, and the name in the first call
    // decides which. A second name for the same Store would still get the first file.
    static const Vsk::CMappedFile file(Vsk::GetSharedFilesFolder("StandardPatterns", "patterns") + '/'
                                       + GetPatternsFileName(Store::Kind, name));
    Store store(name);
    store.Initialize(manager, nullptr);
    return Kestrel::LoadChanged(std::move(store), file.Bytes(), input);
}

CMetricImage MakeRing()
{
    CRLEImageBuilder ring(16);
    // Three full rows at the top and bottom and walls of three columns leave a hole 10 wide and 24
    // high. In the full rows the second run lies inside the first.
    for (int y = 0; y < 30; ++y) {
        ring.AddRun(0, y < 3 || y >= 27 ? 16 : 3);
        ring.AddRun(13, 16);
        ring.EndRow();
    }
    return CreateMetricImageAtOrigin(ring.Build(), 30, 22);
}

void Fuzz(FuzzedDataProvider& input)
{
    const CRecognizerImage cell(MakeRing());
    CRecResult result;
    // All candidates start with the same value, so none is preferred before a store has judged
    // them.
    for (const GridId grid : "O 1 2 3 4 5 6 7 8 9"_grids)
        result.emplace_back(grid, 30);

    switch (input.ConsumeIntegralInRange(0, 5)) {
    case 0:
        if (const auto store = LoadChanged<COmnifontPatterns>("Index", input)) {
            store->RecognizeFeatures(result, cell, ScriptPosition::Normal, true);
            store->RecognizeSmallPunctuation(result, cell);
            store->RefineOrder(result, cell);
        }
        break;
    case 1:
        if (const auto store = LoadChanged<CRasterPatterns>("Index", input)) {
            store->Recognize(result, cell, ScriptPosition::Normal, true);
            // The first variant is compared with itself too. front() is reached only while the
            // result holds something.
            for (CRecVariant& variant : result) {
                store->CompleteRasterAnswer(variant, cell, store->MakeCompareCode(cell));
                store->GetNormalizedWeight(variant.grid, variant.raster.distance);
                store->ComparePair(result.front(), variant, cell);
            }
        }
        break;
    case 2:
        if (const auto store = LoadChanged<CContourPatterns>("Index", input))
            store->Recognize(result, cell, true);
        break;
    case 3:
        if (const auto store = LoadChanged<CStructPatternsSelection>("Normal", input)) {
            try {
                store->SortLeaders(result, { cell }, std::nullopt);
            } catch (const Vsk::CException&) {
                // Weights that do not fit their script show only when it runs.
            }
        }
        break;
    case 4:
        // Nothing is run here; the loading itself is the test.
        LoadChanged<CStructCode>("Normal", input);
        break;
    default:
        if (const auto store = LoadChanged<CItalicDiffPatterns>("Normal", input))
            for (const GridId grid : store->GetGraphemes())
                store->Evaluate(grid, cell);
    }
}

} // namespace
} // namespace Kestrel

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    FuzzedDataProvider input(data, size);
    Kestrel::Fuzz(input);
    return 0;
}
