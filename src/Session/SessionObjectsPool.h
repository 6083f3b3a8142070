// Entries that are expensive to build, shared by equal requests and addressed by ids that count from 1.
#pragma once

#include <Kestrel/Errors.h>

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

namespace Kestrel {

// An Entry has a member `key`.
template <class Entry>
class CSessionObjectsPool {
public:
    // Adds a reference to the entry with that key, which `create` makes when there is none. When it throws, the pool
    // stays as it was.
    template <class Key, class Create>
    int Acquire(const Key& key, Create create)
    {
        auto slot =
            std::ranges::find_if(slots_, [&](const Slot& slot) { return slot.entry && slot.entry->key == key; });
        if (slot == slots_.end()) {
            std::unique_ptr<Entry> entry = create();
            slot = std::ranges::find_if(slots_, [](const Slot& slot) { return !slot.entry; });
            if (slot == slots_.end())
                slot = slots_.emplace(slot);
            slot->entry = std::move(entry);
        }
        ++slot->references;
        return static_cast<int>(slot - slots_.begin()) + 1;
    }

    // Returns whether references remain. A kept entry stays without any until DestroyUnused.
    bool Release(int id, bool keep)
    {
        VSK_ASSERT(IsReferenced(id));
        Slot& slot = slots_[id - 1];
        if (--slot.references == 0 && !keep)
            slot.entry.reset();
        return slot.references > 0;
    }

    void DestroyUnused()
    {
        for (Slot& slot : slots_)
            if (slot.references == 0)
                slot.entry.reset();
    }

    // Whether Release would leave none.
    bool IsLastReference(int id) const { return IsReferenced(id) && slots_[id - 1].references == 1; }
    bool IsReferenced(int id) const { return id >= 1 && id <= std::ssize(slots_) && slots_[id - 1].references > 0; }

    Entry& operator[](int id) const
    {
        VSK_ASSERT(IsReferenced(id));
        return *slots_[id - 1].entry;
    }

    // Of the entries that have references.
    std::vector<int> CollectIds() const
    {
        std::vector<int> ids;
        for (int id = 1; id <= std::ssize(slots_); ++id)
            if (IsReferenced(id))
                ids.push_back(id);
        return ids;
    }

private:
    struct Slot {
        std::unique_ptr<Entry> entry;
        int references = 0;
    };

    std::vector<Slot> slots_;
};

// Holds one reference to an entry, or none.
template <class Entry>
class CPoolReference {
public:
    CPoolReference() = default;
    CPoolReference(CSessionObjectsPool<Entry>& pool, int acquiredId) : pool_(&pool), id_(acquiredId) {}
    CPoolReference(CPoolReference&& other) noexcept : pool_(std::exchange(other.pool_, nullptr)), id_(other.id_) {}
    ~CPoolReference()
    {
        if (pool_)
            pool_->Release(id_, false);
    }

    explicit operator bool() const { return pool_ != nullptr; }
    bool IsLast() const { return pool_->IsLastReference(id_); }
    Entry* operator->() const { return &(*pool_)[id_]; }

private:
    CSessionObjectsPool<Entry>* pool_ = nullptr;
    int id_ = 0;
};

} // namespace Kestrel
