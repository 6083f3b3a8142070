// Owns the pattern stores of one folder: loads each at most once and gives the same store to all who ask for it.
#pragma once

#include "Patterns/Stores/Patterns.h"

#include <vector>

namespace Kestrel {

class CPatternsManager {
public:
    explicit CPatternsManager(std::string folder) : folder_(std::move(folder)) {}
    CPatternsManager(const CPatternsManager&) = delete;
    CPatternsManager& operator=(const CPatternsManager&) = delete;

    // The kind must have data for the name; see MapPatternsDataName. The filter counts only for the request that loads
    // the store. A missing or damaged file is an error that names it.
    template <class Store>
    std::shared_ptr<Store> Share(std::string_view dataName, const CPatList* filter = nullptr)
    {
        const auto create = [](std::string name) -> std::shared_ptr<CPatterns> {
            return std::make_shared<Store>(std::move(name));
        };
        return std::static_pointer_cast<Store>(Share(Store::Kind, dataName, filter, create));
    }

    // Writes the store to its file in the folder.
    void Save(const CPatterns& store) const;

protected:
    void ReleaseStores() { stores_.clear(); }

private:
    using CreateFunction = std::shared_ptr<CPatterns> (*)(std::string name);

    std::string folder_;
    std::vector<std::shared_ptr<CPatterns>> stores_;

    std::shared_ptr<CPatterns> Share(PatternsKind kind, std::string_view dataName, const CPatList* filter,
                                     CreateFunction create);
    std::string GetPath(const CPatterns& store) const;
};

} // namespace Kestrel
