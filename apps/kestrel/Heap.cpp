#include "Heap.h"

#include <cstdint>
#include <cstdlib>
#include <malloc.h>
#include <sys/mman.h>

namespace Kestrel {

void PrepareHeap()
{
#if defined(__GLIBC__) && defined(MADV_HUGEPAGE) && !defined(KESTREL_SANITIZED)
    constexpr size_t HugePageSize = 2 << 20;
    // As much as a PDF page of 300 dpi takes. It is address space only: what is never touched takes no memory.
    constexpr size_t Reserve = 64 << 20;
    mallopt(M_MMAP_THRESHOLD, Reserve + HugePageSize);
    mallopt(M_TRIM_THRESHOLD, 2 * Reserve);

    void* const block = std::malloc(Reserve);
    if (block == nullptr)
        return;
    const size_t gap = -reinterpret_cast<uintptr_t>(block) % HugePageSize;
    madvise(static_cast<char*>(block) + gap, Reserve - HugePageSize, MADV_HUGEPAGE);
    std::free(block);
    // The start of the heap has small pages already, so it is set aside for good.
    [[maybe_unused]] static void* volatile const smallPages = std::malloc(gap);
#endif
}

void TrimHeap()
{
#ifdef __GLIBC__
    malloc_trim(0);
#endif
}

} // namespace Kestrel
