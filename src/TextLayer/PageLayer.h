// The text layer of the page that is being read, as the page driver uses it.
#pragma once

#include "TextLayer/Classifier.h"
#include "TextLayer/XLine.h"

namespace Kestrel {

class CTopLevelLineImage;

class CPageLayer final : public IBlockLayer {
public:
    // Throws ERR_KS_BAD_PAGE for a layer that makes no sense.
    CPageLayer(const CTextLayer& layer, std::span<const CPageBlock> blocks, CXClassifier& classifier);

    // Before the lines of a block are cut, with its parameters current. False when its languages can use no layer.
    bool StartBlock(const CPageBlock& block);
    Vsk::CPtr<ILineLayer> SelectGlyphs(const CLineImageInfo& line) override;

    // Nothing when the line must be recognized.
    std::optional<CXLine> CreateTextLayerLine(const CTopLevelLineImage& image) const;

private:
    CXClassifier& classifier_;
    CXTextPreprocessor preprocessor_;
    const CPageBlock* block_ = nullptr;
};

} // namespace Kestrel
