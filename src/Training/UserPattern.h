// A set of taught letters as the host edits it. All of its data lies in a user-pattern cache of its own.
#pragma once

#include "Patterns/Cache/Cache.h"

#include <Kestrel/UserPattern.h>

#include <optional>
#include <unordered_map>

namespace Kestrel {

class CUserPattern final : public IUserPattern {
public:
    uint32_t GetAttributes() const override { return savedStep_ == cache_.GetStep() ? 0 : Modified; }
    uint32_t SetAttributes(uint32_t mask, uint32_t value) override;

    bool Edit(const std::function<bool()>& runEditor) override;
    bool AddPatterns(CTrainingImages images, std::u16string_view name, CPatternStyles styles, TrainingImageMode mode,
                     ITrainingMessages* messages) override;
    std::vector<Vsk::CPtr<IUserPatternItem>> GetItems() override;
    void RemoveItem(const IUserPatternItem& item) override;
    void Load(const std::string& path, CPatternFileFlags flags) override;
    void Save(const std::string& path, CPatternFileFlags flags) override;

private:
    class CItem;

    CCache cache_;
    // Those that somebody holds, by the id of their pattern.
    std::unordered_map<int, CItem*> items_;
    // The step of the cache at which it was equal to a file.
    std::optional<int> savedStep_ = cache_.GetStep();
};

} // namespace Kestrel
