// The image of a text line as it was cut from the page, shared by all the lines that are made of it. It holds the line
// at four levels of binarization and cleans each when it is first asked for.
#pragma once

#include "Images/LineImageInfo.h"
#include "Images/Rle/RLEImage.h"

#include <Kestrel/Object.h>

#include <array>
#include <memory>

namespace Kestrel {

class CLineImageFilter;

enum BinarizationLevel { MainLevel, ThinLevel, BoldLevel, SecondPassLevel, BinarizationLevelCount };

class CTopLevelLineImage : public Vsk::IObject {
public:
    // A bilevel image serves unchanged at every level.
    CTopLevelLineImage(const CRLEImage& image, CLineImageInfo info, int resolution, CPoint scanResolution = {});
    ~CTopLevelLineImage() override;

    const CLineImageInfo& LineInfo() const { return info_; }
    int Resolution() const { return resolution_; }
    // The images, the line record and the resolution are twice those of the page.
    bool IsUpscaled() const { return isUpscaled_; }

    // The cleaned image of a level.
    const CRLEImage& GetLevelImage(int level);
    // The filter that cleaned the main level.
    const CLineImageFilter& LevelFilter() const { return *levelFilter_; }

    // Whether the columns [first, last] hold only specks that lie far from the text.
    bool IsDetachedSmallObjectGroup(int first, int last);

private:
    void FilterLevel(int level);

    CLineImageInfo info_;
    int resolution_ = 0;
    CPoint scanResolution_;
    bool isUpscaled_ = false;
    std::array<CRLEImage, BinarizationLevelCount> levelImages_;
    std::array<CRLEImage, BinarizationLevelCount> filteredImages_;
    std::unique_ptr<CLineImageFilter> levelFilter_;
    std::optional<double> strokeThickness_;
};

} // namespace Kestrel
