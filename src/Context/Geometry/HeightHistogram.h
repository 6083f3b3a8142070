// Collects the heights of small letters that the words read so far imply, and finds the height that dominates.
#pragma once

#include "Graphemes/Languages/WritingSystem.h"
#include <Kestrel/TextType.h>

#include <optional>
#include <span>
#include <vector>

namespace Kestrel {

class CContextFragment;

struct CHeightSample {
    int height = 0;
    int weight = 0;
};

// The heights of small letters that the letters of the word's best reading imply.
std::vector<CHeightSample> SampleHeights(const CContextFragment& word);

class CHeightHistogram {
public:
    struct CEstimate {
        int weight = 0;
        int height = 0;
        int secondHeight = 0;
        // The second peak is nearly as heavy as the first, so neither can be trusted.
        bool hasTwoPeaks = false;
    };

    // What tells whether two lines are set in the same font.
    struct CLineLook {
        int height = 0;
        double strokeWidth = 0;
        TextTypes textType;
    };

    void Add(std::span<const CHeightSample> samples);
    void Clear();
    // Fades what was collected by how much the new line differs from the last.
    void CarryTo(const CLineLook& line, WritingSystem writingSystem);

    bool IsEmpty() const { return bins_.empty(); }
    const CEstimate& Estimate() const;
    // 0 when there are two peaks.
    int GetHeight() const;
    // Also 0 until about three letters agree.
    int GetEstablishedHeight() const;

private:
    std::vector<int> bins_;
    CLineLook lastLine_;
    mutable std::optional<CEstimate> estimate_;

    CEstimate ComputeEstimate() const;
    void Rescale(int from, int to);
};

} // namespace Kestrel
