/*
 * Turns each parameter set of the host into an entry that refers to a context analyzer and, if the
 * set may have one, to a user-pattern cache, both of which other sets can share. Methods that take
 * an id go through Find, which refuses unknown ones. The rest walk the caches or analyzers
 * themselves, whichever set they belong to.
 */
#include "Session/RecognizerParamsPool.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Platform/Morphology/CacheDictionary.h"
#include "Platform/Vsk/Setup.h"

#include <Kestrel/RecognizerSession.h>

#include <filesystem>

namespace Kestrel {
namespace {

const Vsk::CCacheSetup<bool> UseCache("Kestrel\\Control", "UseCache", true);
const Vsk::CTaskOption<bool> TaskUsesCache("UseCache", true);

// Everything here must hold at once. One language that turns on the cjk or vietnamese switch
// leaves the whole set without a cache, and then GetCache gives null and KeepUserPatterns does
// nothing.
bool UsesUserPatternCache(const CRecognizerParams& params)
{
    const CLanguageSwitches languages(GetLanguageIds(params.textLanguage));
    return UseCache.Get() && TaskUsesCache.Get() && params.textStyle != TextStyle::Index && !languages.cjk
           && !languages.vietnamese && !params.processingFlags.Has(ProcessingFlag::NoUserPatternCache);
}

} // namespace

CRecognizerParamsPool::~CRecognizerParamsPool()
{
    // An analyzer must not follow the graphemes that go with a cache: at exit, the tables for that may be gone.
    const CUserGraphemesUpdate update;
    // The entries go while `update` is alive. The pools of analyzers and caches are declared
    // before params_, so they outlive the references that the entries hold.
    params_ = {};
}

int CRecognizerParamsPool::RegisterParams(const CRecognizerParams& params, ITrainingMessages* messages)
{
    return params_.Acquire(
        params,
        [&] {
            return std::make_unique<CParamsEntry>(
                CParamsEntry{ params, AcquireContext(params), AcquireCache(params, messages) });
        });
}

CPoolReference<CRecognizerParamsPool::CContextEntry>
CRecognizerParamsPool::AcquireContext(const CRecognizerParams& params)
{
    // Sets that differ only in other things, such as the file of user patterns, share one
    // analyzer, along with the words it has learned.
    const CContextEntry::Key key(params.textLanguage, params.flags.Has(ParamsFlag::DetectLanguages));
    return { contexts_, contexts_.Acquire(key, [&] { return std::make_unique<CContextEntry>(key); }) };
}

CPoolReference<CUserPatternsEntry> CRecognizerParamsPool::AcquireCache(const CRecognizerParams& params,
                                                                       ITrainingMessages* messages)
{
    if (!UsesUserPatternCache(params))
        return {};
    const std::string& file = params.userPatternsFile;
    // Two spellings of one path, such as "a/../b" and "b", must give one key, or the same file
    // would have two caches. The file need not exist yet. Sets without a file share the empty key.
    const std::string path =
        file.empty() ? file : std::filesystem::weakly_canonical(std::filesystem::absolute(file)).string();
    const bool mayBeNew = params.flags.Has(ParamsFlag::TrainUserPatterns);
    return { caches_,
             caches_.Acquire(path, [&] { return std::make_unique<CUserPatternsEntry>(path, mayBeNew, messages); }) };
}

bool CRecognizerParamsPool::Release(int id, bool keep)
{
    // Now, because the destructor of the user patterns could not report that their file cannot be written. Others may
    // use them still, or be kept without a user.
    const CParamsEntry& entry = Find(id);
    // With two sets on one file, releasing the first calls Write, as the other still refers to the
    // cache. Releasing the second calls Save, or Write if it is kept. This comes before the
    // release, so when it throws the set is still registered.
    if (params_.IsLastReference(id) && entry.cache)
        !keep&& entry.cache.IsLast() ? entry.cache->Save() : entry.cache->Write();
    return params_.Release(id, keep);
}

const CRecognizerParamsPool::CParamsEntry& CRecognizerParamsPool::Find(int id) const
{
    // Being in the pool is not enough: a set that is kept without a user has an id, but the host
    // may not use it.
    if (!params_.IsReferenced(id))
        Vsk::GenerateCheck(ERR_KS_UNKNOWN_PARAMS, std::to_string(id));
    return params_[id];
}

CCache* CRecognizerParamsPool::GetCache(int id, bool isScratch) const
{
    const CParamsEntry& entry = Find(id);
    if (!entry.cache)
        return nullptr;
    return isScratch ? &entry.cache->ScratchCache() : &entry.cache->MainCache();
}

void CRecognizerParamsPool::KeepUserPatterns(int id, LabelOrigins origins) const
{
    if (const CParamsEntry& entry = Find(id); entry.cache)
        entry.cache->MarkUnsaved(origins);
}

void CRecognizerParamsPool::SaveUserPatterns(bool areInUse) const
{
    for (const int id : caches_.CollectIds())
        areInUse ? caches_[id].Write() : caches_[id].Save();
}

void CRecognizerParamsPool::DiscardUserPatterns() const
{
    for (const int id : caches_.CollectIds())
        caches_[id].Discard();
}

void CRecognizerParamsPool::DropScratchCaches() const
{
    for (const int id : caches_.CollectIds())
        caches_[id].DropScratchCache();
}

void CRecognizerParamsPool::PrepareCachesForPage() const
{
    for (const int id : caches_.CollectIds())
        caches_[id].PrepareForPage();
}

void CRecognizerParamsPool::ClearMorphologyWords() const
{
    // Words that the host has added stay. CRecognizerSession::ClearUserWords is what removes both
    // sorts.
    for (const int id : contexts_.CollectIds())
        contexts_[id].analyzer.CacheDictionary().Clear(Morphology::LearnedWords);
}

CGridSet CRecognizerParamsPool::GetAllGraphemes() const
{
    CGridSet graphemes;
    for (const int id : contexts_.CollectIds())
        graphemes |= contexts_[id].analyzer.Alphabets().allGraphemes;
    return graphemes;
}

} // namespace Kestrel
