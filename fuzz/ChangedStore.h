// Random bytes would hardly get past the header of a pattern file, so the input is a list of changes to a real one.
#pragma once

#include "Platform/Vsk/Archive.h"

#include <fuzzer/FuzzedDataProvider.h>

#include <algorithm>
#include <optional>

namespace Kestrel {

// The store with the changed file loaded into it, unless that is refused.
template <class Store>
std::optional<Store> LoadChanged(Store store, std::span<const uint8_t> file, FuzzedDataProvider& input)
{
    // Most of the counts and the versions stand near the start.
    constexpr size_t HeadSize = 256;
    std::vector<uint8_t> bytes(file.begin(), file.end());
    while (input.remaining_bytes() > 0) {
        const size_t reach = input.ConsumeBool() ? bytes.size() : std::min(bytes.size(), HeadSize);
        uint8_t& byte = bytes[input.ConsumeIntegralInRange<size_t>(0, reach - 1)];
        byte = input.ConsumeIntegral<uint8_t>();
    }
    try {
        Vsk::CArchive archive(bytes, "changed");
        store.Load(archive, nullptr);
    } catch (const Vsk::CCheckException&) {
        return std::nullopt;
    }
    Vsk::CArchive saved;
    store.Save(saved);
    return store;
}

} // namespace Kestrel
