// Small linear rules over single pixels that decide between two close raster answers.
#pragma once

#include "Patterns/Stores/PatList.h"

#include <map>

namespace Kestrel {

// The versions of the raster patterns file that are still read.
enum class RasterFileVersion { ShortIds = 7, NoKinds = 8, Current = 9 };

struct CRasterDiffPattern {
    // Only the first two decide. Pattern files store these values.
    enum class Type : uint8_t { Trained, Tuned, Disabled, WholeGrapheme };
    struct CPixelWeight {
        uint8_t pixel = 0; // counted row by row through the stretched cell
        int8_t weight = 0;
    };

    int16_t bias = 0;
    int16_t divisor = 1;
    int16_t qualityWeight = 0;
    Type type = Type::Trained;
    std::vector<CPixelWeight> pixels;

    bool CanDecide() const { return type == Type::Trained || type == Type::Tuned; }
};

class CRasterDiffPatterns {
public:
    bool IsEmpty() const { return patterns_.empty(); }
    const CRasterDiffPattern* Find(const CPatIdPair& pair) const;
    // The pair must be valid and new.
    void Add(const CPatIdPair& pair, CRasterDiffPattern pattern);
    void Keep(const CPatList* filter);

    static CRasterDiffPatterns Read(Vsk::CArchive& archive, RasterFileVersion version);
    void Write(Vsk::CArchive& archive) const;

private:
    std::map<CPatIdPair, CRasterDiffPattern> patterns_;
};

} // namespace Kestrel
