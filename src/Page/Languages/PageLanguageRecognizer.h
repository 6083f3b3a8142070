// Finds out which of many languages a block is written in, from a quick reading of it: by the words that each
// language's dictionaries hold, and by the letters that only it has.
#pragma once

#include "Context/Analyzer/BaseLanguage.h"

#include <Kestrel/RecognizedText.h>

#include <span>

namespace Kestrel {

enum class DetectionStatus { Confident, FewWords, Doubtful, Undecided };

struct CBlockLanguages {
    CLanguageIdSet languages;
    DetectionStatus status = DetectionStatus::Undecided;
    // For each line, those in whose letters it is written, whether or not its words are known.
    std::vector<CLanguageIdSet> byLetters{};
};

class CPageLanguageRecognizer {
public:
    // The languages of the parameters, or Undecided when they ask for detection. It is no use with ideographs, whose
    // words are too short to tell their language by.
    static CBlockLanguages GetBlockLanguages(const CRecognizerParams& params);

    explicit CPageLanguageRecognizer(const CTextLanguages& textLanguage);

    // The words of the text have all their readings. Call it once.
    CBlockLanguages Evaluate(const CBlockText& text);

private:
    struct Tally {
        int words = 0;
        int letters = 0;

        void Add(const CRecognizerTextWordVariant& word);
        double MeanLength() const { return words == 0 ? 0 : static_cast<double>(letters) / words; }
    };

    struct CLanguageCandidate {
        const CBaseLanguage* language = nullptr;
        CLanguageIdSet dictionaryLanguages;
        Tally dictionaryWords;
        // Those of them that have no other reading in another language.
        Tally unambiguousWords;
    };

    void CountWord(const CRecognizerTextWord& word);
    CBlockLanguages FindByWords() const;
    CBlockLanguages EvaluateFewWords() const;
    CLanguageIdSet FindByLetters(std::u16string text) const;
    template <class Rule>
    CLanguageIdSet Select(Rule rule) const;
    CLanguageIdSet FindByExclusiveLetters(const CLanguageIdSet& selected) const;

    std::vector<CLanguageCandidate> candidates_;
    std::vector<const CRecognizerTextWord*> words_;
    int confirmedWordCount_ = 0;
};

// Lets the blocks whose languages are in doubt profit from what was found in the others.
void DistributeLanguages(const CLanguageIdSet& confirmed, const CLanguageIdSet& found,
                         std::span<CBlockLanguages> blocks);

} // namespace Kestrel
