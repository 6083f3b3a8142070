// Owns the pattern stores of one folder: loads each at most once and gives the same store to all who ask for it.
#pragma once

#include "Patterns/Stores/Patterns.h"

#include <vector>

namespace Kestrel {

// How to make an empty store of one kind.
struct CPatternsTypeRegistration {
    PatternsKind kind;
    std::shared_ptr<CPatterns> (*create)(std::string name);

    template <class Store>
    static constexpr CPatternsTypeRegistration Of()
    {
        return { Store::Kind,
                 [](std::string name) -> std::shared_ptr<CPatterns> {
                     return std::make_shared<Store>(std::move(name));
                 } };
    }
};

class CPatternsManager {
public:
    explicit CPatternsManager(std::string folder) : folder_(std::move(folder)) {}
    CPatternsManager(const CPatternsManager&) = delete;
    CPatternsManager& operator=(const CPatternsManager&) = delete;
    virtual ~CPatternsManager() = default;

    // The kind must have data for the name; see MapPatternsDataName. The filter counts only for the request that loads
    // the store. A missing or damaged file is an error that names it.
    std::shared_ptr<CPatterns> Share(const CPatternsTypeRegistration& type, std::string_view dataName,
                                     const CPatList* filter = nullptr);
    template <class Store>
    std::shared_ptr<Store> Share(std::string_view dataName, const CPatList* filter = nullptr)
    {
        return std::static_pointer_cast<Store>(Share(CPatternsTypeRegistration::Of<Store>(), dataName, filter));
    }

    // Writes the store to its file in the folder.
    void Save(const CPatterns& store) const;

protected:
    void ReleaseStores() { stores_.clear(); }

private:
    // Otherwise a store may keep pointing into its file, which must then not be overwritten.
    virtual bool DisablesFileMapping() const { return false; }

    std::string folder_;
    std::vector<std::shared_ptr<CPatterns>> stores_;

    std::string GetPath(const CPatterns& store) const;
};

} // namespace Kestrel
