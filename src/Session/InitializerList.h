// Start-up and shut-down steps that run in a fixed order and are undone in the opposite one.
#pragma once

#include <cstddef>
#include <vector>

namespace Kestrel {

struct CInitializerRecord {
    int order = 0;
    // Either may be null.
    void (*initialize)() = nullptr;
    void (*deinitialize)() = nullptr;
};

class CInitializerList {
public:
    // Only while the list is not initialized. No two records have the same order.
    void AddInitializer(const CInitializerRecord& record);
    // Takes a record of the list out, without undoing its step.
    void RemoveInitializer(int order);

    // When a step fails, those before it are undone and its exception goes on.
    void DoInitialization();
    // When a step fails, the rest are still undone, and the first exception goes on.
    void DoDeinitialization();

private:
    void UndoTheRest(const char* operation);

    std::vector<CInitializerRecord> records_;
    size_t doneCount_ = 0;
};

} // namespace Kestrel
