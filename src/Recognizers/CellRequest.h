// What the recognizers of one character cell are told, and what they report besides its variants.
#pragma once

#include "Graphemes/Results/RecResult.h"
#include "Patterns/Structural/StructuralExpert.h"
#include "Platform/Vsk/Rational.h"

#include <Kestrel/TextType.h>

#include <optional>

namespace Kestrel {

class CCache;
struct CGraphemeImage;

// A merge-and-prune of a cell's result drops what is weaker than this.
inline constexpr int MinVariantConfidence = 10;

// The stages to run.
enum class RecognizerMode : std::uint32_t {
    Cache = 0x1,
    Omnifont = 0x2,
    Superscripts = 0x4,
    Subscripts = 0x8,
    SmallPunctuation = 0x10,
    DifferencePatterns = 0x20,
    Contour = 0x40,
    Raster = 0x80,
    RasterGeometry = 0x100,
    OmnifontGeometry = 0x200,
    RasterSubstitutions = 0x400,
    StructuralPatterns = 0x800,
    StructuralDifferences = 0x1000,
    PenaltySubstitutions = 0x2000,
    StructuralOnlyIfSuspicious = 0x4000,
    CheckMerge = 0x8000,
    // An earlier pass has applied the difference patterns; they run again only if the contour stage adds variants.
    DifferencesDone = 0x10000,
    RaiseBestConfidence = 0x20000,
    // Trusts a good raster answer sooner, and drops the variants far behind the first.
    Fast = 0x40000,
    // Asks the omnifont patterns only about cells of an unusual size or place.
    Fastest = 0x80000,
    CheckComma = 0x100000,
    CheckHelveticOne = 0x200000,
    CheckOcrBZero = 0x400000,
    TextLayer = 0x800000,
};
using RecognizerModes = Vsk::CFlags<RecognizerMode>;

// What a second pass over a cell may still add to the first.
inline constexpr RecognizerModes SecondPassModes{
    RecognizerMode::DifferencePatterns,
    RecognizerMode::Contour,
    RecognizerMode::OmnifontGeometry,
    RecognizerMode::StructuralPatterns,
    RecognizerMode::StructuralDifferences,
    RecognizerMode::PenaltySubstitutions,
    RecognizerMode::CheckMerge,
    RecognizerMode::CheckComma,
    RecognizerMode::CheckHelveticOne,
    RecognizerMode::CheckOcrBZero,
};

// How the cell was cut out of its line. A gap is wide when it exceeds a quarter of the x-height.
enum class CellContext : std::uint8_t {
    StartCutCrossesInk = 0x1,
    EndCutCrossesInk = 0x2,
    HasInnerGap = 0x4,
    WideGapBefore = 0x8,
    WideGapAfter = 0x10,
};
using CellContexts = Vsk::CFlags<CellContext>;
inline constexpr CellContexts CutThroughInkContexts{ CellContext::StartCutCrossesInk, CellContext::EndCutCrossesInk };

// The stores of one text type. A store that no stage of the mode uses may be null.
struct CRecognizerStores {
    const COmnifontPatterns* omnifont = nullptr;
    const CRasterPatterns* raster = nullptr;
    const CContourPatterns* contour = nullptr;
    const IStructuralExpert* structural = nullptr;

    // The omnifont store with the raster store that belongs to it.
    static CRecognizerStores FromOmnifont(const COmnifontPatterns& omnifont);
    // All four, from the current patterns manager.
    static CRecognizerStores ForTextType(TextTypes textType);

    CStructuralSubject Subject(const CRecognizerImage& cell) const { return { cell, raster, omnifont, contour }; }
};

// Reads one cell with the help of the text layer that came with its page.
class ITextLayerCell {
public:
    // Returns the index of the variant that it added to the result or marked in it.
    virtual std::optional<int> Classify(const CGraphemeImage& image, const CGridSet& allowed, TextTypes textType,
                                        CRecResult& result) const = 0;
    // Whether the cell is cut out so cleanly that a good answer may serve as its reference variant.
    virtual bool IsWholeCharacter() const = 0;

protected:
    ~ITextLayerCell() = default;
};

struct CCellRequest {
    RecognizerModes mode{};
    CellContexts context{};
    TextTypes textType{};
    // That the line was read without; the cache sees the cell as it was printed.
    Vsk::rational slant{};
    // No variant outside it survives.
    const CGridSet* alphabet = nullptr;
    CRecognizerStores stores{};
    CCache* cache = nullptr;
    const ITextLayerCell* textLayer = nullptr;
    // The leader after an earlier pass; checks that were made on it then are not repeated.
    GridId previousGrapheme = NoGrid;
};

struct CCellFindings {
    // The leading variant looks like two letters that touch.
    bool looksLikeTwo = false;
    bool isCertainComma = false;
    // A digit one with a flag and no foot.
    bool isHelveticOne = false;
};

} // namespace Kestrel
