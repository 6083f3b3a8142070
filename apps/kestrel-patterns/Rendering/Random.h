// A small seeded generator. Unlike the standard distributions, it gives the same numbers with every standard library,
// which the committed pattern files depend on.
#pragma once

#include <cstddef>
#include <cstdint>
#include <iterator>
#include <utility>

namespace Kestrel {

// Scatters the bits of a value; neighbouring inputs give unrelated outputs.
constexpr uint64_t MixBits(uint64_t value)
{
    value = (value ^ (value >> 30)) * 0xBF58476D1CE4E5B9;
    value = (value ^ (value >> 27)) * 0x94D049BB133111EB;
    return value ^ (value >> 31);
}

struct CInterval {
    float low = 0;
    float high = 0;
};

class CRandom {
public:
    // Generators of one seed and different streams are independent.
    explicit CRandom(uint64_t seed, uint64_t stream = 0) : state_(MixBits(MixBits(seed + Step) + stream)) {}

    uint64_t Next() { return MixBits(state_ += Step); }
    size_t Below(size_t limit) { return Next() % limit; }
    float Fraction() { return static_cast<float>(Next() >> 40) / (1 << 24); }
    bool Chance(float probability) { return Fraction() < probability; }
    float Uniform(float low, float high) { return low + (high - low) * Fraction(); }
    float Uniform(CInterval interval) { return Uniform(interval.low, interval.high); }
    // Most likely in the middle of the interval, least likely at its ends.
    float Peaked(float low, float high)
    {
        const float first = Uniform(low, high);
        return (first + Uniform(low, high)) / 2;
    }
    float Peaked(CInterval interval) { return Peaked(interval.low, interval.high); }

    template <class Items>
    const auto& Pick(const Items& items)
    {
        return items[Below(std::size(items))];
    }

    template <class Items>
    void Shuffle(Items& items)
    {
        for (size_t count = std::size(items); count > 1; --count)
            std::swap(items[count - 1], items[Below(count)]);
    }

private:
    static constexpr uint64_t Step = 0x9E3779B97F4A7C15;
    uint64_t state_;
};

} // namespace Kestrel
