// What the page driver needs of the session that runs it.
#pragma once

#include "Graphemes/Languages/LanguageIdSet.h"

#include <Kestrel/PageBlock.h>

namespace Kestrel {

class CCache;
class CContextAnalyzer;

class IPageSession {
public:
    // These throw ERR_KS_UNKNOWN_PARAMS for an id that is not registered.
    virtual const CRecognizerParams& GetParams(int paramsId) const = 0;
    virtual const CContextAnalyzer& GetContextAnalyzer(int paramsId) const = 0;
    // Null when the parameter set has no user-pattern cache.
    virtual const CCache* GetCache(int paramsId) = 0;

    // Makes the block's parameter set current, restricted to the languages; an empty set stands for all.
    virtual void SetupBlock(const CPageBlock& block, const CLanguageIdSet& languages) = 0;
    virtual void SetupLanguages(const CLanguageIdSet& languages, bool isDetection) = 0;
    // Whether the text gets all the readings of each word and of each character: until the next SetupBlock, in place of
    // what the parameter set says.
    virtual void KeepVariants(bool ofWords, bool ofCharacters) = 0;
    // While this is on, the user patterns learn into empty caches that are thrown away afterwards.
    virtual void UseScratchCaches(bool isOn) = 0;
    // Forgets the words that the dictionaries have learned from the page so far.
    virtual void ClearMorphologyWords() = 0;

protected:
    ~IPageSession() = default;
};

} // namespace Kestrel
