// The passes over the finished graph of a line fragment, in the order in which they run.
#pragma once

#include <vector>

namespace Kestrel {

class CImageRecognizer;
class CImageSplitter;
class CLineFragment;

// Gives a letter that fell apart a cell and a reading as a whole, where the readings of its pieces fit a merge rule.
void MergePieces(CLineFragment& fragment);

// A letter such as "h" loses to its own part "n" too easily, since the simpler shape is read better. Where the rest
// of the letter lies as it should, this raises the cells that start at the cut to the quality of their parts.
void PromoteComposites(CImageSplitter& cut);

// Makes a cell that skips a small piece cost just more than the two cells apart, if that piece can be read at all.
void AdjustTransferredArcs(CImageSplitter& cut);

// The cuts must be numbered from 0.
std::vector<CImageRecognizer*> FindBestPath(const CLineFragment& fragment);

} // namespace Kestrel
