// The inner loop of CJK recognition. The patterns are read where they lie in the file, in an order that differs from
// cell to cell, so the vectors run along one pattern rather than across many.

#include "Patterns/Features/FeaturePatternSet.h"
#include "Patterns/General/UniversalPatterns.h"
#include "Platform/Vsk/Arithmetic.h"

#include <algorithm>

#ifdef __x86_64__
#include <immintrin.h>
#endif

namespace Kestrel {
namespace {

int SumCosts(const uint8_t* pattern, std::span<const uint8_t> features, int bound)
{
    int sum = 0;
    for (size_t i = 0; i < features.size() && sum < bound; ++i)
        sum += CPatternFeature::FromByte(pattern[i]).GetCost(features[i]);
    return sum;
}

#ifdef __x86_64__

constexpr size_t Lanes = 16;
// A lane holds the costs of this many features without overflow, and the bound is worth testing no more often.
constexpr size_t StepsPerTest = 4;

// The high half of such a factor times the square of the doubled difference is the cost, rounded down as it should be.
constexpr std::array<uint16_t, FeatureWeights.size()> Factors = [] {
    std::array<uint16_t, FeatureWeights.size()> factors{};
    for (size_t i = 0; i < factors.size(); ++i)
        factors[i] = static_cast<uint16_t>(Vsk::CeilDivide(FeatureWeights[i] << 14, FullFeatureWeight));
    return factors;
}();

[[gnu::target("avx2")]] __m256i LoadWidened(const uint8_t* bytes)
{
    return _mm256_cvtepu8_epi16(_mm_loadu_si128(reinterpret_cast<const __m128i*>(bytes)));
}

[[gnu::target("avx2")]] __m256i GetCosts(__m256i packed, __m256i features)
{
    const __m256i factors = _mm256_broadcastsi128_si256(_mm_loadu_si128(reinterpret_cast<const __m128i*>(&Factors)));
    const __m256i weightClasses = _mm256_and_si256(packed, _mm256_set1_epi16(7));
    const __m256i factorBytes =
        _mm256_add_epi16(_mm256_mullo_epi16(weightClasses, _mm256_set1_epi16(0x0202)), _mm256_set1_epi16(0x0100));
    const __m256i difference = _mm256_sub_epi16(_mm256_srli_epi16(packed, 3), features);
    const __m256i doubled = _mm256_add_epi16(difference, difference);
    return _mm256_mulhi_epu16(_mm256_mullo_epi16(doubled, doubled), _mm256_shuffle_epi8(factors, factorBytes));
}

[[gnu::target("avx2")]] int AddLanes(__m256i lanes)
{
    __m128i sums = _mm_add_epi16(_mm256_castsi256_si128(lanes), _mm256_extracti128_si256(lanes, 1));
    sums = _mm_madd_epi16(sums, _mm_set1_epi16(1));
    sums = _mm_add_epi32(sums, _mm_unpackhi_epi64(sums, sums));
    return _mm_cvtsi128_si32(sums) + _mm_extract_epi32(sums, 1);
}

[[gnu::target("avx2")]] int SumCostsInVectors(const uint8_t* pattern, std::span<const uint8_t> features, int bound)
{
    const size_t end = features.size() - features.size() % Lanes;
    int sum = 0;
    for (size_t i = 0; i < end && sum < bound;) {
        __m256i costs = _mm256_setzero_si256();
        for (const size_t test = std::min(i + StepsPerTest * Lanes, end); i < test; i += Lanes)
            costs = _mm256_add_epi16(costs, GetCosts(LoadWidened(pattern + i), LoadWidened(&features[i])));
        sum += AddLanes(costs);
    }
    return sum + SumCosts(pattern + end, features.subspan(end), bound - sum);
}

#endif

} // namespace

int PatternDistance(const uint8_t* pattern, std::span<const uint8_t> features, int bound)
{
#ifdef __x86_64__
    if (__builtin_cpu_supports("avx2"))
        return std::min(SumCostsInVectors(pattern, features, bound), bound);
#endif
    return std::min(SumCosts(pattern, features, bound), bound);
}

} // namespace Kestrel
