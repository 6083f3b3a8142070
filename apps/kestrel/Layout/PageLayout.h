// Layout analysis: from the picture of a page to the blocks that the recognizer reads, and from their coordinates back
// to the picture's.
#pragma once

#include "Layout/Ink/TextChains.h"
#include "Layout/Picture/OpenBook.h"
#include "Layout/StraightBlock.h"

namespace Kestrel {

class CPageLayout {
public:
    // The picture has square pixels. A resolution that is absent or does not suit its letters is estimated from them.
    CPageLayout(PIX* picture, std::optional<int> resolution, CPageScript script = {});

    // In reading order, complete but for SetParams. Each has an image, and coordinates, of its own.
    std::vector<CPageBlock>& Blocks() { return blocks_; }
    const std::vector<CPageBlock>& Blocks() const { return blocks_; }
    // The second set reads the European blocks of an ideographic page.
    void SetParams(int paramsId, int europeanParamsId);
    CPageScript Script() const { return script_; }
    // Of the picture.
    int Resolution() const { return resolution_; }
    CPrintedLetters PrintedLetters() const { return printedLetters_; }
    CRect ToPicture(size_t block, const CRect& rect) const;
    // Puts parts of the picture that were laid out and read by themselves in place of a block. Each begins at its
    // corner.
    void Replace(size_t block, std::vector<std::pair<CPageLayout, CPoint>> parts);
    const CStraightBlock& Ink(size_t block) const { return sources_.at(block).straight; }

    // After recognition: puts together the lines that were split at wide gaps for the library.
    void JoinSplitLines();
    // Drops what was read in drawings, stamps and dirt.
    void DropNoise();

private:
    struct CSource {
        CStraightBlock straight;
        CScanTransform transform;
        bool isEuropean;
    };

    void AddPage(const CBookPage& page, const CScan& scan, int blockResolution);
    void AddBlocks(const CScan& scan, int resolution);

    CPageScript script_;
    // For each block.
    std::vector<CSource> sources_;
    std::vector<CPageBlock> blocks_;
    CPrintedLetters printedLetters_;
    int resolution_ = 0;
};

} // namespace Kestrel
