// The picture of one character that the host hands in to be taught, and the search for pictures like it.
#pragma once

#include "Images/Cell/MetricImage.h"

#include <Kestrel/UserPattern.h>

namespace Kestrel {

class CTrainingImage final : public ITrainingImage {
public:
    // The host must not implement the interface itself.
    static const CTrainingImage& From(const ITrainingImage& image);

    uint32_t GetAttributes() const override { return attributes_; }
    uint32_t SetAttributes(uint32_t mask, uint32_t value) override
    {
        return attributes_ = (attributes_ & ~mask) | value;
    }

    void SetWidth(int width) override;
    void SetHeight(int height) override;
    void SetRows(std::span<const int16_t> rows, int left) override;
    void SetCharacterHeight(int height) override { characterHeight_ = height; }
    void SetBaseLine(int baseLine) override { baseLine_ = baseLine; }

    int GetWidth() const override { return width_; }
    int GetHeight() const override { return height_; }
    int GetCharacterHeight() const override { return characterHeight_; }
    int GetBaseLine() const override { return baseLine_; }
    CBitmap CreateBitmap() const override;

    // At the scale at which a line of such letters is read. Throws ERR_KS_BAD_TRAINING_IMAGE when no ink is left.
    CMetricImage MakeMetricImage(TrainingImageMode mode) const;

private:
    uint32_t attributes_ = 0;
    int characterHeight_ = 0;
    int baseLine_ = 0;
    int width_ = 0;
    int height_ = 0;
    CRLEImage image_;
};

class CSimilarImagesFinder final : public ISimilarImagesFinder {
public:
    std::vector<int> FindSimilarImages(const ITrainingImage& sample, CTrainingImages candidates,
                                       TrainingImageMode mode) const override;
};

} // namespace Kestrel
