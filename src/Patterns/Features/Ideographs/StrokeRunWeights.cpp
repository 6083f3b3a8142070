#include "Patterns/Features/Ideographs/StrokeRunWeights.h"

#include <algorithm>

namespace Kestrel {

CStrokeRunWeights::CStrokeRunWeights(int characterSize)
    : lowerLimit_(Vsk::RoundDivide(characterSize * Unit, 5)),
      upperLimit_(Vsk::RoundDivide(characterSize * Unit, 3)),
      pixelWeight_(characterSize < 20   ? Unit
                   : characterSize < 30 ? (characterSize - 20) * Unit / 10
                                        : 0)
{
}

void CStrokeRunWeights::AddRun(int length)
{
    int weight = length * Unit;
    if (length == 1)
        weight = pixelWeight_;
    else if (weight > lowerLimit_)
        weight = std::max(upperLimit_ - weight, 0) * weight / std::max(upperLimit_ - lowerLimit_, 1);
    weightSum_ += weight;
    meanSum_ += weight == length * Unit ? Unit : (weight + length / 2) / length;
}

void CStrokeRunWeights::AddRuns(const CRLEImage& image)
{
    for (const CRLERow& row : image.Rows())
        for (const CRLERun run : row)
            AddRun(run.Length());
}

int CStrokeRunWeights::GetStrokeWidth() const
{
    return meanSum_ > Unit ? Vsk::RoundDivide(Unit * weightSum_, meanSum_) : upperLimit_;
}

} // namespace Kestrel
