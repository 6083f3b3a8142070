// The first argument of every structural procedure: the cell that it judges, and what the other classifiers say of it.
#pragma once

#include "Graphemes/Results/RecVariant.h"
#include "Images/Cell/CellEditing.h"

#include <string>

namespace Kestrel {

// The raster, omnifont and contour patterns, set to work on one cell.
class ICellClassifiers {
public:
    // Gives a variant the answer of one of the three that it lacks, if there are patterns for its grapheme.
    virtual void CompleteAnswer(CRecVariant& variant, VariantFlag classifier) const = 0;
    virtual bool HasClassifier(VariantFlag classifier) const = 0;
    virtual int CompareRasterAnswers(const CRecVariant& first, const CRecVariant& second) const = 0;
    // From 0 (surely the second) to 30 (surely the first); nothing when no difference pattern tells the two apart.
    virtual std::optional<int> GetOmnifontPairScore(GridId first, GridId second) const = 0;
    virtual std::optional<int> CompareByRasterPatterns(CRecVariant& first, CRecVariant& second) const = 0;

protected:
    ~ICellClassifiers() = default;
};

class CCalligraphAnalyzerContext {
public:
    struct CProperty {
        std::u16string name;
        std::u16string value;

        bool operator==(const CProperty&) const = default;
    };

    // The style is the name of the kind of print, such as "Normal". The classifiers must outlive the context.
    explicit CCalligraphAnalyzerContext(const CRecognizerImage& cell, std::u16string styleName = {},
                                        const ICellClassifiers* classifiers = nullptr);

    // A read-only twin of the cell, with the same contours, that scripts may hold on to.
    const Vsk::CPtr<CRecognizerImage>& GetImage() const { return image_; }
    const CMetricImage& GetMetricImage() const { return image_->GetMetricImage(); }
    const std::u16string& GetStyleName() const { return styleName_; }

    // What a script leaves for its caller.
    void AddProperty(std::u16string name, std::u16string value);
    std::span<const CProperty> GetProperties() const { return properties_; }
    void SetResultValue(CFixedNumber value) { resultValue_ = value; }
    CFixedNumber GetResultValue() const { return resultValue_; }

    // A classifier runs when a variant lacks its answer, and the variant keeps that. No answer counts as 0.
    int GetRasterQuality(CRecVariant& variant) const;
    int GetOmnifontQuality(CRecVariant& variant) const;
    int GetContourQuality(CRecVariant& variant) const;
    int CompareByRaster(CRecVariant& first, CRecVariant& second) const;
    // By how many times the smaller distance the first variant lies farther from its pattern than the second.
    CFixedNumber CompareByOmnifont(CRecVariant& first, CRecVariant& second) const;
    CFixedNumber CompareByContour(CRecVariant& first, CRecVariant& second) const;
    // From 0 (the second) to 30 (the first), and also 0 when nothing tells the two apart.
    int GetOmnifontPairScore(const CRecVariant& first, const CRecVariant& second) const;
    int CompareByRasterPatterns(CRecVariant& first, CRecVariant& second) const;

private:
    CIntersectionScope intersections_;
    Vsk::CPtr<CRecognizerImage> image_;
    std::u16string styleName_;
    const ICellClassifiers* classifiers_;
    std::vector<CProperty> properties_;
    CFixedNumber resultValue_;

    const CClassifierAnswer* FindAnswer(CRecVariant& variant, VariantFlag classifier) const;
    int GetQuality(CRecVariant& variant, VariantFlag classifier) const;
    CFixedNumber CompareDistances(CRecVariant& first, CRecVariant& second, VariantFlag classifier) const;
};

} // namespace Kestrel
