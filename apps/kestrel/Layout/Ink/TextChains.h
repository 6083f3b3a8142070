// Tells the text of a page from its pictures, borders, rules and dirt.
#pragma once

#include "Layout/Ink/Chain.h"

#include <optional>

namespace Kestrel {

// The usual height of the page's letters, a little above the x-height of its body text. None on a page without any.
std::optional<int> MeasureLetterSize(std::span<const CBlob> blobs);

// Whether the chain is text beyond reasonable doubt. Shorter ones count only in the company of such chains.
bool IsEvidentText(const CChain& chain);

// The blobs that are evidently letters, and their black pixels.
CBlobList FindLettersOfWords(std::span<const CBlob> blobs);
int64_t CountTextInk(std::span<const CBlob> blobs);

// How many blobs line up as the letters of words do.
struct CPrintedLetters {
    int upright = 0;
    // When the page is turned by a quarter. Counted only if the upright ones leave many blobs over.
    int sideways = 0;
};
CPrintedLetters CountPrintedLetters(std::span<const CBlob> blobs);

// The words and runs of words of the page, joined by its leaders.
std::vector<CChain> FindTextChains(std::span<const CBlob> blobs, const CRect& page, int letterSize,
                                   std::span<const CBlob> leaders = {});

} // namespace Kestrel
