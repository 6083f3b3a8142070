// The answers that a search gave lately. Letters repeat, and on a page that was never printed they repeat to the pixel,
// so a search that depends on nothing but the cell need not be done again.
#pragma once

#include "Images/Rle/RLEImage.h"

#include <atomic>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace Kestrel {

// Tells the patterns that were searched from all others, also from those that lay at the same address before. A copy
// is equal, as it gives the same answers.
class CPatternsIdentity {
public:
    bool operator==(const CPatternsIdentity&) const = default;

private:
    static inline std::atomic<std::uint64_t> last = 0;
    std::uint64_t number_ = ++last;
};

// They tell an image from all others of its width.
inline std::string_view BytesOf(const CRLEImage& image)
{
    return { reinterpret_cast<const char*>(image.Runs()), image.GetDataLength() * sizeof(CRLERun) };
}

template <class Answer>
class CRecentAnswers {
public:
    // `find(answer)` searches when the answer is not known any more. The reference lasts until the next call.
    template <class Find>
    const Answer& Get(const CPatternsIdentity& patterns, std::string_view cell, Find find)
    {
        constexpr size_t Capacity = 1024;
        entries_.resize(Capacity);
        CEntry& entry = entries_[std::hash<std::string_view>()(cell) % Capacity];
        if (entry.patterns != patterns || entry.cell != cell) {
            // A search that fails leaves half an answer, which is nobody's.
            entry.patterns = {};
            find(entry.answer);
            entry.patterns = patterns;
            entry.cell = cell;
        }
        return entry.answer;
    }

private:
    struct CEntry {
        CPatternsIdentity patterns;
        std::string cell;
        Answer answer{};
    };
    std::vector<CEntry> entries_;
};

} // namespace Kestrel
