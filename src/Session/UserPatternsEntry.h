// The user-pattern cache of the parameter sets that name one file, or none.
#pragma once

#include "Patterns/Cache/Cache.h"

namespace Kestrel {

class ITrainingMessages;

class CUserPatternsEntry {
public:
    // Loads the file, when there is one. With `mayBeNew` it need not exist yet. A damaged one is refused, unless there
    // is somebody to be asked whether what can be read of it should be saved.
    CUserPatternsEntry(std::string canonicalPath, bool mayBeNew, ITrainingMessages* messages);
    // Saves what is unsaved. A failure goes unnoticed here, so call Save first.
    ~CUserPatternsEntry();

    const std::string key;

    CCache& MainCache();
    CCache& ScratchCache();
    void DropScratchCache() { scratch_ = nullptr; }
    void PrepareForPage();

    // The next Save writes the patterns of these origins, and learned ones if the file had any.
    void MarkUnsaved(LabelOrigins origins);
    // What Save does, while the main cache is in use.
    void Write();
    // After either, the main cache is read from the file again, which the host may have edited in between.
    void Save();
    void Discard();

private:
    CacheLoadFlags Load();

    bool mayBeNew_;
    DamagedFile onDamage_;
    Vsk::CPtr<CCache> main_ = Vsk::MakeObject<CCache>();
    Vsk::CPtr<CCache> scratch_;
    bool isFileOfLearned_ = false;
    LabelOrigins unsaved_;
    bool needsReload_ = false;
};

} // namespace Kestrel
