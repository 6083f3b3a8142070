// The patterns of a user-pattern cache, their order and their labels. Every change goes through this class, which
// counts it as a step and, while recording is on, can take it back.
#pragma once

#include "Patterns/Cache/CacheLabel.h"
#include "Patterns/Cache/CachePattern.h"
#include "Patterns/Stores/RecentAnswers.h"

#include <memory>
#include <unordered_map>
#include <variant>

namespace Kestrel {

struct CCacheEntry {
    // Positive, and never used twice in one cache.
    int id;
    // Which of the two lists it is in.
    bool isItalic;
    CCachePattern pattern;
    CCachePatternLabels labels{};

    bool HasUserLabel() const;
    // Of the dominant label.
    LabelReliability GetReliability() const { return labels.empty() ? LabelReliability::None : labels[0].reliability; }
};

class CCacheContents {
public:
    // The most useful patterns come first.
    using CList = std::vector<const CCacheEntry*>;

    const CList& GetList(bool isItalic) const { return lists_[isItalic]; }
    // A copy, so the caller may delete patterns as it goes: the upright list, then the italic one.
    CList GetAll() const;
    const CCacheEntry* Find(int id) const;
    const CCacheEntry& Get(int id) const;
    int GetPlace(const CCacheEntry& entry) const;
    const std::vector<int>& GetResolutions() const { return resolutions_; }

    const CCacheEntry& Append(bool isItalic, CCachePattern pattern);
    void Delete(const CCacheEntry& entry);
    // The place counts the other patterns of the list.
    void Move(const CCacheEntry& entry, bool isItalic, int place);
    CCachePatternLabels& EditLabels(const CCacheEntry& entry);
    std::vector<int>& EditResolutions();

    int GetStep() const { return step_; }
    // Another one after every step but those that append a pattern, which has no labels yet.
    const CPatternsIdentity& Identity() const { return identity_; }
    bool SetUndoRecording(bool isOn);
    // The step must have been reached while recording was on.
    void RollBack(int step);

private:
    struct CAdded {
        int id;
    };
    struct CDeleted {
        std::unique_ptr<CCacheEntry> entry;
        int place;
    };
    struct CMoved {
        int id;
        bool wasItalic;
        int place;
    };
    struct CRelabelled {
        int id;
        CCachePatternLabels labels;
    };
    struct CResolutionsChanged {
        std::vector<int> resolutions;
    };
    using CUndoRecord = std::variant<CAdded, CDeleted, CMoved, CRelabelled, CResolutionsChanged>;

    std::unordered_map<int, std::unique_ptr<CCacheEntry>> entries_;
    CList lists_[2];
    std::vector<int> resolutions_;
    int lastId_ = 0;
    int step_ = 1;
    CPatternsIdentity identity_;
    bool isRecording_ = false;
    // One for each of the latest steps.
    std::vector<CUndoRecord> undoRecords_;

    template <class MakeRecord>
    void CountStep(MakeRecord makeRecord);
    void Insert(std::unique_ptr<CCacheEntry> entry, int place);
    CDeleted Extract(int id);
    void Relocate(int id, bool isItalic, int place);

    void Undo(CAdded& record) { Extract(record.id); }
    void Undo(CDeleted& record) { Insert(std::move(record.entry), record.place); }
    void Undo(CMoved& record) { Relocate(record.id, record.wasItalic, record.place); }
    void Undo(CRelabelled& record) { entries_.at(record.id)->labels = std::move(record.labels); }
    void Undo(CResolutionsChanged& record) { resolutions_ = std::move(record.resolutions); }
};

} // namespace Kestrel
