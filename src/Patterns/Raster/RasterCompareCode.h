// Sums the weights that a raster template gives to the black pixels of one cell. The cell stays while the templates
// change, so its runs are turned into straight machine code where the setting "JitCodeEnabled" and the system allow.
#pragma once

#include "Patterns/Raster/RasterPattern.h"

#include <memory>

namespace Kestrel {

class CRasterCompareCode {
public:
    // With pruning the sum stops short, and stays too small to match, once a template is hopeless.
    enum class Pruning { Off, On };

    // The cell is stretched to the shape.
    CRasterCompareCode(CRLEImage stretchedCell, const CRasterShape& shape, Pruning pruning);

    int operator()(CRasterPattern pattern) const
    {
        return routine_ != nullptr ? routine_(pattern.Data()) : SumPortably(pattern);
    }
    bool IsCompiled() const { return routine_ != nullptr; }
    bool IsPruning() const { return pruning_ == Pruning::On; }
    // What the generated code does, for any processor.
    int SumPortably(CRasterPattern pattern) const;

private:
    CRLEImage cell_;
    CRasterShape shape_;
    Pruning pruning_;
    std::shared_ptr<const uint8_t> code_;
    int (*routine_)(const uint8_t* record) = nullptr;

    void Compile();
};

} // namespace Kestrel
