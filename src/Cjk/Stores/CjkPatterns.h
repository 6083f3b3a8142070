// The stores of thousands of graphemes: a general store with all that it takes to avoid comparing every pattern.
#pragma once

#include "Cjk/Stores/ZeroLevel.h"
#include "Patterns/General/GeneralPatterns.h"

namespace Kestrel {

// Distances of the raster templates.
struct CCjkFastRasterOptions {
    // A best candidate as near as this counts as recognized.
    int acceptLimit = 120;
    // One as near as this has its neighbours tried, and the scan stops when all the candidates are nearer.
    int refineLimit = 80;
    // While the last candidate is nearer than this, every grapheme that gets into the list is worth rating.
    int markLimit = 200;

    static CCjkFastRasterOptions Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;
};

class CCjkPatterns final : public CGeneralPatterns {
public:
    static constexpr PatternsKind Kind = PatternsKind::Cjk;
    static constexpr int ZeroLevelCount = 5;

    // The level is Cjk, or Font for the store inside a font store.
    explicit CCjkPatterns(const std::string& name, PatternsLevel level = PatternsLevel::Cjk);

    PatternsKind GetKind() const override { return Kind; }
    // Reads what Write or Save wrote.
    void Load(Vsk::CArchive& archive, const CPatList* filter) override;
    void Save(Vsk::CArchive& archive) const override;
    // Without the banner.
    void Write(Vsk::CArchive& archive) const;
    std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const override;
    void Keep(const CPatList* filter);

    // Its codes are those of the universal patterns.
    const CZeroLevelArray& ZeroLevels() const { return zeroLevels_; }
    // From a raster template to the graphemes whose cells come near it.
    const CPatternsNeighbours& RasterNeighbours() const { return rasterNeighbours_; }
    const CCjkFastRasterOptions& FastRasterOptions() const { return options_; }
    // After the patterns.
    void SetSearchAids(CZeroLevelArray zeroLevels, CPatternsNeighbours rasterNeighbours,
                       const CCjkFastRasterOptions& options);

private:
    CZeroLevelArray zeroLevels_;
    CPatternsNeighbours rasterNeighbours_;
    // Only kept for the file.
    CPatternsNeighbours ownNeighbours_;
    CCjkFastRasterOptions options_;

    void Read(Vsk::CArchive& archive, const CPatList* filter);
    bool DoOptionsFit() const;
    void BuildVoteTables();
};

// The file of the font level, a second opinion with patterns of its own.
class CCjkFontPatterns final : public CPatterns {
public:
    static constexpr PatternsKind Kind = PatternsKind::CjkFont;

    explicit CCjkFontPatterns(const std::string& name) : CPatterns(name), inner_(name + ".Font", PatternsLevel::Font) {}

    PatternsKind GetKind() const override { return Kind; }
    CGridSet GetGraphemes() const override { return inner_.GetGraphemes(); }
    void Initialize(CPatternsManager& manager, const CPatList* filter) override;
    void Load(Vsk::CArchive& archive, const CPatList* filter) override;
    void Save(Vsk::CArchive& archive) const override;
    std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const override;
    void Keep(const CPatList* filter) { inner_.Keep(filter); }

    const CCjkPatterns& Inner() const { return inner_; }
    CCjkPatterns& Inner() { return inner_; }

private:
    CCjkPatterns inner_;
};

} // namespace Kestrel
