/*
 * Keeps the patterns of one file in memory and writes back the origins marked as unsaved. The
 * constructor loads the file at once; after Save or Discard, needsReload_ makes the next MainCache
 * call load it again. With an empty key there is no file, and the patterns live in memory only.
 */
#include "Session/UserPatternsEntry.h"

#include "Platform/Vsk/Files.h"

#include <Kestrel/Training.h>

#include <filesystem>

namespace Kestrel {

CUserPatternsEntry::CUserPatternsEntry(std::string canonicalPath, bool mayBeNew, ITrainingMessages* messages)
    : key(std::move(canonicalPath)),
      mayBeNew_(mayBeNew),
      onDamage_(messages ? DamagedFile::KeepReadablePatterns : DamagedFile::Refuse)
{
    // Before anybody spends an hour on teaching.
    if (messages && mayBeNew && !key.empty())
        Vsk::CheckCanSaveFile(key);
    const CacheLoadFlags repairs = key.empty() ? CacheLoadFlags() : Load();
    if (messages && repairs.HasAny(RepairsWorthSaving) && messages->Ask(TrainingQuestion::SaveConverted, key))
        main_->Save(key, AllLabelOrigins);
}

CUserPatternsEntry::~CUserPatternsEntry()
{
    try {
        Save();
    } catch (const std::exception&) {
        // The old file is still whole.
    }
}

CacheLoadFlags CUserPatternsEntry::Load()
{
    std::error_code error;
    // On an error file_size returns the largest value, not 0, so errors other than a missing new
    // file go on to cache->Load.
    const bool isEmpty =
        std::filesystem::file_size(key, error) == 0 || (mayBeNew_ && error == std::errc::no_such_file_or_directory);
    const auto cache = Vsk::MakeObject<CCache>();
    const CacheLoadFlags repairs = isEmpty ? CacheLoadFlags() : cache->Load(key, AllLabelOrigins, onDamage_);
    // Reached only when loading succeeded: after an exception the old cache and needsReload_ stay,
    // and the next MainCache call tries again.
    main_ = cache;
    isFileOfLearned_ = cache->HasLearnedPatterns();
    needsReload_ = false;
    return repairs;
}

CCache& CUserPatternsEntry::MainCache()
{
    if (needsReload_)
        Load();
    return *main_;
}

CCache& CUserPatternsEntry::ScratchCache()
{
    if (!scratch_)
        scratch_ = Vsk::MakeObject<CCache>();
    return *scratch_;
}

void CUserPatternsEntry::PrepareForPage()
{
    DropScratchCache();
    MainCache().TrimReliability();
}

void CUserPatternsEntry::MarkUnsaved(LabelOrigins origins)
{
    if (!key.empty())
        unsaved_ |= origins;
}

void CUserPatternsEntry::Write()
{
    if (!unsaved_.IsEmpty())
        MainCache().Save(key, isFileOfLearned_ ? AllLabelOrigins : unsaved_);
}

void CUserPatternsEntry::Save()
{
    // If writing throws, Discard is skipped and the origins stay marked, so the destructor tries
    // once more.
    Write();
    Discard();
}

void CUserPatternsEntry::Discard()
{
    unsaved_ = {};
    needsReload_ = !key.empty();
}

} // namespace Kestrel
