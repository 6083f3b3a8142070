// The letters of one reading that make one word of the result. A reading makes several when it is broken over two
// lines or has a space inside.
#pragma once

#include "Context/Fragments/ContextFragment.h"
#include "Lines/Graph/LineFragment.h"

#include <Kestrel/PageBlock.h>

namespace Kestrel {

struct CWordPiece {
    const CContextFragment& item;
    const CContextVariant& variant;
    int first;
    int end;
    // The stretch of the line on which the word starts.
    const CLineFragment& fragment;
    const CPageBlock& block;
    SuspicionLevel suspicionLevel;

    std::span<const CLetter> Letters() const { return variant.Letters(first, end); }
    const CLineParams& Line() const { return fragment.Line().Params(); }
};

} // namespace Kestrel
