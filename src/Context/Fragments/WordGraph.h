// The graph of candidate words over a run of line pieces, as far as the context stage reads it. The hypothesis that
// builds the graph derives from CWordGraph, and its vertices from CWordVertex; the arcs are CContextFragment.
#pragma once

#include "Lines/Graph/GLD.h"
#include "Platform/Vsk/Rational.h"

#include <span>
#include <vector>

namespace Kestrel {

class CContextAnalyzer;
class CImageSplitter;
class CLineFragment;

class CWordGraph : public CGLD {
public:
    virtual CContextAnalyzer& Analyzer() const = 0;
    // The cuts of all the pieces in reading order; each knows its own index here.
    virtual std::span<CImageSplitter* const> Cuts() const = 0;
    // The pieces in the order in which they were read.
    virtual const CLineFragment& FirstFragment() const = 0;
    virtual const CLineFragment& LastFragment() const = 0;
    // The slant that was taken out of the line; 0 for upright text.
    virtual Vsk::rational LineSlant() const = 0;
    // The gap width that separates words from letters, 0 when none was found.
    virtual int SpaceThreshold() const = 0;
    // For scripts without spaces: the nearest cut at or after `cut` where a dictionary word starts, or null.
    virtual const CImageSplitter* FindNextWordStart(const CImageSplitter& cut) const = 0;
};

// A cut at which a word may start or end.
class CWordVertex : public CGLDVertex {
public:
    CWordVertex(int cutIndex, bool isGlued) : cutIndex(cutIndex), isGlued(isGlued) {}

    const int cutIndex;
    // Made for a word that the dictionary segmentation ended without a space.
    const bool isGlued;
    // The first cut of a piece other than the first.
    bool isForcedStart = false;
    // The first or the last cut, or surely a space by the gaps of its piece.
    bool isSpace = false;
    // Besides, it is wider than the upper threshold of the line.
    bool isSureSpace = false;
    // Cuts inside its words at which a shorter word from this vertex deserves a try.
    std::vector<int> splitPoints;

    const CWordGraph& WordGraph() const;
    CImageSplitter& Cut() const { return *WordGraph().Cuts()[cutIndex]; }
};

} // namespace Kestrel
