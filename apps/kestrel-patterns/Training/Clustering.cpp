/*
 * Runs a fixed number of k-means rounds over byte vectors of equal length, of which there must be
 * one at least. Each round fills the list up with single random vectors as new clusters, takes the
 * centres, assigns all vectors afresh and drops the strays. Nothing refills the list after the
 * last round, so there may be fewer clusters than asked for, and members of dropped ones appear in
 * none.
 */
#include "Training/Clustering.h"

#include "Patterns/Stores/Vectorized.h"

#include <algorithm>
#include <climits>

namespace Kestrel {
namespace {

constexpr int Rounds = 12;
// Centres are kept in sixteenths, so that all sums are exact.
constexpr int Precision = 16;
// A cluster with less than this part of the mean size holds only strays.
constexpr size_t StrayDivisor = 8;

using CCentre = std::vector<int16_t>;

KESTREL_VECTORIZED int GetSquaredDistance(const CCentre& centre, std::span<const uint8_t> vector)
{
    int sum = 0;
    for (size_t i = 0; i < vector.size(); ++i) {
        // Both terms lie between 0 and 4080, so the difference fits into 16 bits.
        const auto difference = static_cast<int16_t>(centre[i] - Precision * vector[i]);
        sum += difference * difference;
    }
    return sum;
}

CCentre GetCentre(std::span<const std::span<const uint8_t>> vectors, std::span<const size_t> members)
{
    std::vector<size_t> sums(vectors.front().size());
    for (const size_t member : members)
        std::ranges::transform(sums, vectors[member], sums.begin(), std::plus());
    CCentre centre;
    for (const size_t sum : sums)
        centre.push_back(static_cast<int16_t>(sum * Precision / members.size()));
    return centre;
}

size_t FindNearestCentre(const std::vector<CCentre>& centres, std::span<const uint8_t> vector)
{
    std::pair<int, size_t> best{ INT_MAX, 0 };
    // Of equally near centres the lower index wins, so a cluster seeded with a duplicate stays
    // empty and is dropped.
    for (size_t i = 0; i < centres.size(); ++i)
        best = std::min(best, { GetSquaredDistance(centres[i], vector), i });
    return best.second;
}

} // namespace

std::vector<std::vector<size_t>> FindClusters(std::span<const std::span<const uint8_t>> vectors, size_t count,
                                              CRandom& random)
{
    std::vector<std::vector<size_t>> clusters;
    for (int round = 0; round < Rounds; ++round) {
        while (clusters.size() < count)
            clusters.push_back({ random.Below(vectors.size()) });
        std::vector<CCentre> centres;
        for (std::vector<size_t>& members : clusters)
            centres.push_back(GetCentre(vectors, std::exchange(members, {})));
        for (size_t i = 0; i < vectors.size(); ++i)
            clusters[FindNearestCentre(centres, vectors[i])].push_back(i);
        // With 800 vectors and a count of 10, clusters of 9 go and those of 10 stay. Empty ones go
        // too, which keeps GetCentre from dividing by 0.
        std::erase_if(clusters,
                      [&](const auto& members) { return members.size() * count * StrayDivisor < vectors.size(); });
    }
    return clusters;
}

} // namespace Kestrel
