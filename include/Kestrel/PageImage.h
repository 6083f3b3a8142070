// The picture of a page. CPageImage serves a host that holds the picture in memory; one that does not implements
// IPageImageSource.
#pragma once

#include <Kestrel/Errors.h>
#include <Kestrel/Flags.h>
#include <Kestrel/Region.h>

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace Kestrel {

inline constexpr Vsk::CError ERR_KS_BAD_PAGE{ "ERR_KS_BAD_PAGE", "the page cannot be read: %0" };

// Throws ERR_KS_BAD_PAGE for a size or a resolution that the library cannot work with.
void CheckPageGeometry(int width, int height, int resolution);

// The form of the rows that a source streams.
enum class ImageMode {
    // Black runs as pairs of 16-bit columns, start and exclusive end; the pair (0x7FFF, -1) ends a row.
    RunLength,
    // A byte for each pixel: its darkness, so that white is 0.
    Gray,
    // Blue, green and red bytes.
    Color,
};

enum class ImageCapability : uint32_t { Gray = 0x1, Color = 0x2, Inverted = 0x4 };
using CImageCapabilities = Vsk::CFlags<ImageCapability>;

class IRecognizerImageCallback {
public:
    // The next bytes of the stream. A chunk may end anywhere between two runs or pixels.
    virtual void OnData(std::span<const uint8_t> chunk) = 0;

protected:
    ~IRecognizerImageCallback() = default;
};

class IPageImageSource {
public:
    virtual ~IPageImageSource() = default;

    virtual CImageCapabilities GetCapabilities() const = 0;
    virtual int GetWidth() const = 0;
    virtual int GetHeight() const = 0;
    // Dots per inch of the pixels that are streamed.
    virtual int GetResolution() const = 0;
    // Dots per inch of the scan, across and down, before the host made its pixels square.
    virtual CPoint GetScanResolution() const { return { GetResolution(), GetResolution() }; }
    // The degrees by which upright strokes lean to the right. Only large initials are tall enough for it to matter.
    virtual double GetSlant() const { return 0; }

    // Streams the rectangle around the region from top to bottom. What lies outside the region, or outside the page,
    // is white, which in the gray and colour modes has a value that no real pixel may have: darkness 1, or 254 in all
    // three channels. Exceptions of the callback must pass through.
    virtual void ReadImage(const CRegion& region, ImageMode mode, IRecognizerImageCallback& callback) const = 0;
};

// Rows of pixels that somebody else owns.
struct CPixelRows {
    const uint8_t* data = nullptr;
    size_t bytesPerRow = 0;
};

class CPageImage final : public IPageImageSource {
public:
    // Takes a copy of a bilevel picture: eight pixels in a byte, the leftmost in the highest bit, 1 for black.
    CPageImage(int width, int height, int resolution, CPixelRows bits);

    // Copies of the same picture before it was binarized: a byte for each pixel with 0 for black, or red, green and
    // blue bytes. With either, each line is binarized anew.
    void SetGray(CPixelRows pixels);
    void SetColor(CPixelRows pixels);
    void SetScanResolution(CPoint resolution) { scanResolution_ = resolution; }
    void SetSlant(double degrees) { slant_ = degrees; }

    CImageCapabilities GetCapabilities() const override;
    int GetWidth() const override { return width_; }
    int GetHeight() const override { return height_; }
    int GetResolution() const override { return resolution_; }
    CPoint GetScanResolution() const override { return scanResolution_; }
    double GetSlant() const override { return slant_; }
    void ReadImage(const CRegion& region, ImageMode mode, IRecognizerImageCallback& callback) const override;

private:
    struct Span {
        int start;
        int end;
    };

    void EncodeRuns(int y, std::span<const Span> spans, const CRect& bounds, std::vector<uint8_t>& row) const;
    void CopyPixels(int y, std::span<const Span> spans, const CRect& bounds, ImageMode mode,
                    std::vector<uint8_t>& row) const;

    int width_;
    int height_;
    int resolution_;
    CPoint scanResolution_;
    double slant_ = 0;
    std::vector<Span> runs_;
    std::vector<size_t> rowStarts_;
    std::vector<uint8_t> darkness_;
    std::vector<uint8_t> colors_;
};

} // namespace Kestrel
