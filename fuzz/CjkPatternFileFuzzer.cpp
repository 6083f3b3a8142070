// The files of a CJK collection with some of their bytes changed. A file may be refused; a collection that loads must
// read a cell without harm.

#include "ChangedStore.h"
#include "Cjk/Cells/CjkCollectionCharRecognizer.h"
#include "Cjk/Stores/RotatedNeighbours.h"
#include "Cjk/Unified/UnifiedPatterns.h"
#include "Images/Cell/RecognizerImage.h"
#include "Patterns/RecognizerPatternsManager.h"

namespace Kestrel {
namespace {

// The real files are too large to load thousands of times, so the changes are made to those of a few graphemes.
struct CSmallStores {
    // The order of the fields matters: members are initialized in the order of declaration, and
    // both stores below use the manager and the filter.
    CRecognizerPatternsManager manager;
    CPatList filter{ CGridSet(u"清 情 请 晴 未 末 木 hir_a kat_ho j_full_stop") };
    std::shared_ptr<CCjkCollectionPatterns> collection = manager.Share<CCjkCollectionPatterns>("Normal", &filter);
    std::shared_ptr<CEuropeanAndCjkUnifiedPatterns> unified =
        manager.Share<CEuropeanAndCjkUnifiedPatterns>("Normal", &filter);
};

// Saves the store to get the bytes of a real file, then loads them, changed, into a copy. The
// shared store stays as it was, so every input starts from the same bytes. The qualified name is
// needed to reach the function of the header, which this one hides.
template <class Store>
std::optional<Store> LoadChanged(const Store& store, FuzzedDataProvider& input)
{
    Vsk::CArchive original;
    store.Save(original);
    return Kestrel::LoadChanged(store, original.Bytes(), input);
}

CMetricImage MakeCross()
{
    CRLEImageBuilder cross(40);
    // Full-width bars fill rows 11 to 13, 25 to 27 and 39; every other row has only the stem, from
    // 18 to 22.
    for (int y = 0; y < 40; ++y) {
        const bool isBar = y % 14 > 10;
        cross.AddRun(isBar ? 0 : 18, isBar ? 40 : 22);
        cross.EndRow();
    }
    return CreateMetricImageAtOrigin(cross.Build(), 40, 40);
}

// Runs the stages in their order, quick before thorough, and only then builds the result and
// completes it.
void Search(const CRecognizerImage& cell, const CCjkPatterns& store, CRecResult& result)
{
    CCjkCharRecognizer recognizer(cell, store, FullCjkLevelModes, GetCjkHeuristics(CjkLanguageIndex::Default));
    recognizer.RunQuickStage();
    recognizer.RunThoroughStage();
    recognizer.BuildResult(result);
    recognizer.Complete(result);
}

void Fuzz(FuzzedDataProvider& input)
{
    // Built at the first input and kept for all later ones, so the real patterns are not loaded
    // again each time.
    static CSmallStores stores;
    const CCjkCollectionPatterns& collection = *stores.collection;
    const CRecognizerImage cell(MakeCross());
    CRecResult result;

    // The choice is taken first, and what remains of the input becomes the changes. An empty input
    // gives 0 and no changes, so the collection is loaded back as it was saved.
    switch (input.ConsumeIntegralInRange(0, 6)) {
    case 0:
        if (const auto store = LoadChanged(collection, input))
            CCjkCollectionCharRecognizer(cell, *store, result).Recognize();
        break;
    case 1:
        if (const auto store = LoadChanged(collection.Cjk(), input))
            Search(cell, *store, result);
        break;
    case 2:
        if (const auto store = LoadChanged(*stores.manager.Share<CCjkFontPatterns>("Normal"), input))
            Search(cell, store->Inner(), result);
        break;
    case 3:
        if (const auto store = LoadChanged(collection.Simple(), input)) {
            CSimpleGeneralCharRecognizer recognizer(cell, *store);
            recognizer.Recognize();
            recognizer.BuildResult(result);
            recognizer.Finish(result);
        }
        break;
    case 4:
        if (const auto store = LoadChanged(collection.SecondLevel(), input)) {
            // Every grapheme of the collection becomes a candidate. The unchanged collection does
            // the first level, so that the changed store gets a full list to estimate and then to
            // compare, each candidate also with itself.
            for (const GridId grid : collection.GetGraphemes())
                result.emplace_back(grid);
            collection.RecognizeFirstLevel(result, cell);
            store->CalculateEstimates(result);
            for (const CRecVariant& first : result)
                for (const CRecVariant& second : result)
                    store->ComparePair(first, second, cell, SpecialPairs::Consult);
        }
        break;
    case 5:
        if (const auto store = LoadChanged(*stores.unified, input)) {
            result.emplace_back("hir_a"_grid);
            store->RecognizeBothLevels(result, cell);
        }
        break;
    default:
        // This store is only loaded and saved again, and no cell is read with it. The branch must
        // stay last, since a label after it would jump past the initialization of this variable.
        CRotatedNeighbours rotated("");
        rotated.Set({ collection.Neighbours(), collection.Neighbours(), collection.Neighbours() }, {});
        LoadChanged(rotated, input);
    }
}

} // namespace
} // namespace Kestrel

// Stands outside the namespaces with C linkage, because libFuzzer looks for exactly this name.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    FuzzedDataProvider input(data, size);
    Kestrel::Fuzz(input);
    return 0;
}
