// A character cell: the arc between two cuts of a line, with its image and what it was read as. This base class orders
// cells, finishes their results and measures them; the classes derived from it do the recognition.
#pragma once

#include "Graphemes/Results/RecResult.h"
#include "Images/Cell/RecognizerImage.h"
#include "Images/Rle/RLEBound.h"
#include "Images/Rle/StrokeThickness.h"
#include "Lines/CjkLineComposition.h"
#include "Lines/Cuts/CutLocation.h"
#include "Lines/Graph/GLD.h"
#include "Platform/Vsk/Setup.h"
#include <Kestrel/TextType.h>

#include <optional>
#include <string_view>

#include <Kestrel/RecognizerParams.h>

namespace Kestrel {

class CImageSplitter;
class CLine;
class CLineFragment;
struct CLayerReading;

// Turns every cell by a quarter, for a page whose vertical lines the host has laid on their side.
extern const Vsk::CCacheSetup<bool> RotatedVerticalText;

// What the later stages want to know about a finished cell.
enum class CellFlag : std::uint16_t {
    DropCapital = 0x1,
    HasImage = 0x2,
    Sure = 0x4,       // the best variant is good, and of a shape that a wrong cut hardly makes
    InkAtStart = 0x8, // the cut goes through ink
    InkAtEnd = 0x10,
    HasInnerGap = 0x20, // the cell consists of parts that stand side by side
    HasTwoInnerGaps = 0x40,
    CacheReliable = 0x80,

    Reshaped = 0x100, // ink above or below was left out of it
    HelveticaOne = 0x200,
    LooksLikeTwo = 0x400, // the best variant looks like two letters run together
    CertainComma = 0x800,
    TouchesLineTop = 0x2000,
    OmnifontApproved = 0x4000,
};

// Filled by FinishRecognition.
struct CCellSummary {
    // Rows of the image above and below the base line, and the steps of its outline (see CMetricImage).
    int ascent = 0;
    int descent = 0;
    int upperStep = 0;
    int lowerStep = 0;
    // A letter has confirmed the base line shortly before the cell.
    bool isBaseLineFresh = false;
    // On the page, at the scale of the line image, with slant and stretch put back.
    CRect box;

    GridId topGrapheme = 0;
    int topQuality = 0;
    GridId cacheGrapheme = 0;
    int cacheQuality = 0;
    int cachePatternId = 0;
    // The numbers of the two cuts within the fragment.
    int startPosition = 0;
    int endPosition = 0;
    CutLocation startCut = CutLocation::Clean;
    CutLocation endCut = CutLocation::Clean;
    Vsk::CFlags<CellFlag> flags;
};

// Where a cell came from and what has been done to it while its graph grows.
struct CCellState {
    bool isReshaped = false;
    // It was made by a proposed cut, or is an alternative of one that was.
    bool isAttached = false;
    // A copy from the next cut, which leaves out the small piece in between.
    bool isTransferred = false;
    bool looksLikeTwo = false;
    // A copy from an earlier graph of the same piece.
    bool isInherited = false;
    // It reaches far beyond its glyph of the text layer.
    bool overreachesGlyph = false;
};

// How two cells that may be halves of one letter line up.
struct CVerticalMismatch {
    bool topsDiffer = false;
    bool bottomsDiffer = false;
};

class CImageRecognizer : public CGLDArc {
public:
    // The width factor of a cell that is no wider than the small letters are high.
    static constexpr int UnitWidth = 256;

    // Best first, at most eight.
    CCompactRecResult result;
    // What the user patterns take the cell for; grapheme 0 when they have no answer.
    CRecVariant cacheVariant{};
    CCellState state;
    // The place of the cell among the drop capitals of its line.
    std::optional<int> dropCapital;
    // The glyph that it shows, among those of the line's text layer.
    std::optional<int> layerGlyph;
    // Only the cells of a CJK line are asked.
    EuropeanOrCjk script = EuropeanOrCjk::NotAsked;
    CharacterOrientation orientation = CharacterOrientation::NotAsked;

    // As cut from the line. Empty for the arcs that stand for a line break.
    const CMetricImage& Image() const { return image_; }
    // As the recognizers see it: turned upright in vertical text.
    const CMetricImage& WorkingImage() const { return RecognizerImage().GetMetricImage(); }
    // The same with the forms and features that the recognizers have derived from it so far.
    const CRecognizerImage& RecognizerImage() const;
    const CLineFragment& Fragment() const { return *fragment_; }
    const CLine& Line() const;
    TextTypes GetTextType() const;
    CImageSplitter& StartCut() const;
    CImageSplitter& EndCut() const;
    // The cut at which the image begins: a later one than StartCut() when a small piece was skipped.
    CImageSplitter& ImageStartCut() const;
    // Orders the cells of a fragment by age.
    int SerialNumber() const { return serialNumber_; }
    // By how much more than UnitWidth a fault of this cell counts on a path.
    int WidthFactor() const { return widthFactor_; }

    const CCellSummary& Summary() const { return summary_; }
    const CRect& Box() const { return summary_.box; }
    bool Has(CellFlag flag) const { return summary_.flags.Has(flag); }

    // Both are 0 without variants.
    GridId TopGrapheme() const { return result.empty() ? 0 : result[0].grid; }
    int TopQuality() const { return result.empty() ? 0 : result[0].quality; }
    // There is a best variant, and it is neither a subscript nor a superscript.
    bool IsFirstVariantOrdinary() const;
    bool HasReliableCacheVariant() const;
    bool HasReliableHyphen() const;
    bool HasInkCut() const;
    // Like Box(), in the pixels of the page as the host gave it.
    CRect GetPageRect() const;
    // Of the cell as it was before a hypothesis stretched or thickened it.
    CStrokeThickness GetStrokeWidth() const;
    virtual StructuralVerdict GetStructuralVerdict(CRecVariant& variant) = 0;
    StructuralVerdict GetVariantStructuralVerdict(int index);

    // Where the cell begins, relative to a cut.
    virtual BoundOrder CompareWithCut(const CImageSplitter& cut) const = 0;
    // The white gaps that run through the cell.
    virtual int GetInnerGapCount() const = 0;
    virtual CutLocation GetStartCutClass() const = 0;
    virtual CutLocation GetEndCutClass() const = 0;
    virtual CVerticalMismatch CompareVerticalExtent(const CImageRecognizer& other) const = 0;
    // The cell is surely a letter that stands on the base line.
    virtual bool IsReliableLetter() const = 0;

    // The quick reading that every proposed cell gets.
    virtual void CompleteResult() = 0;
    // The thorough reading of a cell that is worth it. It may add reshaped cells beside this one.
    virtual void Recognize() = 0;
    virtual void RecognizeWithUserPatterns() {}
    // Reads again after merge rules have added variants.
    virtual void ContinueRecognition() {}
    // Runs once, when the graph is complete.
    virtual void FinishRecognition();
    // Adds the reading that a merge rule makes of two pieces. Returns whether that raised the other variants.
    bool AddScaledVariant(GridId grapheme, int quality, const CImageSplitter& junction);

    // Offers the cell to the user patterns as a sample of what its word made of it. The confirmation level is the
    // word's, 0 to 2. An unknown grapheme becomes a new one for `text`.
    virtual void TrainUserPattern(GridId grapheme, int confirmationLevel, ScriptPosition position,
                                  std::optional<int> weightPercent, std::u16string_view text) = 0;

    // Offers the cell to the text layer of its line as a sample of its glyph, if the word vouches for it enough.
    void TeachTextLayerClassifier(const CLayerReading& reading, int confirmationLevel) const;

    bool IsWorseThan(const CGLDArc& other) const override;
    // A copy for another graph of the same piece.
    virtual std::unique_ptr<CImageRecognizer> CloneFor(CLineFragment& fragment) const = 0;

protected:
    CImageRecognizer(CMetricImage image, CLineFragment& fragment);
    CImageRecognizer(const CImageRecognizer& other, CLineFragment& fragment);

    // For a cell that was read ahead: takes over the image with what was derived from it.
    void ShareRecognizerImage(Vsk::CPtr<CRecognizerImage> image) { recognizerImage_ = std::move(image); }
    CCellSummary& MutableSummary() { return summary_; }
    // Whether the raster and the omnifont answer of the best variant are both typical of its grapheme.
    virtual bool IsTopVariantTypical() const = 0;

private:
    CRect GetBox() const;
    void AppendUnknownVariant();
    void ResolveBars();
    bool IsApprovedByOmnifont() const;

    CMetricImage image_;
    mutable Vsk::CPtr<CRecognizerImage> recognizerImage_;
    CLineFragment* fragment_;
    CCellSummary summary_;
    int serialNumber_;
    int widthFactor_;
};

// "||" for the letters that are two stems, "|||" for those that are three, otherwise 0.
GridId GetBarReading(GridId letter);

} // namespace Kestrel
