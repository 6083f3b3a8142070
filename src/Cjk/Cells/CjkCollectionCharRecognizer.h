// Reads one CJK cell with all the levels of a collection. After a quick look it decides how much the font level should
// add: nothing, the neighbours of what has been found, or a search of its own.
#pragma once

#include "Cjk/Cells/CjkHighQualityCharRecognizer.h"

namespace Kestrel {

enum class CjkCollectionMode : uint16_t {
    // The simple and the CJK level.
    HighQuality = 0x1,
    Font = 0x2,
    // A cell of an odd size or place gets less of the font level.
    SizeGate = 0x4,
    SecondLevel = 0x8,
    Neighbours = 0x10,
    // The font level may search thoroughly, or alone.
    FullFont = 0x20,
    // A cell that cannot be an ideograph by its size is compared with none.
    GeometryShortCut = 0x40,
    GeometryPenalty = 0x80,
};
using CjkCollectionModes = Vsk::CFlags<CjkCollectionMode>;

struct CCjkRecognitionModes {
    CjkCollectionModes collection = CjkCollectionModes::FromWord(0xFF);
    CjkLevelModes cjk = FullCjkLevelModes;
    CjkLevelModes font = FullCjkLevelModes;
    CjkLanguageIndex language = CjkLanguageIndex::Default;
};

class CCjkCollectionCharRecognizer {
public:
    // The cell must not be empty; its x-height is the height of an ideograph. The result may have variants already.
    CCjkCollectionCharRecognizer(const CRecognizerImage& cell, const CCjkCollectionPatterns& collection,
                                 CRecResult& result, const CCjkRecognitionModes& modes = {});

    // Once only.
    void Recognize();
    // Lowers the variants of the result whose graphemes do not fit the cell's size and place in its line.
    void ApplyGeometryPatternPenalty();
    // Raises a variant towards the best that a classifier says of it, and lowers it by its geometry penalty.
    static void CorrectVariant(CRecVariant& variant);

    const CCjkHighQualityCharRecognizer& HighQualityStage() const { return highQuality_; }
    // Whether that stage has answered without the font level's candidates.
    bool IsHighQualityAnswer() const { return isHighQualityAnswer_; }
    const CGeneralSearch& FontSearch() const { return font_.Search(); }

private:
    enum class Strategy { FontSearch, HighQualityOnly, Neighbours };

    const CRecognizerImage& cell_;
    const CCjkCollectionPatterns& collection_;
    CRecResult& result_;
    size_t firstNewIndex_;
    CjkCollectionModes modes_;
    // Korean has its punctuation in the CJK level.
    bool usesSimpleLevel_;
    const CCjkHeuristics& heuristics_;
    CCjkHighQualityCharRecognizer highQuality_;
    CCjkCharRecognizer font_;
    // Which takes the place of the font level's own search.
    bool hasTriedNeighbours_ = false;
    bool isHighQualityAnswer_ = false;

    bool HasFullFont() const { return modes_.HasAll({ CjkCollectionMode::Font, CjkCollectionMode::FullFont }); }
    bool IsTooOddForIdeograph() const;
    void RecognizeOddCell();
    void RunFirstPass();
    void RunSecondPass();
    Strategy ChooseStrategy() const;
    std::optional<Strategy> JudgeSize() const;
    bool AreDistancesGood() const;
    void RunNeighbourStage();
    void FinishHighQuality();
    void FinishAllLevels();
    void CorrectResult();
};

} // namespace Kestrel
