// Cuts the image of a block into line images while the host streams it, and hands each on at once, so that the block
// is never held whole.
#pragma once

#include "Images/Reading/ImageReader.h"
#include "Lines/TopLevelLineImage.h"

#include <functional>

namespace Kestrel {

class CLineExtractor final : private CImageReader {
public:
    using Receiver = std::function<void(const Vsk::CPtr<CTopLevelLineImage>&)>;

    // The lines come in any order of rows.
    CLineExtractor(TextTypes textType, std::span<const CBlockLineInfo> lines, const Receiver& receiver);

    void Extract(const IPageImageSource& source, const CRegion& image, ImageMode mode);

private:
    void RequestCurrentLine();
    void OnBand(CImageBand band) override;
    CRect GetImageRect(const CBlockLineInfo& line) const;
    CLineImageInfo DescribeCurrentLine() const;
    std::optional<CNeighbourLine> EstimateNeighbour(int direction, int CBlockLineInfo::*facingRow) const;

    TextTypes textType_;
    std::span<const CBlockLineInfo> lines_;
    const Receiver& receiver_;
    const IPageImageSource* source_ = nullptr;
    CRect blockRect_;
    int currentLine_ = 0;
};

} // namespace Kestrel
