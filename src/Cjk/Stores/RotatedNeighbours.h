// The graphemes that a cell may really show if it stands turned and has been read as another.
#pragma once

#include "Patterns/General/PatternsNeighbours.h"

#include <array>

namespace Kestrel {

class CRotatedNeighbours {
public:
    enum Rotation { Clockwise, Upsidedown, Counterclockwise, RotationCount };

    explicit CRotatedNeighbours(const std::string& namePrefix);

    const CPatternsNeighbours& operator[](Rotation rotation) const { return bases_.at(rotation); }
    // Those for which turning has been considered, whether or not they have neighbours.
    const CGridSet& Graphemes() const { return graphemes_; }
    void Set(std::array<CPatternsNeighbours, RotationCount> bases, CGridSet graphemes);
    void Keep(const CPatList* filter);

    void Load(Vsk::CArchive& archive, const CPatList* filter);
    void Save(Vsk::CArchive& archive) const;

private:
    std::array<CPatternsNeighbours, RotationCount> bases_;
    CGridSet graphemes_;
};

} // namespace Kestrel
