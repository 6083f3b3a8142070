// Spreads independent pieces of work over the processors. Each piece writes only its own result, so the outcome does
// not depend on how many processors there are.
#pragma once

#include <sched.h>

#include <atomic>
#include <future>
#include <vector>

namespace Kestrel {

inline int CountUsableProcessors()
{
    cpu_set_t usable;
    return sched_getaffinity(0, sizeof(usable), &usable) == 0 ? CPU_COUNT(&usable) : 1;
}

// Calls work(i) for every i below the count, handing them out `batch` at a time.
template <class Work>
void ParallelFor(size_t count, size_t batch, const Work& work)
{
    std::atomic<size_t> next = 0;
    const auto run = [&] {
        for (size_t first = next.fetch_add(batch); first < count; first = next.fetch_add(batch))
            for (size_t i = first; i < std::min(first + batch, count); ++i)
                work(i);
    };
    std::vector<std::future<void>> workers(CountUsableProcessors());
    for (std::future<void>& worker : workers)
        worker = std::async(std::launch::async, run);
    for (std::future<void>& worker : workers)
        worker.get();
}

} // namespace Kestrel
