/*
 * Hands out executable memory from blocks that are mapped twice from one anonymous file. Allocate
 * rounds the size, asks FindRoom for a block and cuts the unit from its unused end. The unit's
 * pointer shares ownership of the whole block, which keeps it mapped, and the count of owners
 * tells FindRoom when a block may start over.
 */
#include "Patterns/Raster/JitCodeMemory.h"

#include "Platform/Vsk/Arithmetic.h"

#include <pthread.h>
#include <sys/mman.h>
#include <unistd.h>

#include <utility>

namespace Kestrel {
namespace {

constexpr size_t UnitAlignment = 16;
constexpr size_t BlockGranule = 64 * 1024;

uint8_t* Map(int file, size_t size, int protection)
{
    // Both views must be MAP_SHARED, or bytes written through one would not show in the other.
    void* const address = mmap(nullptr, size, protection, MAP_SHARED | MAP_POPULATE, file, 0);
    return address == MAP_FAILED ? nullptr : static_cast<uint8_t*>(address);
}

} // namespace

struct CJitCodeMemoryManager::CBlock {
    const size_t size;
    size_t used = 0;
    uint8_t* writable = nullptr;
    uint8_t* executable = nullptr;

    explicit CBlock(size_t bytes) : size(bytes)
    {
        const int file = memfd_create("kestrel-code", MFD_CLOEXEC);
        if (file < 0)
            return;
        if (ftruncate(file, static_cast<off_t>(size)) == 0) {
            writable = Map(file, size, PROT_READ | PROT_WRITE);
            executable = Map(file, size, PROT_READ | PROT_EXEC);
        }
        // The mappings outlive the descriptor.
        close(file);
    }
    CBlock(const CBlock&) = delete;
    CBlock& operator=(const CBlock&) = delete;
    ~CBlock()
    {
        for (uint8_t* mapping : { writable, executable })
            if (mapping != nullptr)
                munmap(mapping, size);
    }
};

CJitCodeMemoryManager& CJitCodeMemoryManager::Instance()
{
    // The mappings are shared, so after a fork parent and child would write into each other's code.
    [[maybe_unused]] static const int forkHandler =
        pthread_atfork(nullptr, nullptr, [] { Instance().blocks_.clear(); });
    thread_local CJitCodeMemoryManager manager;
    return manager;
}

std::optional<CJitCodeUnit> CJitCodeMemoryManager::Allocate(size_t size)
{
    // A request for 50 bytes takes 64, while the writable span covers just the 50.
    const size_t taken = Vsk::CeilDivide(size, UnitAlignment) * UnitAlignment;
    const std::shared_ptr<CBlock> block = FindRoom(taken);
    if (!block)
        return std::nullopt;
    const size_t offset = std::exchange(block->used, block->used + taken);
    return CJitCodeUnit{ { block->writable + offset, size }, { block, block->executable + offset } };
}

std::shared_ptr<CJitCodeMemoryManager::CBlock> CJitCodeMemoryManager::FindRoom(size_t size)
{
    for (const std::shared_ptr<CBlock>& block : blocks_) {
        // A block starts over only when it is full: writing over code that has just run stalls the processor.
        if (block->size - block->used < size && block.use_count() == 1)
            block->used = 0;
        if (block->size - block->used >= size)
            return block;
    }
    // A failure is remembered for this manager, but blocks mapped earlier still serve requests
    // because they are searched first.
    if (isRefused_)
        return nullptr;
    // A request of 100 bytes maps one granule, and one of exactly 64 KiB maps two.
    auto block = std::make_shared<CBlock>((size / BlockGranule + 1) * BlockGranule);
    isRefused_ = block->writable == nullptr || block->executable == nullptr;
    return isRefused_ ? nullptr : blocks_.emplace_back(std::move(block));
}

} // namespace Kestrel
