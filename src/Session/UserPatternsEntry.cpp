#include "Session/UserPatternsEntry.h"

#include <filesystem>

namespace Kestrel {

CUserPatternsEntry::CUserPatternsEntry(std::string canonicalPath, bool mayBeNew) : key(std::move(canonicalPath))
{
    if (key.empty())
        return;
    std::error_code error;
    const bool isEmpty = std::filesystem::file_size(key, error) == 0;
    if (!isEmpty && !(mayBeNew && error == std::errc::no_such_file_or_directory))
        main_->Load(key, AllLabelOrigins);
}

CUserPatternsEntry::~CUserPatternsEntry()
{
    try {
        Save();
    } catch (const std::exception&) {
        // The old file is still whole.
    }
}

CCache& CUserPatternsEntry::MainCache(bool isTraining)
{
    hasUnsavedTraining_ |= isTraining && !key.empty();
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
    main_->TrimReliability();
}

void CUserPatternsEntry::Save()
{
    if (hasUnsavedTraining_)
        main_->Save(key, AllLabelOrigins);
    hasUnsavedTraining_ = false;
}

} // namespace Kestrel
