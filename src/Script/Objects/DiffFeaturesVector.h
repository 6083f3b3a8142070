// What a difference procedure works on and leaves behind: two readings of a cell, and either the features that tell
// them apart or a verdict of its own.
#pragma once

#include <climits>
#include <span>
#include <vector>

namespace Kestrel {

class CCalligraphAnalyzerContext;
struct CRecVariant;

class CDiffFeaturesVector {
public:
    static constexpr int UndefinedFeature = INT_MIN;
    enum class Verdict { ByFeatures, First, Second };

    // It owns none of the three.
    CDiffFeaturesVector(CRecVariant& first, CRecVariant& second, CCalligraphAnalyzerContext& context)
        : first_(&first), second_(&second), context_(&context)
    {
    }

    CRecVariant& GetFirstVariant() const { return *first_; }
    CRecVariant& GetSecondVariant() const { return *second_; }
    CCalligraphAnalyzerContext& GetContext() const { return *context_; }
    void SetVariants(CRecVariant& first, CRecVariant& second)
    {
        first_ = &first;
        second_ = &second;
    }

    std::span<const int> GetFeatures() const { return features_; }
    void AddFeature(int value)
    {
        if (features_.empty())
            features_.reserve(UsualFeatureCount);
        features_.push_back(value);
    }
    // Times 256; it wraps on overflow.
    void AddScaledFeature(int value) { AddFeature(value << ScaleBits); }
    // Times 256 for each right angle. The angle comes as scripts hold it, in degrees times 1024.
    void AddAngleFeature(int fixedDegrees) { AddFeature((fixedDegrees << ScaleBits) / 90); }
    void AddUndefinedFeature() { AddFeature(UndefinedFeature); }

    Verdict GetVerdict() const { return verdict_; }
    // These answer false, which ends a chain of conditions.
    bool DecideFirst() { return Decide(Verdict::First); }
    bool DecideSecond() { return Decide(Verdict::Second); }
    bool ClearFeatures()
    {
        features_.clear();
        return false;
    }

private:
    static constexpr int ScaleBits = 8;
    static constexpr int UsualFeatureCount = 16;

    CRecVariant* first_;
    CRecVariant* second_;
    CCalligraphAnalyzerContext* context_;
    std::vector<int> features_;
    Verdict verdict_ = Verdict::ByFeatures;

    bool Decide(Verdict verdict)
    {
        verdict_ = verdict;
        return false;
    }
};

} // namespace Kestrel
