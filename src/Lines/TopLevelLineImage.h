// The image of a text line as it was cut from the page, shared by all the lines that are made of it. It holds the line
// at four levels of binarization and cleans each when it is first asked for.
#pragma once

#include "Lines/Binarization/LineLevels.h"
#include "Lines/Filter/FilterSelector.h"
#include "Lines/LineLayer.h"

#include <Kestrel/Object.h>

#include <array>
#include <memory>

namespace Kestrel {

class CLineImageFilter;
struct CEnhancedImage;

class CTopLevelLineImage : public Vsk::IObject {
public:
    // A bilevel image serves unchanged at every level.
    CTopLevelLineImage(const CRLEImage& image, CLineImageInfo info, int resolution, CPoint scanResolution = {});
    // Gray and colour images of a low resolution are doubled before they are binarized, unless the page has a text
    // layer.
    CTopLevelLineImage(CGrayImage image, CLineImageInfo info, CPoint scanResolution = {});
    CTopLevelLineImage(CColorImage image, CLineImageInfo info, CPoint scanResolution = {});
    ~CTopLevelLineImage() override;

    const CLineImageInfo& LineInfo() const { return info_; }
    int Resolution() const { return resolution_; }
    // The images, the line record and the resolution are twice those of the page.
    bool IsUpscaled() const { return isUpscaled_; }
    // Null unless glyphs of a text layer lie on the line.
    ILineLayer* Layer() const { return layer_.get(); }

    // The cleaned image of a level.
    const CRLEImage& GetLevelImage(int level);
    // The morphological filter that the print of a level calls for.
    const CFilterChoice& GetFilterChoice(int level);
    // Two levels were binarized to the same pixels.
    bool IsSameLevel(int level, int other) const { return levels_.images.at(level) == levels_.images.at(other); }
    // The filter that cleaned the main level.
    const CLineImageFilter& LevelFilter() const { return *levelFilter_; }

    // Whether the columns [first, last] hold only specks that lie far from the text.
    bool IsDetachedSmallObjectGroup(int first, int last);

    // Null unless the line came in gray or colour, or in colour.
    const CGrayImage& GrayImage() const { return grayImage_; }
    const CColorImage& ColorImage() const { return colorImage_; }
    // For a line with a gray image: what the binarizer made of it, and on which scale of darkness.
    const CLineLevels& Levels() const { return levels_; }
    // Over the columns of the rectangle that the image has; 255 when there are none.
    int GetMeanThreshold(const CRect& rect, int level) const;
    // How far the thin and the bold thresholds lie apart, on average over the columns [left, right); 0 without a gray
    // image.
    int GetColumnContrast(int left, int right) const;
    // The same line binarized from an enhanced image. Null unless it is gray print of low contrast.
    const Vsk::CPtr<CTopLevelLineImage>& GetExtendedContrastImage();

private:
    CTopLevelLineImage(const CTopLevelLineImage& source, const CEnhancedImage& enhanced);

    static Vsk::CPtr<ILineLayer> SelectGlyphs(const CLineImageInfo& info);
    template <class Image>
    Image UpscaleIfCoarse(Image image);
    BinarizationMode ModeOfSource() const;
    void Binarize(CGrayImage image, BinarizationMode mode);
    void FilterLevel(int level);

    CLineImageInfo info_;
    Vsk::CPtr<ILineLayer> layer_ = SelectGlyphs(info_);
    int resolution_ = 0;
    CPoint scanResolution_;
    bool isUpscaled_ = false;
    CColorImage colorImage_;
    CGrayImage grayImage_;
    CLineLevels levels_;
    std::array<CRLEImage, BinarizationLevelCount> filteredImages_;
    std::array<std::optional<CFilterChoice>, BinarizationLevelCount> filterChoices_;
    std::unique_ptr<CLineImageFilter> levelFilter_;
    std::optional<double> strokeThickness_;
    std::optional<Vsk::CPtr<CTopLevelLineImage>> extendedContrast_;
};

} // namespace Kestrel
