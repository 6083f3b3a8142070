// The parameter sets that the host has registered, and the expensive things that they share: a context analyzer for
// each text language and a user-pattern cache for each file.
#pragma once

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Session/SessionObjectsPool.h"
#include "Session/UserPatternsEntry.h"

namespace Kestrel {

class CRecognizerParamsPool {
public:
    CRecognizerParamsPool() = default;
    ~CRecognizerParamsPool();

    // When it throws, the pool is as it was. `messages` may be null.
    int RegisterParams(const CRecognizerParams& params, ITrainingMessages* messages);
    bool Release(int id, bool keep);
    void DestroyUnused() { params_.DestroyUnused(); }
    std::vector<int> CollectIds() const { return params_.CollectIds(); }

    // These throw ERR_KS_UNKNOWN_PARAMS for an id that is not registered.
    const CRecognizerParams& GetParams(int id) const { return Find(id).key; }
    CContextAnalyzer& GetContextAnalyzer(int id) const { return Find(id).context->analyzer; }
    // Null when the set has none.
    CCache* GetCache(int id, bool isScratch) const;

    // The set is about to learn or be taught, so its file will be written with the patterns of these origins.
    void KeepUserPatterns(int id, LabelOrigins origins) const;
    void SaveUserPatterns(bool areInUse) const;
    void DiscardUserPatterns() const;
    void DropScratchCaches() const;
    void PrepareCachesForPage() const;
    void ClearMorphologyWords() const;
    CGridSet GetAllGraphemes() const;

private:
    struct CContextEntry {
        // The text language, and whether its languages are to be detected.
        using Key = std::pair<CTextLanguage, bool>;
        explicit CContextEntry(const Key& key) : key(key), analyzer(key.first, key.second) {}

        const Key key;
        CContextAnalyzer analyzer;
    };

    struct CParamsEntry {
        CRecognizerParams key;
        CPoolReference<CContextEntry> context;
        CPoolReference<CUserPatternsEntry> cache;
    };

    const CParamsEntry& Find(int id) const;
    CPoolReference<CContextEntry> AcquireContext(const CRecognizerParams& params);
    CPoolReference<CUserPatternsEntry> AcquireCache(const CRecognizerParams& params, ITrainingMessages* messages);

    CSessionObjectsPool<CContextEntry> contexts_;
    CSessionObjectsPool<CUserPatternsEntry> caches_;
    CSessionObjectsPool<CParamsEntry> params_;
};

} // namespace Kestrel
