// Watches a page and its readings for what is likely to hurt the result, and tells the host.
#pragma once

#include "Page/Blocks/BlockLayoutOptimizer.h"
#include "Page/Languages/PageLanguageRecognizer.h"

#include <Kestrel/RecognizerSession.h>

namespace Kestrel {

class CContextVariant;
class CLine;
class CLineFragment;
class CNormalHypothesis;

class CRecognizerTips {
public:
    // Without a callback there are no tips.
    CRecognizerTips(const CBlockLayoutOptimizer& layout, IRecognizerCallback* callback)
        : layout_(layout), callback_(callback)
    {
    }

    void CheckPage(IPageSession& session) const;
    void CheckDetectedLanguages(std::span<const CBlockLanguages> blocks);
    void CheckFilteredLine(const CLine& line) const;
    void CheckLine(const CNormalHypothesis& reading, bool isDetectingLanguages);

private:
    // Of the words of natural languages.
    struct WordCounts {
        int testedByDictionary = 0;
        int confirmed = 0;
        int testedByTrigrams = 0;
        int withKnownTrigrams = 0;
    };

    struct CellCounts {
        int all = 0;
        // Read as something other than what they look like.
        int odd = 0;
        int cutThroughInk = 0;
        // Of confirmed words, and of letters that are printed in one piece; with the breaks inside them.
        int solid = 0;
        int breaks = 0;
    };

    void IssueTip(int block, Tip tip, const std::string& text = {}) const;
    bool WantsDetection(int block) const;

    void CheckUserPatterns(int block, IPageSession& session) const;
    void CheckLanguageCount(int block) const;
    void CheckLineHeights() const;
    void CheckResolution(int block) const;

    void CountFragment(const CLineFragment& fragment);
    void CountWord(const CContextVariant& word);
    void CountCells(const CContextVariant& word);
    bool CheckTextStyle(int block, bool byPitchOnly) const;
    bool CheckStrokes(int block, bool isStrict) const;
    bool CheckLanguage(int block) const;

    const CBlockLayoutOptimizer& layout_;
    IRecognizerCallback* callback_;
    bool isLineTipGiven_ = false;
    int readingCount_ = 0;
    int quality_ = 0;
    int fragmentCount_ = 0;
    double relativeStrokeWidthSum_ = 0;
    int fragmentsMeantFixedPitch_ = 0;
    int fragmentsFoundFixedPitch_ = 0;
    WordCounts words_;
    CellCounts cells_;
};

} // namespace Kestrel
