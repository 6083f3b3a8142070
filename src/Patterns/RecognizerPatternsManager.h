// The pattern stores as the recognizers ask for them: by text type, and cut down to the graphemes that the session's
// languages can produce. The session makes its manager current:
//
//     const auto& omnifont = GetPatterns<COmnifontPatterns>(textType);
#pragma once

#include "Patterns/Stores/PatternsManager.h"
#include "Platform/Vsk/Current.h"
#include <Kestrel/TextType.h>

#include <array>

namespace Kestrel {

class CRecognizerPatternsManager : public CPatternsManager {
public:
    // Over the standard patterns folder. Until the first CleanUp the stores hold all their patterns.
    CRecognizerPatternsManager();
    explicit CRecognizerPatternsManager(std::string folder) : CPatternsManager(std::move(folder)) {}

    // Loads the store on first use. It lives until a CleanUp drops it.
    template <class Store>
    Store& GetPatterns(TextTypes textType)
    {
        const int part = FindPatternsPart(textType);
        CPatterns*& store = cache_[static_cast<int>(Store::Kind)][part];
        if (store == nullptr)
            store = Share<Store>(PatternsParts[part].name, GetFilter(textType)).get();
        return static_cast<Store&>(*store);
    }

    // Drops all stores unless they were loaded for these very graphemes.
    void CleanUp(const CGridSet& graphemes);
    // Loads every store that reads text of this type, so that a missing file shows before the first page.
    void PreloadPatterns(TextTypes textType);
    // Lets the normal and the bold patterns accept the large commas of some print.
    void WidenCommaGeometry();

private:
    std::optional<CPatList> filter_;
    std::array<std::array<CPatterns*, std::size(PatternsParts)>, PatternsKindCount> cache_{};

    const CPatList* GetFilter(TextTypes textType) const
    {
        return filter_ && !textType.Has(TextType::Part) ? &*filter_ : nullptr;
    }
};

template <class Store>
const Store& GetPatterns(TextTypes textType)
{
    return Vsk::Current<CRecognizerPatternsManager>().GetPatterns<Store>(textType);
}

} // namespace Kestrel
