// Binds the three stores of one data name that read CJK cells. The simple level has the kana and the punctuation, the
// CJK level the ideographs or the syllables, and the font level all of them once more.
#pragma once

#include "Cjk/Geometry/GeometryPatterns.h"
#include "Cjk/Stores/CjkGraphemeGroups.h"
#include "Cjk/Stores/CjkPatterns.h"
#include "Patterns/General/SscPatterns.h"

namespace Kestrel {

class CCjkCollectionPatterns final : public CPatternsWithSecondLevel {
public:
    static constexpr PatternsKind Kind = PatternsKind::CjkCollection;
    // What FindGrapheme answers: the first level that has the grapheme.
    enum Group { SimpleGroup, CjkGroup, FontGroup, GroupCount };

    explicit CCjkCollectionPatterns(const std::string& name);

    PatternsKind GetKind() const override { return Kind; }
    CGridSet GetGraphemes() const override;
    void Initialize(CPatternsManager& manager, const CPatList* filter) override;
    void Load(Vsk::CArchive& archive, const CPatList* filter) override;
    void Save(Vsk::CArchive& archive) const override;
    std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const override;
    void Keep(const CPatList* filter);

    const CSscPatterns& Simple() const { return *simple_; }
    const CCjkPatterns& Cjk() const { return *cjk_; }
    const CCjkPatterns& Font() const { return font_->Inner(); }
    // From a universal pattern of the simple or the CJK level to the graphemes whose cells come near it.
    const CPatternsNeighbours& Neighbours() const { return neighbours_; }
    void SetNeighbours(CPatternsNeighbours neighbours) { neighbours_ = std::move(neighbours); }
    const CGeometryPatterns& Geometry() const { return geometry_; }
    void SetGeometry(CGeometryPatterns geometry) { geometry_ = std::move(geometry); }
    // The graphemes that need not have the size of an ideograph: those of the first two levels, and those that only the
    // font level has.
    const CGridSet& OddSizedGraphemes() const { return oddSized_; }
    const CGridSet& OddSizedFontGraphemes() const { return oddSizedOfFont_; }

    bool HasGrapheme(GridId grid) const { return FindGrapheme(grid).has_value(); }
    std::optional<int> FindGrapheme(GridId grid) const override;
    const CPatternsWithSecondLevel& GetPatterns(PatternsLevel level) const override;
    void RecognizeFirstLevel(std::span<CRecVariant> variants, const CRecognizerImage& cell) const override;
    // The pattern and the distance that the first level with the grapheme has found; the null id if none has it.
    CCandidate GetPatIdAndQuality(const CRecVariant& variant) const;
    // Null when there is none.
    const CCommonDifPattern* GetDifPattern(const CRecVariant& first, const CRecVariant& second) const;

private:
    std::shared_ptr<const CSscPatterns> simple_;
    std::shared_ptr<const CCjkPatterns> cjk_;
    std::shared_ptr<const CCjkFontPatterns> font_;
    CPatternsNeighbours neighbours_;
    CGeometryPatterns geometry_;
    CCjkGraphemeGroups gapGroups_ = CCjkGraphemeGroups::CreateGapInfo();
    CCjkGraphemeGroups geometryGroups_ = CCjkGraphemeGroups::CreateGeometry();
    // Only old files have any here; they now belong to the second level.
    CCommonDifPatterns difPatterns_;
    CGridSet oddSized_;
    CGridSet oddSizedOfFont_;

    std::array<const CGeneralPatterns*, GroupCount> Levels() const { return { &Simple(), &Cjk(), &Font() }; }
    void Read(Vsk::CArchive& archive, const CPatList* filter);
    void CollectOddSizedGraphemes();
};

} // namespace Kestrel
