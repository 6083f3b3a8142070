/*
 * Adds up, for each run of black pixels, the difference of two running sums in the template's
 * record, so a run costs the same whatever its length. The constructor tries to compile these
 * steps into a routine with fixed offsets; calls go there if that worked, else to SumPortably.
 * Compile reserves memory before it writes, so the size constants of CEmitter must match the bytes
 * it emits.
 */
#include "Patterns/Raster/RasterCompareCode.h"

#include "Patterns/Raster/JitCodeMemory.h"
#include "Platform/Vsk/Setup.h"

#include <cstring>

namespace Kestrel {
namespace {

const Vsk::CCacheSetup<bool> JitCodeEnabled("Kestrel", "JitCodeEnabled", true);

#if defined(__x86_64__) && !defined(KESTREL_SANITIZED)
constexpr bool CanGenerateCode = true;
#else
constexpr bool CanGenerateCode = false;
#endif

// Writes x86-64 code for a function that takes the record in RDI and returns the sum in EAX. The code begins with a
// return, to which the pruning tests jump back; the entry follows it.
class CEmitter {
public:
    static constexpr int EntryOffset = 1;
    static constexpr int FrameSize = 4;
    static constexpr int RunSize = 18;
    static constexpr int TestSize = 15;

    explicit CEmitter(std::span<uint8_t> code) : code_(code)
    {
        Return();
        Emit({ 0x33, 0xC0 }); // xor eax, eax
    }

    // Each load takes 3 + 4 bytes and each arithmetic step 2, which makes RunSize 18. EDX is a
    // scratch register in the System V calling convention and need not be saved.
    void AddRun(int startOffset, int endOffset)
    {
        Emit({ 0x0F, 0xB6, 0x97 }, startOffset); // movzx edx, byte [rdi + offset]
        Emit({ 0x2B, 0xC2 });                    // sub eax, edx
        Emit({ 0x0F, 0xB6, 0x97 }, endOffset);
        Emit({ 0x03, 0xC2 }); // add eax, edx
    }
    void ReturnUnlessAbove(int thresholdOffset)
    {
        // A jump counts from the end of its own instruction, which is also the end of the test.
        // After a single run that is 3 + 18 + 15 = 36, so -36 leads back to the return at offset
        // 0.
        const int toStart = -(size_ + TestSize);
        Emit({ 0x0F, 0xBF, 0x97 }, thresholdOffset); // movsx edx, word [rdi + offset]
        Emit({ 0x3B, 0xC2 });                        // cmp eax, edx
        Emit({ 0x0F, 0x8E }, toStart);               // jle
    }
    void Return() { Emit({ 0xC3 }); }

private:
    std::span<uint8_t> code_;
    int size_ = 0;

    void Append(const void* bytes, int count)
    {
        VSK_ASSERT(size_ + count <= std::ssize(code_));
        std::memcpy(&code_[size_], bytes, count);
        size_ += count;
    }
    template <int Size>
    void Emit(const uint8_t (&instruction)[Size])
    {
        Append(instruction, Size);
    }
    template <int Size>
    void Emit(const uint8_t (&instruction)[Size], int32_t operand)
    {
        Append(instruction, Size);
        Append(&operand, sizeof(operand));
    }
};

} // namespace

CRasterCompareCode::CRasterCompareCode(CRLEImage stretchedCell, const CRasterShape& shape, Pruning pruning)
    : cell_(std::move(stretchedCell)), shape_(shape), pruning_(pruning)
{
    // Run positions become offsets in the record, so a wider cell would read beyond a row's sums.
    VSK_ASSERT(cell_.Height() == shape.rows && cell_.Width() == shape.columns);
    if (CanGenerateCode && JitCodeEnabled.Get())
        Compile();
}

int CRasterCompareCode::SumPortably(CRasterPattern pattern) const
{
    const uint8_t* const record = pattern.Data();
    const CRLERun* run = cell_.Runs();
    int sum = 0;
    bool isPruned = false;
    shape_.ForEachRow([&](int, int sums, std::optional<int> thresholdOffset) {
        if (isPruned)
            return;
        // With the sums 0, 3, 1, 5, a run from 1 to 3 adds 5 - 3 = 2, the weights of pixels 1 and
        // 2.
        for (; !run->IsTerminator(); ++run)
            sum += record[sums + run->end] - record[sums + run->start];
        ++run;
        if (IsPruning() && thresholdOffset) {
            int16_t threshold;
            std::memcpy(&threshold, record + *thresholdOffset, sizeof(threshold));
            isPruned = sum <= threshold;
        }
    });
    return sum;
}

void CRasterCompareCode::Compile()
{
    // An upper bound, since rows without a threshold or without new runs emit no test.
    const int testCount = IsPruning() ? shape_.rows : 0;
    std::optional<CJitCodeUnit> unit = CJitCodeMemoryManager::Instance().Allocate(
        CEmitter::FrameSize + cell_.GetRunCount() * CEmitter::RunSize + testCount * CEmitter::TestSize);
    if (!unit)
        return;

    CEmitter emitter(unit->writable);
    const CRLERun* run = cell_.Runs();
    bool hasUntestedRuns = false;
    shape_.ForEachRow([&](int, int sums, std::optional<int> thresholdOffset) {
        for (; !run->IsTerminator(); ++run) {
            emitter.AddRun(sums + run->start, sums + run->end);
            hasUntestedRuns = true;
        }
        ++run;
        // Without new runs the sum is unchanged and gets no further test. Runs of a row that has
        // no threshold are left to the next row that has one.
        if (IsPruning() && thresholdOffset && std::exchange(hasUntestedRuns, false))
            emitter.ReturnUnlessAbove(*thresholdOffset);
    });
    emitter.Return();

    // Holding this pointer keeps the block from starting over while routine_ points into it.
    code_ = std::move(unit->executable);
    routine_ = reinterpret_cast<decltype(routine_)>(reinterpret_cast<uintptr_t>(code_.get() + CEmitter::EntryOffset));
}

} // namespace Kestrel
