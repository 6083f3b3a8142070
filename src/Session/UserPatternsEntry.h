// The user-pattern cache of the parameter sets that name one file, or none.
#pragma once

#include "Patterns/Cache/Cache.h"

namespace Kestrel {

class CUserPatternsEntry {
public:
    // Loads the file, when there is one. With `mayBeNew` it need not exist yet.
    CUserPatternsEntry(std::string canonicalPath, bool mayBeNew);
    // Saves what is unsaved. A failure goes unnoticed here, so call Save first.
    ~CUserPatternsEntry();

    const std::string key;

    // With `isTraining`, the next Save writes the file.
    CCache& MainCache(bool isTraining);
    CCache& ScratchCache();
    void DropScratchCache() { scratch_ = nullptr; }
    void PrepareForPage();
    void Save();

private:
    Vsk::CPtr<CCache> main_ = Vsk::MakeObject<CCache>();
    Vsk::CPtr<CCache> scratch_;
    bool hasUnsavedTraining_ = false;
};

} // namespace Kestrel
