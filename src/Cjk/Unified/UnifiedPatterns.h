// What it takes to weigh a European reading of a cell against a CJK one. The store has no patterns of characters; it
// leans on the CJK collection of its name, and the Korean one also on the "Normal" collection.
#pragma once

#include "Cjk/Stores/CjkCollectionPatterns.h"
#include "Cjk/Stores/RotatedNeighbours.h"
#include "Patterns/Percentiles/PercentileTable.h"
#include "Patterns/Stores/StandardPatternsFile.h"

#include <map>

namespace Kestrel {

// How the distances of one European classifier compare with those of the CJK ones.
struct CEuropeanScale {
    CConfidenceCurve quality;
    CPercentileTable percentiles{};
};

struct CUnifiedData {
    CEuropeanScale omnifont{
        { { 0, 55 }, { 30, 55 }, { 80, 50 }, { 130, 40 }, { 170, 30 }, { 190, 20 }, { 200, 10 }, { 300, 0 } }
    };
    CEuropeanScale raster{ { { 0, 55 }, { 180, 50 }, { 290, 40 }, { 370, 30 }, { 380, 20 }, { 400, 0 } } };
    CEuropeanScale contour{
        { { 0, 55 }, { 60, 55 }, { 100, 50 }, { 150, 40 }, { 210, 30 }, { 290, 20 }, { 380, 10 }, { 460, 0 } }
    };
    // From what a CJK reading lacks of the best quality to its quality among European ones.
    CConfidenceCurve cjkQuality{ { 0, 55 }, { 10, 50 }, { 20, 42 }, { 30, 33 }, { 40, 22 }, { 50, 10 }, { 55, 0 } };
    // Only kept for the file.
    std::array<std::map<std::uint32_t, std::uint32_t>, 2> splittingStatistics{};
    // Only old files have any here; they now belong to the second level.
    CCommonDifPatterns difPatterns{};
};

class CEuropeanAndCjkUnifiedPatterns final : public CPatternsWithSecondLevel {
public:
    static constexpr PatternsKind Kind = PatternsKind::EuroCjk;
    // What FindGrapheme answers for a grapheme that is in no group of the collection.
    static constexpr int EuroGroup = CCjkCollectionPatterns::GroupCount;

    explicit CEuropeanAndCjkUnifiedPatterns(const std::string& name);

    const CUnifiedData& Data() const { return data_; }
    void SetData(CUnifiedData data) { data_ = std::move(data); }
    const CRotatedNeighbours& RotatedNeighbours() const { return rotatedNeighbours_; }
    void SetRotatedNeighbours(CRotatedNeighbours neighbours) { rotatedNeighbours_ = std::move(neighbours); }
    const CCjkCollectionPatterns& Collection() const { return *collection_; }
    // Null but in the Korean store.
    const CCjkCollectionPatterns* NormalCollection() const { return normalCollection_.get(); }

    PatternsKind GetKind() const override { return Kind; }
    CGridSet GetGraphemes() const override { return Collection().GetGraphemes(); }
    void Initialize(CPatternsManager& manager, const CPatList* filter) override;
    void Load(Vsk::CArchive& archive, const CPatList* filter) override;
    void Save(Vsk::CArchive& archive) const override;
    std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const override;

    const CPatternsWithSecondLevel& GetPatterns(PatternsLevel level) const override;
    std::optional<int> FindGrapheme(GridId grid) const override
    {
        return Collection().FindGrapheme(grid).value_or(EuroGroup);
    }
    void RecognizeFirstLevel(std::span<CRecVariant> variants, const CRecognizerImage& cell) const override;

private:
    const CSecondLevelPatterns& SelectSecondLevel(GridId first, GridId second) const override;
    void Read(Vsk::CArchive& archive, const CPatList* filter);
    void ConvertDistances(CRecVariant& variant) const;

    std::shared_ptr<const CCjkCollectionPatterns> collection_;
    std::shared_ptr<const CCjkCollectionPatterns> normalCollection_;
    CUnifiedData data_;
    CPatternsNeighbours neighbours_;
    CRotatedNeighbours rotatedNeighbours_;
};

// That of the current languages.
const CEuropeanAndCjkUnifiedPatterns& GetUnifiedPatterns();

} // namespace Kestrel
