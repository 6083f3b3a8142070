// Cuts the rows that the host streams into bands, and holds only the rows that a later band may still need.
#pragma once

#include "Images/Gray/GrayImage.h"
#include "Images/Rle/RLEImage.h"

#include <Kestrel/PageImage.h>
#include <Kestrel/RecognizerParams.h>

#include <deque>
#include <optional>
#include <variant>

namespace Kestrel {

// One alternative for each ImageMode.
using CImageBand = std::variant<CRLEImage, CGrayImage, CColorImage>;

// The richest mode that the source can deliver and the parameters allow.
ImageMode ChooseImageMode(const IPageImageSource& source, const CRecognizerParams& params,
                          bool isGrayKeptWhenFast = false);

class CImageReader : private IRecognizerImageCallback {
public:
    // A band must have been requested. Rows count from the top of the region.
    void Read(const IPageImageSource& source, const CRegion& region, ImageMode mode);

protected:
    ~CImageReader() = default;

    // No later band starts above `firstNeededRow`.
    void RequestBand(int firstNeededRow, int top, int bottom);
    // Requests the next band, or ends the reading by requesting none.
    virtual void OnBand(CImageBand band) = 0;

private:
    struct Request {
        int firstNeededRow;
        int top;
        int bottom;
    };
    using Row = std::vector<uint8_t>;

    void OnData(std::span<const uint8_t> chunk) override;
    std::optional<size_t> FindRowEnd(std::span<const uint8_t> chunk) const;
    void DeliverCompleteBands();
    CImageBand BuildBand(int top, int bottom) const;

    std::optional<Request> request_;
    ImageMode mode_ = ImageMode::RunLength;
    int width_ = 0;
    int resolution_ = 0;
    int firstNeededRow_ = 0;
    int firstBufferedRow_ = 0;
    std::deque<Row> rows_;
    Row unfinishedRow_;
};

// The whole of a region, which must not be empty, as one band.
CImageBand ReadWholeImage(const IPageImageSource& source, const CRegion& region, ImageMode mode);

} // namespace Kestrel
