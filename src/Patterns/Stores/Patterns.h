// The base of all pattern stores. A store class also has a constant `Kind` and a constructor that takes the data name
// and makes an empty store; with these the patterns manager creates it.
#pragma once

#include "Patterns/Stores/PatList.h"
#include "Patterns/Stores/PatternsKind.h"

#include <memory>

namespace Kestrel {

class CPatternsManager;

class CPatterns {
public:
    virtual ~CPatterns() = default;

    // The data name, such as "Normal", "Italic" or "Part".
    const std::string& Name() const { return name_; }
    virtual PatternsKind GetKind() const = 0;
    std::string_view GetTypeName() const { return GetPatternsKindName(GetKind()); }
    virtual CGridSet GetGraphemes() const = 0;

    // Called once before loading: takes from the manager the stores that this one works with.
    virtual void Initialize(CPatternsManager& /*manager*/, const CPatList* /*filter*/) {}
    // Keeps the patterns that the filter admits. A damaged file throws and leaves the store as it was.
    virtual void Load(Vsk::CArchive& archive, const CPatList* filter) = 0;
    virtual void Save(Vsk::CArchive& archive) const = 0;
    // A store of the same kind with the patterns that the filter admits.
    virtual std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const = 0;

protected:
    explicit CPatterns(std::string name) : name_(std::move(name)) {}
    CPatterns(const CPatterns&) = default;
    CPatterns& operator=(const CPatterns&) = default;

private:
    std::string name_;
};

// CreateSubset for a store that has a method to narrow itself.
template <class Store>
std::unique_ptr<CPatterns> CopyAndKeep(const Store& store, const CPatList* filter)
{
    auto subset = std::make_unique<Store>(store);
    subset->Keep(filter);
    return subset;
}

} // namespace Kestrel
