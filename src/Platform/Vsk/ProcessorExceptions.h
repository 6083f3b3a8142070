// Turns a processor fault inside a call of the library into a CSehException, so that the host gets a message and not a
// crash. The frames between the fault and the guard are abandoned without running their destructors, so whatever they
// were changing may be left half changed. Only what was current is put back.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace Vsk {

struct CExceptionRecord {
    uint32_t code = 0;
    uintptr_t address = 0;
    std::vector<uintptr_t> parameters;
};

std::string FormatSehExceptionMessage(const CExceptionRecord& record);

// The signal handlers stand only for the length of the call; the host's own come back afterwards and get the faults of
// other threads meanwhile. Sanitizer and fuzz builds install none, since there a crash must be seen.
void RunGuarded(const std::function<void()>& body);

} // namespace Vsk
