// Saving a file so that no failure and no interruption leaves half of it.
#pragma once

#include <cstdint>
#include <span>
#include <string>

namespace Vsk {

// Writes beside the target, flushes and renames: whatever happens, the path holds the old file or the new one.
// A failure is ERR_FILE, with the path and the system's reason.
void SaveFile(const std::string& path, std::span<const uint8_t> bytes);

// Fails as SaveFile would, but writes nothing: for work that would be lost if that came out at its end.
void CheckCanSaveFile(const std::string& path);

} // namespace Vsk
