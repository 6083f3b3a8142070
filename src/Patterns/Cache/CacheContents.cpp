/*
 * Keeps the entries in a map that owns them by id, and their order in two lists of plain pointers,
 * which stay valid because an entry never moves in memory. Each editing method passes through
 * CountStep, which stores the means to reverse the change while recording is on and advances the
 * step. RollBack applies those records from the latest backwards. Deleting, moving, relabelling
 * and rolling back also renew identity_, so that answers found earlier can be recognized as
 * outdated.
 */
#include "Patterns/Cache/CacheContents.h"

#include <algorithm>

namespace Kestrel {

bool CCacheEntry::HasUserLabel() const
{
    return std::ranges::any_of(labels, &CCachePatternLabel::isUser);
}

CCacheContents::CList CCacheContents::GetAll() const
{
    CList all = lists_[0];
    all.insert(all.end(), lists_[1].begin(), lists_[1].end());
    return all;
}

const CCacheEntry* CCacheContents::Find(int id) const
{
    const auto found = entries_.find(id);
    return found == entries_.end() ? nullptr : found->second.get();
}

const CCacheEntry& CCacheContents::Get(int id) const
{
    const CCacheEntry* const entry = Find(id);
    VSK_ASSERT(entry);
    return *entry;
}

// A linear search by address in the list that isItalic names; an entry that is not there would
// give the length of the list.
int CCacheContents::GetPlace(const CCacheEntry& entry) const
{
    const CList& list = lists_[entry.isItalic];
    return static_cast<int>(std::ranges::find(list, &entry) - list.begin());
}

// The record is made only while recording, which spares the copies of labels otherwise. It must
// describe the state before the change, so callers that edit in place call this first.
template <class MakeRecord>
void CCacheContents::CountStep(MakeRecord makeRecord)
{
    if (isRecording_)
        undoRecords_.emplace_back(makeRecord());
    ++step_;
}

const CCacheEntry& CCacheContents::Append(bool isItalic, CCachePattern pattern)
{
    // Rolling back does not lower lastId_, so the id of an undone pattern is not given out again.
    const int id = ++lastId_;
    Insert(std::make_unique<CCacheEntry>(CCacheEntry{ id, isItalic, std::move(pattern) }),
           static_cast<int>(lists_[isItalic].size()));
    CountStep([&] { return CAdded{ id }; });
    return *lists_[isItalic].back();
}

void CCacheContents::Delete(const CCacheEntry& entry)
{
    identity_ = {};
    // While recording, the entry lives on in the undo record and can return at the same address.
    // Otherwise it is destroyed when this method returns, and the caller's reference dies with it.
    CDeleted record = Extract(entry.id);
    CountStep([&] { return std::move(record); });
}

void CCacheContents::Move(const CCacheEntry& entry, bool isItalic, int place)
{
    identity_ = {};
    // The old list and place are noted before Relocate changes them. Moving A to place 2 in A B C
    // D gives B C A D, and the recorded place 0 brings it back.
    CountStep([&] { return CMoved{ entry.id, entry.isItalic, GetPlace(entry) }; });
    Relocate(entry.id, isItalic, place);
}

CCachePatternLabels& CCacheContents::EditLabels(const CCacheEntry& entry)
{
    identity_ = {};
    // The old labels are saved before the reference is handed out, so whatever the caller writes
    // through it belongs to this one step. It should not be kept for edits after later steps.
    CountStep([&] { return CRelabelled{ entry.id, entry.labels }; });
    return entries_.at(entry.id)->labels;
}

std::vector<int>& CCacheContents::EditResolutions()
{
    CountStep([&] { return CResolutionsChanged{ resolutions_ }; });
    return resolutions_;
}

bool CCacheContents::SetUndoRecording(bool isOn)
{
    if (!isOn)
        undoRecords_.clear();
    return std::exchange(isRecording_, isOn);
}

void CCacheContents::RollBack(int step)
{
    // Going from step 12 to step 9 takes the three latest records. Their order matters, since a
    // recorded place is right only in the state that its change left behind.
    VSK_ASSERT(step <= step_ && step_ - step <= std::ssize(undoRecords_));
    identity_ = {};
    for (; step_ > step; --step_) {
        std::visit([this](auto& record) { Undo(record); }, undoRecords_.back());
        undoRecords_.pop_back();
    }
}

void CCacheContents::Insert(std::unique_ptr<CCacheEntry> entry, int place)
{
    CList& list = lists_[entry->isItalic];
    list.insert(list.begin() + place, entry.get());
    const int id = entry->id;
    entries_.emplace(id, std::move(entry));
}

// Takes the entry out of both the map and its list without destroying it; the place is looked up
// while it is still listed.
CCacheContents::CDeleted CCacheContents::Extract(int id)
{
    const int place = GetPlace(Get(id));
    std::unique_ptr<CCacheEntry> entry = std::move(entries_.extract(id).mapped());
    CList& list = lists_[entry->isItalic];
    list.erase(list.begin() + place);
    return { std::move(entry), place };
}

void CCacheContents::Relocate(int id, bool isItalic, int place)
{
    CCacheEntry& entry = *entries_.at(id);
    // Erased before isItalic changes, because that flag names the list it is still in.
    std::erase(lists_[entry.isItalic], &entry);
    entry.isItalic = isItalic;
    lists_[isItalic].insert(lists_[isItalic].begin() + place, &entry);
}

} // namespace Kestrel
