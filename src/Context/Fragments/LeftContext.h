// What the reading of a text carries from word to word: where it stands, what the earlier words taught about heights,
// language and letter shapes, and how each kind of hypothesis has fared. Copies are cheap: the large members are
// shared until one copy changes them.
#pragma once

#include "Context/Geometry/HeightHistogram.h"
#include "Lines/Graph/FragmentOwner.h"
#include "Platform/Vsk/Rational.h"

#include <array>
#include <memory>
#include <optional>
#include <vector>

namespace Kestrel {

class CContextAnalyzer;
class CContextFragment;
class CContextVariant;
class CLeftContextTranslationsTable;
class CLine;
class CModel;

// An assumption under which the readings of a word are compared.
struct CWordContext {
    // The language of the neighbouring word, 0 when it has none.
    LanguageId language = 0;
    // The height of small letters, 0 when it is not known.
    int xHeight = 0;
    // The height is well established, not just one of the peaks of a histogram.
    bool isSure = false;
    // The heights carried over from earlier lines have held for every word of this line.
    bool isCarriedHeightTrusted = false;
    // The slant of the next word; nothing at the end of a line.
    std::optional<bool> isNextItalic = {};
};

struct CRunningMean {
    double mean = 0;
    int count = 0;

    void Add(double value) { mean += (value - mean) / ++count; }
};

// The proportions (width over height) and habits of the font.
struct CLetterShapes {
    int cShapeAsC = 0;
    int cShapeAsE = 0;
    int eShapeAsE = 0;
    CRunningMean zeroAspect;
    // Of the letter O, as a multiple of the mean letter's.
    CRunningMean relativeOAspect;
    CRunningMean wordAspect;
    // Of the last digit one with a flag and no serifs; 0 when the font's ones look different.
    double digitOneAspect = 0;

    bool IsTooNarrowForOne(double aspect) const { return 5 * aspect < 3 * digitOneAspect; }
};

// How the kinds of hypothesis fared that were tried on a piece: whether each won, and nothing for those not tried.
struct CHypothesisTrials {
    std::optional<bool> superThin = {};
    std::optional<bool> extendedContrast = {};
    std::optional<bool> fax = {};
    std::optional<bool> filter = {};
    int filterMode = 0;
    bool isItalicAttempt = false;
    bool isDoubtful = false;
};

class CLeftContext : public CFragmentOwner {
public:
    static constexpr int FilterModeCount = 4;

    CLeftContext();

    // Kept by AddTrials.
    int doubtfulPieces = 0;
    int italicAttempts = 0;
    CHypothesisRecord extendedContrast;
    CHypothesisRecord fax;
    std::array<CHypothesisRecord, FilterModeCount> filters;
    bool superThinWonLast = false;

    // Kept by AddWinner. The steps and the slant are those of the last slanted winner.
    int stepsSinceSlant = 0;
    Vsk::rational knownSlant;
    bool isLastWinnerSlanted = false;
    int gothicRun = 0;
    // Letters in the current run of confident winners.
    int letterRun = 0;

    // Kept by FinishPieces. False when the last word read may go on in the next line.
    bool isLastWordComplete = true;
    int piecesRead = 0;
    // False while a piece is read that may end in half a word.
    bool isPieceComplete = true;

    // Kept by AddWord.
    int currentLine = 0;
    int wordCount = 0;
    // The sum of the words' ordinals, and the largest in the current run.
    int ordinalSum = 0;
    int largestOrdinal = 0;
    // Consecutive words read along their best path without a dictionary's help.
    int plainRun = 0;
    // 0 to 5: how many of the recent words a dictionary held.
    int dictionaryLevel = 0;
    bool isSmallCaps = false;
    bool followsSentenceEnd = true;
    CLetterShapes shapes;

    // The height that words with digits agreed on, and how many had old-style and ordinary digits.
    int digitHeight = 0;
    int oldStyleNumberCount = 0;
    int ordinaryNumberCount = 0;

    // The most recent first. `language` follows them with some inertia: `languageConfidence` is 0 to 3.
    std::vector<LanguageId> recentLanguages;
    int languageConfidence = 0;
    bool isLatinLanguage = false;

    void StartLine(const CLine& line, const CContextAnalyzer& analyzer);
    void AddWord(const CContextFragment& word);
    void FinishPieces(int count, bool isWordComplete);
    void AddTrials(const CHypothesisTrials& trials);
    // The slant of the reading that won a piece, and its letters if most of them are known.
    void AddWinner(Vsk::rational slant, std::optional<int> knownLetters);

    bool IsFilterModeProven(int mode) const;
    bool IsNearDigitHeight(int height) const;
    // The language of the last word that had one.
    LanguageId MostRecentLanguage() const;
    // The place of `id` among the recent languages; their count when it is not there.
    int LanguageRank(LanguageId id) const;

    // The heights of this line's words alone, and with those carried over from earlier lines.
    const CHeightHistogram& MeasuredHeights() const { return *measuredHeights_; }
    const CHeightHistogram& CarriedHeights() const { return *carriedHeights_; }
    bool IsCarriedHeightTrusted() const { return isCarriedHeightTrusted_; }
    // Which grapheme each character has been seen as, in the font that `isGothicFont` and `isItalic` name.
    const CLeftContextTranslationsTable& Translations(bool isGothicFont, bool isItalic, bool isRightToLeft) const;

private:
    // Upright, italic and Gothic.
    std::array<std::shared_ptr<CLeftContextTranslationsTable>, 3> translations_;
    std::shared_ptr<CHeightHistogram> measuredHeights_;
    std::shared_ptr<CHeightHistogram> carriedHeights_;
    bool isCarriedHeightTrusted_ = true;

    void AddHeights(const CContextFragment& word);
    void AddLetterShapes(const CContextVariant& variant);
    void TrackBaseRow(const CContextFragment& word);
    void TrackLanguage(const CContextVariant& variant);
    void TrackDigitHeight(const CContextFragment& word);
};

// One to three x-heights under which the line that ends with `word` is worth reading.
std::vector<CWordContext> GetHeightHints(const CContextFragment& word);

} // namespace Kestrel
