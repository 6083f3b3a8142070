// The part of CNormalHypothesis that chooses one path of words through its graph and marks the doubtful spaces on it.
// The README of Context lists who may still change the spaces.
#include "Context/Analyzer/ContextAnalyzer.h"
#include "Hypotheses/Normal/NormalHypothesis.h"
#include "Hypotheses/Normal/WordSplitter.h"

#include <cmath>

namespace Kestrel {

namespace {

using CPath = std::vector<CContextFragment*>;

CWordSplitter& EndOf(const CContextFragment& word)
{
    return CWordSplitter::Of(word.End());
}

bool EndsPath(const CWordSplitter& vertex)
{
    return vertex.IsFinal() || vertex.isForcedStart;
}

CPath FollowBestWords(const CWordSplitter& start)
{
    CPath path;
    for (CContextFragment* word = start.BestWord(); word != nullptr; word = EndOf(*word).BestWord()) {
        path.push_back(word);
        if (EndsPath(EndOf(*word)))
            break;
    }
    return path;
}

// The sure spaces of italics are less sure, since their letters lean over the gaps.
bool IsCertainWordEnd(const CWordSplitter& vertex)
{
    const CImageSplitter& cut = vertex.Cut();
    const CLineFragment& fragment = cut.Fragment();
    const bool isWide =
        cut.GetGapWidth() > cut.Line().SpaceThresholds().upper || cut.gapToNext > fragment.UpperSpaceThreshold();
    return EndsPath(vertex) || vertex.StartsUnspacedWord() || cut.IsLayerSpace()
           || (cut.space.isSure && (isWide || !fragment.GetTextType().Has(TextType::Italic)));
}

// Empty when some word between two certain spaces has no reading.
CPath FollowSpaces(const CWordSplitter& start)
{
    CPath path;
    for (const CWordSplitter* vertex = &start; path.empty() || !EndsPath(*vertex); vertex = &EndOf(*path.back())) {
        CContextFragment* shortest = nullptr;
        for (CContextFragment& word : vertex->Words())
            if (!word.variants.empty() && EndOf(word).Best()
                && (IsCertainWordEnd(EndOf(word)) || word.flags.Has(WordFlag::Forced))
                && (shortest == nullptr || word.endCut < shortest->endCut))
                shortest = &word;
        if (shortest == nullptr)
            return {};
        path.push_back(shortest);
    }
    return path;
}

// A gap that is wide only because noise in it was dropped is no space.
void GlueIfClose(CContextFragment& word, const CContextFragment& next)
{
    const CLetter& last = word.Best().letters.back();
    const CLetter& first = next.Best().letters.front();
    if (!last.cell->Has(CellFlag::HasImage) || !first.cell->Has(CellFlag::HasImage) || last.cell->dropCapital)
        return;
    const CImageSplitter& cut = word.End().Cut();
    const int gap = first.cell->Image().rect.left - last.cell->Image().rect.right
                    + cut.Fragment().GetAllowance(*last.cell, last.grapheme, *first.cell, first.grapheme);
    if (gap < cut.GetGapWidth() && gap <= cut.Fragment().LowerSpaceThreshold())
        word.SetSpaceAfter(false);
}

CPath FindPath(const CWordSplitter& start)
{
    if (!start.CheckBestPath()) {
        if (CPath path = FollowSpaces(start); !path.empty())
            return path;
    }
    CPath path = FollowBestWords(start);
    for (std::size_t i = 1; i < path.size(); ++i)
        GlueIfClose(*path[i - 1], *path[i]);
    return path;
}

bool IsDoubtfulSpace(const CContextFragment& word, const CContextFragment& next)
{
    const CImageSplitter& cut = word.End().Cut();
    const int gap = cut.GetGapWidth();
    if (word.End().isSpace || (!cut.HasAbsorbed() && gap >= cut.Fragment().UpperSpaceThreshold()))
        return false;
    return cut.HasAbsorbed() || gap < cut.Fragment().LowerSpaceThreshold() || !word.flags.Has(WordFlag::Joinable)
           || !next.flags.Has(WordFlag::Joinable) || std::max(word.Best().LetterCount(), next.Best().LetterCount()) < 5;
}

bool IsNearlySpace(const CWordSplitter& vertex)
{
    const CImageSplitter& cut = vertex.Cut();
    const int product = cut.Fragment().UpperSpaceThreshold() * cut.Fragment().LowerSpaceThreshold();
    return vertex.isSpace || vertex.BordersJoinableWord()
           || cut.GetGapWidth() >= std::lround(std::sqrt(std::max(product, 0)));
}

// The letters on both sides of such a cut will be shown as uncertain.
void NoteSpacesInside(const CContextFragment& word)
{
    for (const CWordSplitter& vertex : CVertexRange<CWordSplitter>(word.Start().Next(), &word.End())) {
        CImageSplitter& cut = vertex.Cut();
        const auto endsAtCut = [&](const CLetter& letter) { return letter.cell->Target() == &cut; };
        if (!vertex.isForcedStart && std::ranges::any_of(word.Best().letters, endsAtCut) && IsNearlySpace(vertex))
            cut.Fragment().AddForcedCut(cut);
    }
}

void KeepOnly(CGLD& graph, const CPath& path)
{
    for (CWordSplitter& vertex : graph.VerticesAs<CWordSplitter>()) {
        for (CContextFragment& word : vertex.Words())
            word.Reject();
        if (vertex.cutIndex < path.front()->startCut || vertex.cutIndex > path.back()->endCut)
            vertex.MarkDead();
    }
    for (CContextFragment* word : path)
        word->Reopen();
    path.back()->End().ClearArcs();
    path.back()->End().SetFinal();
    graph.Prune();
}

} // namespace

void CNormalHypothesis::ChoosePath()
{
    words_ = FindPath(CWordSplitter::Of(*FirstVertex()));
    // No word was read across the line break. The other line's piece, which in right-to-left text comes first, is
    // left to the next step.
    if (!words_.empty() && words_.back()->End().isForcedStart) {
        hasFailedJoin_ = analyzer_.IsDictionaryEnabled();
        if (IsRightToLeft())
            words_ = FindPath(EndOf(*words_.back()));
    }
    if (words_.empty()) {
        Clear();
        return;
    }
    for (std::size_t i = 0; i < words_.size(); ++i) {
        if (i + 1 < words_.size() && IsDoubtfulSpace(*words_[i], *words_[i + 1]))
            words_[i]->flags.Set(WordFlag::NarrowGapAfter);
        NoteSpacesInside(*words_[i]);
    }
    KeepOnly(*this, words_);
}

} // namespace Kestrel
