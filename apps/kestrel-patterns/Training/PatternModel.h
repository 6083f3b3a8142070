// The patterns of one classifier while they are being learnt. Each is kept twice: in real numbers, which learning moves
// in small steps, and rounded as its file will have it, which is the form that is always measured.
#pragma once

#include "Training/Sample.h"

namespace Kestrel {

// How distances are to lie.
struct CDistanceScale {
    // A sample at this distance is as likely a non-character as a letter.
    int doubt = 0;
    // A pattern that is nearer by this much is e times as likely.
    float step = 0;
};

class IPatternModel {
public:
    virtual ~IPatternModel() = default;

    virtual CDistanceScale GetScale() const = 0;
    // What the classifier sees of a sample.
    virtual std::span<const uint8_t> View(const CSample& sample) const = 0;
    // Adds a pattern that fits a cluster of samples. Graphemes come in the order of their ids.
    virtual void AddPattern(CCompactPatId id, std::span<const CSample* const> cluster) = 0;
    // Adds the patterns that another unit has learnt for a grapheme, and returns how many they are.
    virtual int AddKnownPatterns(GridId grid) = 0;

    virtual int GetDistance(int pattern, const CSample& sample) const = 0;
    virtual int GetGeometryPenalty(GridId grid, const CSample& sample) const = 0;
    // Brings a pattern nearer to a sample or, with a negative step, takes it farther away.
    virtual void Attract(int pattern, const CSample& sample, float step) = 0;

    // Puts the patterns as they are now into the table that the library searches.
    virtual void Publish() = 0;
    // The published patterns that are nearest to a sample, at most CNearestPatterns::Capacity.
    virtual std::vector<CCompactPatId> FindNearest(const CSample& sample) const = 0;
};

} // namespace Kestrel
