// One candidate word: an arc of the word graph between two cuts. It holds the readings of the word, best first, and
// answers how far the best one can be trusted.
#pragma once

#include "Context/Fragments/LeftContext.h"
#include "Context/Fragments/WordGraph.h"
#include "Context/Variants/ContextVariant.h"
#include "Graphemes/Results/CellQuality.h"

#include <optional>

namespace Kestrel {

enum class ItalicClass { Upright, Italic, Mixed };

enum class WordFlag : std::uint16_t {
    Built = 0x1,
    GluedToNext = 0x2,      // no space follows
    PartOfBrokenWord = 0x4, // may be half of a hyphenated word, so no dictionary can be expected to hold it
    StartsLine = 0x80,
    Joinable = 0x100,       // convincing enough to stand as one word across doubtful gaps
    NarrowGapAfter = 0x800, // so close to the next word that the two may be one
    SpaceAfter = 0x1000,    // a space follows, whatever else says
    DashWord = 0x2000,      // a leader: its characters stand for a long run of them
    BeforeDashWord = 0x4000,
    Forced = 0x8000, // a word of the dictionary segmentation
};

// Counts that add up over the words of a hypothesis.
struct CWordCounters {
    int cells = 0;
    int uprightLetters = 0;
    int italicLetters = 0;
    int undecidedLetters = 0;
    int lettersDecidedByPage = 0;

    CWordCounters& operator+=(const CWordCounters& other);
    ItalicClass Class() const;
};

// What the cells of the best reading say. Marks too small to judge are not counted.
struct CWordStatistics {
    int geometryScore = 0; // of the word as a whole: by its letters, its length and the rules
    int cellCount = 0;
    int confidenceSum = 0;
    int confidentCells = 0;
    // Of the omnifont classifier's answers.
    int secondarySum = 0;
    int secondaryCount = 0;
    int minimumConfidence = CellQuality::Perfect;
    // Letters that are substitutes for their graphemes.
    int brokenLetters = 0;
    bool isAllFirm = true;
    bool hasOversizedMerge = false;
    // Every letter is the best variant of a sure cell; or of a cell that is sure or well recognized.
    bool isAllSure = false;
    bool isAllSureOrGood = false;
    bool hasUnreadLetter = false;
    // Letters cut out of the ink that may be pieces of italics, or that were read poorly.
    bool hasSlantedShape = false;
    bool hasPoorCutLetter = false;

    int AverageConfidence() const { return confidenceSum / std::max(cellCount, 1); }
};

class CContextFragment : public CGLDArc {
public:
    // Both contexts outlive the word. `reference` is the context that a repeated reading was asked to assume.
    CContextFragment(const CLeftContext& initialLeftContext, const CLeftContext& leftContext,
                     const std::optional<CWordContext>& reference, int startCut, int endCut);

    const int startCut;
    const int endCut;
    Vsk::CFlags<WordFlag> flags;
    CVariantList variants;
    // The rivals of the best reading after the line agreement, when the host asks for alternatives.
    CVariantList otherVariants;

    // Finds and ranks the readings and measures the best. The word must be in its graph.
    void Build();
    // Gives the word the reading that the dictionary segmentation found for it.
    void MarkForced(const CWordReading& reading);
    // Leaves `best`, read under `context`, as the only reading.
    void TakeAnalysisResult(CContextVariant best, CVariantList rivals, const CWordContext& context);

    bool IsWorseThan(const CGLDArc& other) const override;

    CContextVariant& Best() { return variants.front(); }
    const CContextVariant& Best() const { return variants.front(); }
    const CWordStatistics& Statistics() const { return statistics_; }
    const CWordCounters& Counters() const { return counters_; }
    ItalicClass GetItalicClass() const { return counters_.Class(); }

    CWordVertex& Start() const;
    CWordVertex& End() const;
    const CWordGraph& WordGraph() const { return Start().WordGraph(); }
    // Indexed by `startCut`, `endCut` and the cuts' own indices.
    std::span<CImageSplitter* const> Cuts() const { return WordGraph().Cuts(); }
    CContextAnalyzer& Analyzer() const { return WordGraph().Analyzer(); }
    const CLeftContext& LeftContext() const { return *leftContext_; }
    const CLeftContext& InitialLeftContext() const { return *initialLeftContext_; }
    TextTypes LineFlags() const { return leftContext_->position.textType; }
    const CLeftContextTranslationsTable& GetTranslationTable() const;
    // The context under which the line agreement chose the reading.
    const std::optional<CWordContext>& Context() const { return context_; }

    // The height of small letters as learnt from the text, 0 while it is not known.
    int ReferenceHeight() const { return referenceHeight_; }
    // The reference height, or else the height measured on the line's image.
    int XHeight() const { return xHeight_; }
    // By how many pixels a hypothesis has thickened the strokes of the line.
    int StrokeOffset() const;
    // How badly the letters fit the heights carried over from earlier lines; never positive. It is kept in the variant.
    int GetGeometryEstimate(CContextVariant& variant) const;
    // Whether nothing speaks against the reading: it has no guessed letter, odd punctuation or heavy penalty.
    bool IsCleanVariant(CContextVariant& variant) const;

    // Grades of the best reading: worth a second look later, worth other hypotheses now, poor, without support.
    bool IsDoubtful() const;
    bool IsSuspicious() const;
    bool IsWeak() const;
    bool IsUnconfirmed() const;
    // 0: nothing confirms the word, 1: trigrams or a short match do, 2: a dictionary or a strict format does.
    int ConfirmationLevel() const;
    int CountSuperscriptLetters() const;
    // Whether digits and letters may have been confused, as when OCR-A is read as normal print.
    bool IsDigitMix() const;
    bool IsStrongDictionaryWord() const;
    bool IsSafeToMerge(const CContextFragment& next) const;

    bool EndsSentence() const;
    bool FollowsSentenceEnd() const;
    // Like FollowsSentenceEnd, but by ".!?" alone, and true at the start of a line.
    bool FollowsFullStop() const;
    bool IsGluedToNext() const;
    // Whether a space that follows is doubtful, which the host is told.
    bool IsLineBreakJoin() const;
    void SetSpaceAfter(bool isSpace);

private:
    const CLeftContext* initialLeftContext_;
    const CLeftContext* leftContext_;
    std::optional<CWordContext> context_;
    int referenceHeight_ = 0;
    int xHeight_ = 0;
    CWordStatistics statistics_;
    CWordCounters counters_;

    bool MayBePartOfBrokenWord() const;
    void GenerateReadings();
    int OrderClass() const;
};

} // namespace Kestrel
