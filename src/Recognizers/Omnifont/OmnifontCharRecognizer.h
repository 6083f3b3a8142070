// Reads one character cell. Around its own classifier, the omnifont patterns, it consults whatever the request's mode
// allows: the user-pattern cache, raster and contour patterns, substitutions and structural patterns.
// It lives for one cell and fills the caller's result in place.
#pragma once

#include "Images/Cell/RecognizerImage.h"
#include "Recognizers/CellRequest.h"

namespace Kestrel {

enum class CacheLearning;

class COmnifontCharRecognizer {
public:
    // The reference variant is the best answer of the cache or the text layer for this cell so far, or an empty one.
    // It is read, and replaced by a better one.
    COmnifontCharRecognizer(const CRecognizerImage& image, const CCellRequest& request, CRecResult& result,
                            CRecVariant& referenceVariant);

    // The quick first look: the text layer, then the cache, then the raster patterns, each only while the answer is
    // still weak. Leaves at most eight variants.
    void CompleteResult();
    // The thorough reading, which builds on whatever variants the result holds.
    CCellFindings Recognize();

private:
    // The look-alikes of a confident first answer.
    struct CCandidates {
        CGridSet graphemes;
        // The answer is confident, but raster patterns are not trusted to tell its grapheme from others.
        bool needsFullComparison = false;
    };

    const CRecognizerImage& image_;
    CCellRequest request_;
    CRecResult& result_;
    CRecVariant& reference_;

    bool Has(RecognizerMode mode) const { return request_.mode.Has(mode); }
    const CMetricImage& Cell() const { return image_.GetMetricImage(); }
    int BestQuality() const { return result_.empty() ? 0 : result_.front().quality; }
    const COmnifontPatterns& Omnifont() const;
    const CRasterPatterns& Raster() const;
    bool StandsLikeALetter() const;
    bool HasNormalProportions() const;
    bool HasCloseLeaders(const CRecResult& result) const;
    void FilterByAlphabet(CRecResult& result) const;

    // Classifiers
    bool IsTextLayerConfident();
    const CRecVariant* MatchCache(const CGridSet& graphemes, CacheLearning learning);
    void RecognizeRaster(CRecResult& result, ScriptPosition position) const;
    void RecognizeFeatures(CRecResult& result, ScriptPosition position) const;
    void RunClassifiers();
    void RecognizeOmnifont(const CCandidates& candidates);
    bool IsComparisonRestricted() const;
    void EstimateVariantsByRaster();
    void EstimateCandidates(const CGridSet& candidates);
    void CheckLearnedLeader();
    void DoubtDistantMatches();
    void RecognizeContour();
    void DropWeakTail();
    void ApplyDifferencePatterns();
    void RecognizeSmallPunctuation();
    void RaiseBestConfidence();
    void AddCacheVariant();
    void CheckShiftedPosition();
    void RecognizeShifted(ScriptPosition position);

    // Substitutions
    std::uint32_t GetUnmetConditions() const;
    CCandidates CollectSubstitutionCandidates() const;
    void CheckCandidatesInCache(const CGridSet& candidates);
    void AddRasterSubstitutions();
    void AddPenaltySubstitutions();
};

} // namespace Kestrel
