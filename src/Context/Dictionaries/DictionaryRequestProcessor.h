// The dictionaries that serve one word model, and the way in which it asks them.
#pragma once

#include "Context/Dictionaries/DictionaryRequest.h"
#include "Platform/Machines/Machine.h"
#include "Platform/Morphology/Engine.h"

#include <memory>
#include <vector>

namespace Kestrel {

class IExternalDictionary;
struct CBaseLanguage;
struct CDictionaryDescription;
struct CTextLanguages;

class CDictionaryRequestProcessor {
public:
    using Cache = Morphology::CCacheDictionary;
    using Owner = std::unique_ptr<CDictionaryRequestProcessor>;

    // Each gives null when there is no dictionary to ask.
    static Owner ForLanguage(const CBaseLanguage& language, const Cache& cache, bool allowsNumbersInCompounds);
    // For compounds with a part from each language.
    static Owner ForLanguagePair(const CBaseLanguage& first, const CBaseLanguage& second, const Cache& cache,
                                 bool allowsNumbersInCompounds);
    static Owner ForMixedWords(const CTextLanguages& text, const Cache& cache);
    static Owner ForProhibitedWords(const CTextLanguages& text);

    // A check takes a word whose letters are settled; a search takes alternatives and wildcards.
    bool AllowsExactCheck() const { return allowsExactCheck_; }
    bool AllowsSearch() const;
    std::vector<CDictionaryResult> ProcessRequest(const CDictionaryRequest& request, bool search) const;

    // Only the dictionaries of a single language can be read letter by letter; for others, both find nothing.
    // The lengths, ascending, at which the start of the text may be a word of one of the word lists.
    std::vector<int> FindPrefixLengths(Morphology::CFuzzyWord text) const;
    // Accepts the words of all the dictionaries. Null when the host does not let one of its own be read so.
    Machines::MachinePtr CreateMachine() const;

private:
    // The word lists that are asked together.
    struct CRun {
        std::vector<Morphology::CMorphologyDictionaryDescription> dictionaries;
        Vsk::CUnicodeSet ignorable;
        int weight;
    };

    struct CExternalRun {
        std::shared_ptr<IExternalDictionary> dictionary;
        int weight;
    };

    static Owner KeepIfUseful(CDictionaryRequestProcessor processor);
    void AddWordLists(const CBaseLanguage& language);
    std::vector<Morphology::CAnswer> Ask(const CRun& run, Morphology::CFuzzyWord word, bool search) const;

    std::vector<CRun> runs_;
    std::vector<CExternalRun> externalRuns_;
    const Cache* cache_ = nullptr;
    bool servesOneLanguage_ = false;
    bool isRightToLeft_ = false;
    bool allowsExactCheck_ = true;
    bool allowsNumbersInCompounds_ = false;
};

} // namespace Kestrel
