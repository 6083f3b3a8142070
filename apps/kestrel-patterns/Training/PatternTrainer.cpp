#include "Training/PatternTrainer.h"

#include "Parallel.h"
#include "Training/Clustering.h"

#include <cmath>
#include <numeric>

namespace Kestrel {
namespace {

constexpr size_t MinPatterns = 2;
constexpr size_t MaxClusteredSamples = 4000;
constexpr int Passes = 7;
// Rivals are looked for anew for every so many samples. A pattern that is missing from a stale list is never pushed,
// and spreads over the shapes that it should leave alone.
constexpr size_t BatchSize = 8192;
// That search is most of the work, so a sample whose rivals have less than this chance keeps them for some passes.
constexpr float HarmlessChance = 0.02F;
constexpr int PassesPerRenewal = 3;

// A letter pulls its pattern a little even when it is read rightly, which keeps the pattern in the middle of its
// samples.
constexpr float SteadyPull = 0.03F;
// Some samples cannot be got right: half an m is an n, and an e that has lost its bar is a c. The less likely the right
// answer is, the less the sample counts, by this power.
constexpr float LetterLeniency = 0.1F;
constexpr float NonCharacterLeniency = 0.55F;
constexpr float LeastStep = 0.004F;

} // namespace

CPatternTrainer::CPatternTrainer(IPatternModel& model, const CSampleSource& source, std::span<const CSample> samples,
                                 const CGridSet& learnt)
    : model_(model),
      source_(source),
      samples_(samples),
      learnt_(learnt),
      random_(source.Set().seed),
      rivals_(samples.size())
{
}

void CPatternTrainer::Train(float patternsPerGrapheme)
{
    AddFirstPatterns(patternsPerGrapheme);
    std::vector<uint32_t> order(samples_.size());
    std::iota(order.begin(), order.end(), 0);
    for (int pass = 0; pass < Passes; ++pass) {
        random_.Shuffle(order);
        for (size_t first = 0; first < order.size(); first += BatchSize) {
            const float progress = (pass + static_cast<float>(first) / order.size()) / Passes;
            LearnBatch(std::span(order).subspan(first, std::min(BatchSize, order.size() - first)), 1 - progress,
                       pass % PassesPerRenewal == 1);
        }
    }
    model_.Publish();
}

void CPatternTrainer::AddFirstPatterns(float patternsPerGrapheme)
{
    for (const auto& [grid, letters] : GroupLetters(samples_)) {
        const int count =
            learnt_.Has(grid) ? AddClusters(grid, letters, patternsPerGrapheme) : model_.AddKnownPatterns(grid);
        if (count == 0)
            throw std::runtime_error(source_.Set().GetTitle() + ": the unit that has \"" + GetGridNameUtf8(grid)
                                     + "\" must be made first");
        for (int i = 0; i < count; ++i)
            index_.Append(grid);
        graphemes_.insert(graphemes_.end(), count, grid);
    }
}

int CPatternTrainer::AddClusters(GridId grid, std::span<const CSample> letters, float patternsPerGrapheme)
{
    std::vector<std::span<const uint8_t>> views;
    for (const CSample& sample : letters.first(std::min(letters.size(), MaxClusteredSamples)))
        views.push_back(model_.View(sample));
    const auto wanted = std::lround(patternsPerGrapheme * std::sqrt(source_.Shapes().at(grid).frequency));
    CCompactPatId id{ static_cast<int16_t>(grid), 0 };
    for (const std::vector<size_t>& members : FindClusters(views, std::max<size_t>(wanted, MinPatterns), random_)) {
        std::vector<const CSample*> cluster;
        for (const size_t member : members)
            cluster.push_back(&letters[member]);
        model_.AddPattern(id, cluster);
        ++id.number;
    }
    return id.number;
}

void CPatternTrainer::LearnBatch(std::span<const uint32_t> batch, float rate, bool renewsAllRivals)
{
    model_.Publish();
    ParallelFor(batch.size(), 128, [&](size_t i) {
        if (CRivals& rivals = rivals_[batch[i]]; renewsAllRivals || !rivals.areHarmless)
            rivals = FindRivals(samples_[batch[i]]);
    });
    for (const uint32_t sample : batch)
        Learn(samples_[sample], rivals_[sample], rate);
}

CPatternTrainer::CRivals CPatternTrainer::FindRivals(const CSample& sample) const
{
    CRivals rivals{};
    for (const CCompactPatId id : model_.FindNearest(sample))
        if (id.grid != sample.grid && source_.Shapes().at(id.grid).scripts.HasAny(sample.scripts))
            rivals.patterns[rivals.count++] = static_cast<uint16_t>(index_[id.grid].first + id.number);
    std::ranges::sort(std::span(rivals.patterns).first(rivals.count));
    return rivals;
}

CPatternTrainer::CCandidate CPatternTrainer::FindOwnPattern(const CSample& sample) const
{
    const auto [first, end] = index_[sample.grid];
    CCandidate best{ first, INT_MAX };
    for (int pattern = first; pattern < end; ++pattern)
        if (const int distance = model_.GetDistance(pattern, sample); distance < best.distance)
            best = { pattern, distance };
    return best;
}

void CPatternTrainer::Learn(const CSample& sample, CRivals& rivals, float rate)
{
    // The nearest pattern of each grapheme; that of the sample's own comes first.
    std::array<CCandidate, CNearestPatterns::Capacity + 1> buffer;
    size_t count = 0;
    const bool isLetter = sample.grid != NoGrid;
    if (isLetter)
        buffer[count++] = FindOwnPattern(sample);
    for (const int pattern : std::span(rivals.patterns).first(rivals.count)) {
        const CCandidate candidate{ pattern, model_.GetDistance(pattern, sample) };
        if (count == 0 || graphemes_[buffer[count - 1].pattern] != graphemes_[pattern])
            buffer[count++] = candidate;
        else if (candidate.distance < buffer[count - 1].distance)
            buffer[count - 1] = candidate;
    }

    // The odds of each grapheme against "no letter".
    const CDistanceScale scale = model_.GetScale();
    std::array<float, buffer.size()> odds{};
    float total = 1;
    for (size_t i = 0; i < count; ++i) {
        const int penalty = isLetter && i == 0 ? 0 : model_.GetGeometryPenalty(graphemes_[buffer[i].pattern], sample);
        odds[i] = std::exp(static_cast<float>(scale.doubt - buffer[i].distance - penalty) / scale.step);
        total += odds[i];
    }

    rivals.areHarmless = total - 1 - (isLetter ? odds[0] : 0) < HarmlessChance * total;

    const float trust =
        isLetter ? std::pow(odds[0] / total, LetterLeniency) : std::pow(1 / total, NonCharacterLeniency);
    for (size_t i = 0; i < count; ++i) {
        const float target = isLetter && i == 0 ? 1 + SteadyPull : 0;
        const float step = trust * (target - odds[i] / total);
        if (std::abs(step) >= LeastStep && learnt_.Has(graphemes_[buffer[i].pattern]))
            model_.Attract(buffer[i].pattern, sample, rate * step);
    }
}

std::map<GridId, std::vector<int>> CPatternTrainer::MeasureLetters() const
{
    std::map<GridId, std::vector<int>> distances;
    for (const CSample& sample : samples_.first(source_.GetLetterCount()))
        if (learnt_.Has(sample.grid))
            distances[sample.grid].push_back(FindOwnPattern(sample).distance);
    return distances;
}

} // namespace Kestrel
