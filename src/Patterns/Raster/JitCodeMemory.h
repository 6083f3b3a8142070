// Memory for code that is generated at run time, handed out in small units from a few large blocks so that a routine
// for one cell costs no system call. A block is mapped twice, once to write and once to execute; no mapping allows
// both.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace Kestrel {

struct CJitCodeUnit {
    std::span<uint8_t> writable;
    // The same bytes, where the processor may run them. The unit is in use while a copy of this pointer lives.
    std::shared_ptr<const uint8_t> executable;
};

class CJitCodeMemoryManager {
public:
    // The manager of the calling thread.
    static CJitCodeMemoryManager& Instance();

    // Nothing when the system refuses executable memory.
    std::optional<CJitCodeUnit> Allocate(size_t size);

private:
    struct CBlock;

    std::vector<std::shared_ptr<CBlock>> blocks_;
    bool isRefused_ = false;

    std::shared_ptr<CBlock> FindRoom(size_t size);
};

} // namespace Kestrel
