// The page's view of its blocks and lines. It keeps the blocks that have lines, numbers all lines in one sequence, and
// decides for each the power of two by which it is scaled for recognition and whether it forms a run with the next.
#pragma once

#include "Page/PageSession.h"

#include <span>

namespace Kestrel {

struct CLineLayoutRecord {
    // The index of its block among the kept ones.
    int block = 0;
    int xHeight = 0;
    // The line is recognized at 2^shift times the scale of the page.
    int shift = 0;
    int maxShift = 0;
    // It belongs to the same run as the next line, so a word may continue there.
    bool isJoined = false;
};

class CBlockLayoutOptimizer {
public:
    // Throws ERR_KS_BAD_PAGE for blocks that cannot be read.
    CBlockLayoutOptimizer(const IPageSession& session, std::span<CPageBlock> hostBlocks);

    int BlockCount() const { return static_cast<int>(blocks_.size()); }
    CPageBlock& Block(int block) const { return hostBlocks_[HostIndex(block)]; }
    const CRecognizerParams& Params(int block) const { return session_.GetParams(Block(block).paramsId); }
    int HostIndex(int block) const { return blocks_.at(block).hostIndex; }
    int FirstLine(int block) const { return blocks_.at(block).firstLine; }

    int LineCount() const { return static_cast<int>(lines_.size()); }
    const CLineLayoutRecord& Line(int index) const { return lines_.at(index); }

    // The words of a line, by its number on the page, which counts from 1. Missing text lines are made.
    std::list<CRecognizerTextWord>& ResultWords(int lineNumber) const;

    // In place of any recognition: gives each line one word that tells its geometry.
    void WriteLineDump() const;

private:
    struct KeptBlock {
        int hostIndex;
        int firstLine;
    };

    void AddBlock(int hostIndex);
    bool CanJoinBlocks(const CPageBlock& first, const CPageBlock& second) const;
    void CutRunsAtSizeJumps();
    void EqualizeRuns();
    void WriteDumpWord(int block, int line, const std::string& text, const CRect& rect) const;

    const IPageSession& session_;
    std::span<CPageBlock> hostBlocks_;
    std::vector<KeptBlock> blocks_;
    std::vector<CLineLayoutRecord> lines_;
};

} // namespace Kestrel
