// The cut of a word that a person helps to read. Where its cells leave a doubt it asks, and follows only the answer.
#pragma once

#include "Lines/Splitters/TextSplitter.h"
#include "Patterns/Cache/CacheLabel.h"

namespace Kestrel {

class CRasterImageRecognizer;
class CTrainingManager;

// The ink that is taken for one character, and the cut at which the next one starts.
struct CSelectedCell {
    CMetricImage image;
    CImageSplitter* end = nullptr;

    static CSelectedCell Of(const CImageRecognizer& cell) { return { cell.Image(), &cell.EndCut() }; }
};

class CTeachImageSplitter final : public CTextSplitter {
public:
    CTeachImageSplitter(CLineBoundsIterator cut, int baseRow, CLineFragment& fragment, CTrainingManager& manager);

    std::unique_ptr<CRasterImageSplitter> CreateSplitterOfSameKind(CLineBoundsIterator cut) const override;

    // The ink between this cut and the end of the piece that lies in a rectangle of the line, if there is any.
    std::optional<CSelectedCell> Select(const CRect& rect);
    // Recognizes the selection without leaving it in the graph.
    std::unique_ptr<CImageRecognizer> Read(const CSelectedCell& selection);

private:
    int DevelopArcs() override;
    bool AcceptCell(CImageRecognizer& cell) override;
    bool OnRollback(CGLDVertex& origin) override;

    void ForgetUndonePatterns();
    std::vector<const CImageRecognizer*> CollectCandidates();
    void Ask(std::span<const CImageRecognizer* const> candidates);
    bool CanGoBack() const;
    void Apply(const CSelectedCell& selection, const CCachePatternLabel& label);
    CImageRecognizer& AddReadCell(const CSelectedCell& selection);

    CTrainingManager& manager_;
    // Set while an answer holds here: the step of the user-pattern cache before it.
    std::optional<int> stamp_;
};

} // namespace Kestrel
