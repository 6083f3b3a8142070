/*
 * Finds the best chain of words through the cuts of a line. The constructor turns the recognized
 * cells into edges, from the last cut to the first, and gives each vertex a bound on what the rest
 * of the line can add. FindBestChain then seeds the first cut with all guides and expands the most
 * promising entry again and again. Each word that a guide accepts may improve the chain to its end
 * cut, from which the next words are seeded. The chain is read off backwards through the last word
 * of each vertex.
 */
#include "Context/Models/WordGraph/WordGLDGenerator.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/Processors/LanguageProcessor.h"
#include "Context/Models/WordGraph/WordGLDModel.h"
#include "Lines/Graph/ImageSplitter.h"

#include <deque>

namespace Kestrel {

namespace {

// Stands for a vertex from which no way leads to a line end, when used as a bound, and for one
// that no chain of words has reached yet, when used as a score.
constexpr int Unreachable = -(1 << 30);
// Once a word is complete, the search gives up what has fallen more than so many cuts behind.
constexpr int MaxLag = 5;
// Bounds the work on noise.
constexpr size_t MaxEntriesPerCut = 2000;
constexpr int DictionaryWordPercent = 50;

class CWordGLDGenerator {
public:
    CWordGLDGenerator(std::span<CImageSplitter* const> cuts, const CTranslationTable& translations,
                      std::span<const CWordGLDModel* const> guides);

    std::vector<CSegmentedWord> FindBestChain();

private:
    // A state with the next edge to try from it, so that edges are tried only when their turn comes.
    struct CEntry {
        CGLDState state;
        // The guide stays the same for the whole word; another can take over only at the start of
        // the next one.
        const CWordGLDModel* guide;
        int startCut;
        int cut;
        // Indexes the edges of the vertex at `cut`. For an entry in open_ it is always a valid
        // index.
        size_t nextEdge = 0;
        int score = 0;
    };

    struct CVertex {
        bool endsLine = false;
        // Best first.
        std::vector<CWordGLDEdge> edges;
        // The best sum of negated letter costs from here to a line end; word scores are not part
        // of it.
        int bound = Unreachable;
        // Of the best chain of words that ends here.
        int bestScore = Unreachable;
        // Its startCut leads back to the vertex before, so the chain needs no list of its own.
        std::optional<CWordGLDWord> lastWord;
    };

    void BuildEdges(CVertex& vertex, const CImageSplitter& cut, const CTranslationTable& translations) const;
    void Seed(int cut);
    void ExpandBestEntry();
    void CompleteWord(const CEntry& entry);
    void AddEntry(const CEntry& entry);
    int ScoreOf(const CEntry& entry) const;
    void Enqueue(CEntry& entry);
    void Rescore();
    bool IsDone() const;

    std::span<const CWordGLDModel* const> guides_;
    // Not resized after construction, because states, words and bestEnd_ point to its vertices and
    // edges.
    std::vector<CVertex> vertices_;
    // Entries stay here even after they have left open_, since later states are traced back
    // through them. A deque leaves its elements where they are when it grows at the end, so the
    // pointers in open_ keep their targets.
    std::deque<CEntry> entries_;
    // By ascending score; among equals the newest is last.
    std::vector<CEntry*> open_;
    // Scratch space for ExpandBestEntry, kept to spare an allocation for each step.
    std::vector<CGLDState> successors_;
    const CVertex* bestEnd_ = nullptr;
};

CWordGLDGenerator::CWordGLDGenerator(std::span<CImageSplitter* const> cuts, const CTranslationTable& translations,
                                     std::span<const CWordGLDModel* const> guides)
    : guides_(guides), vertices_(cuts.size())
{
    for (size_t i = cuts.size(); i-- > 0;)
        BuildEdges(vertices_[i], *cuts[i], translations);
}

// The later vertices must be built already.
void CWordGLDGenerator::BuildEdges(CVertex& vertex, const CImageSplitter& cut,
                                   const CTranslationTable& translations) const
{
    vertex.endsLine = cut.IsFinal();
    for (CImageRecognizer& cell : cut.Cells()) {
        const int target = cell.EndCut().number;
        // Edges into a vertex from which the line end cannot be reached are not built at all.
        for (int i = 0; i < cell.result.GetCount() && vertices_[target].bound != Unreachable; ++i) {
            const CRecVariant& variant = cell.result[i];
            // An unknown grid counts only when the cell has no other variant.
            if (variant.grid == UnknownGrid && cell.result.GetCount() > 1)
                continue;
            const int cost = LetterCost(variant.quality, cell);
            for (const CTranslation& translation : translations.GetTranslations(variant.grid)) {
                if (translation.ServesCase(false) && !translation.flags.Has(TranslationFlag::TextLayerOnly)) {
                    // The last value is the bound: a target bound of -4 and a cost of 3 give -7.
                    vertex.edges.push_back({ { &cell, i, variant.grid },
                                             translation.text,
                                             variant.GetScriptPosition(),
                                             target,
                                             cost,
                                             vertices_[target].bound - cost });
                }
            }
        }
    }
    // ExpandBestEntry relies on this order: the first edge not yet tried from a vertex is also the
    // best one left.
    std::ranges::stable_sort(vertex.edges, std::ranges::greater(), &CWordGLDEdge::bound);
    vertex.bound = vertex.endsLine ? 0 : vertex.edges.empty() ? Unreachable : vertex.edges.front().bound;
    // Several edges can share the best bound, and all of them get the mark.
    for (CWordGLDEdge& edge : vertex.edges)
        edge.isOnBestWay = edge.bound == vertex.bound;
}

CSegmentedWord ToSegmentedWord(const CWordGLDWord& word)
{
    CSegmentedWord result{ word.startCut, word.endCut, word.guide->IsUnspaced() };
    CWordReading& reading = result.reading;
    reading.model = &word.guide->Model();
    // The characters are copied, as the edges go when the search returns.
    for (const CWordGLDEdge* edge : word.edges)
        reading.items.push_back({ edge->step, std::u16string(edge->characters) });
    reading.wordStart = word.wordStart;
    reading.wordEnd = word.wordEnd;
    if (word.isDictionaryWord) {
        reading.isDictionaryWord = true;
        reading.lengthWeightPercent = DictionaryWordPercent;
        reading.dictionaryLanguage = reading.model->GetLanguageId();
    }
    return result;
}

std::vector<CSegmentedWord> CWordGLDGenerator::FindBestChain()
{
    if (vertices_.empty())
        return {};
    // ScoreOf reads this score, so it must be set before the first Seed.
    vertices_.front().bestScore = 0;
    Seed(0);
    while (!IsDone())
        ExpandBestEntry();

    std::vector<CSegmentedWord> words;
    // With words from cut 0 to 3 and from 3 to 7, this visits the vertices 7, 3 and 0 and stops at
    // the last, where no word ends. Without a bestEnd_ the result is empty.
    for (const CVertex* vertex = bestEnd_; vertex && vertex->lastWord; vertex = &vertices_[vertex->lastWord->startCut])
        words.push_back(ToSegmentedWord(*vertex->lastWord));
    std::ranges::reverse(words);
    return words;
}

bool CWordGLDGenerator::IsDone() const
{
    // The last entry in open_ has the highest bound, so once a finished chain equals it, the
    // search stops. The third condition limits the total: 30 cuts allow 60000 entries, after which
    // the best chain found so far is returned, if there is one.
    return open_.empty() || (bestEnd_ && bestEnd_->bestScore >= open_.back()->score)
           || entries_.size() > MaxEntriesPerCut * vertices_.size();
}

void CWordGLDGenerator::Seed(int cut)
{
    for (const CWordGLDModel* guide : guides_)
        AddEntry({ {}, guide, cut, cut });
}

void CWordGLDGenerator::ExpandBestEntry()
{
    CEntry& entry = *open_.back();
    open_.pop_back();
    const std::vector<CWordGLDEdge>& edges = vertices_[entry.cut].edges;
    const CWordGLDEdge& edge = edges[entry.nextEdge];
    // Only one edge is tried in each call. The entry goes back under the bound of its next edge:
    // if that falls from -2 to -5, so does its score by 3, and other entries may come first.
    if (++entry.nextEdge < edges.size())
        Enqueue(entry);

    successors_.clear();
    entry.guide->ExpandState(entry.state, edge, successors_);
    for (const CGLDState& state : successors_) {
        const CEntry successor{ state, entry.guide, entry.startCut, edge.target };
        // A final state ends a word here and is also added as an entry, since the word may go on.
        if (state.IsFinal())
            CompleteWord(successor);
        AddEntry(successor);
    }
}

void CWordGLDGenerator::CompleteWord(const CEntry& entry)
{
    CWordGLDWord word{ entry.guide, entry.startCut, entry.cut };
    // The walk goes from the last edge to the first and stops at the seeded state, which has no
    // edge.
    for (const CGLDState* state = &entry.state; state->edge; state = state->predecessor)
        word.edges.push_back(state->edge);
    std::ranges::reverse(word.edges);
    if (const std::optional<CWordGLDWord>& previous = vertices_[entry.startCut].lastWord)
        word.previousGuide = previous->guide;
    // AcceptWord must run before the scoring below, because it sets the body length and the
    // adjustment.
    if (!entry.guide->AcceptWord(word))
        return;

    // A word that ends at cut 12 removes the entries at cut 6 and before, while those at 7 stay.
    // This happens even if the word does not improve the chain.
    std::erase_if(open_, [&](const CEntry* other) { return other->cut < entry.cut - MaxLag; });
    CVertex& end = vertices_[entry.cut];
    // A state score above 0 counts as 0. From a chain of -6, a state score of -4 and a word score
    // of -1 make -11, before the adjustment.
    const int score = vertices_[entry.startCut].bestScore + std::min(entry.state.Score(), 0)
                      + entry.guide->GetWordScore(word) + word.adjustment;
    if (score <= end.bestScore)
        return;
    // Must be read before lastWord is overwritten. The first word to reach a cut seeds it; a
    // better one later only changes the scores of entries that start there.
    const bool wasReached = end.lastWord.has_value();
    end.bestScore = score;
    end.lastWord = std::move(word);
    if (end.endsLine) {
        if (!bestEnd_ || score > bestEnd_->bestScore)
            bestEnd_ = &end;
    } else if (wasReached) {
        Rescore();
    } else {
        Seed(entry.cut);
    }
}

// Of two ways on which a guide gets from one cut to the same state at another, only the better goes on.
void CWordGLDGenerator::AddEntry(const CEntry& entry)
{
    // Without edges the entry could not go on, and ScoreOf would read past the end of the list.
    if (vertices_[entry.cut].edges.empty())
        return;
    // Only open entries are compared, and none with a machine state are merged, since two of them
    // may stand at different places in the dictionary.
    const auto twin = std::ranges::find_if(open_, [&](const CEntry* other) {
        return other->cut == entry.cut && other->startCut == entry.startCut && other->guide == entry.guide
               && other->state.zones == entry.state.zones && !other->state.machineState && !entry.state.machineState;
    });
    if (twin == open_.end()) {
        Enqueue(entries_.emplace_back(entry));
    } else if (entry.state.Score() > (*twin)->state.Score()) {
        (*twin)->state = entry.state;
        Rescore();
    }
}

// The most that a chain of words through the entry's next edge can score.
int CWordGLDGenerator::ScoreOf(const CEntry& entry) const
{
    // For a chain of -5, a best word score of 0, a state score of -3 and an edge bound of -4 this
    // gives -12.
    return vertices_[entry.startCut].bestScore + entry.guide->GetBestWordScore() + entry.state.Score()
           + vertices_[entry.cut].edges[entry.nextEdge].bound;
}

void CWordGLDGenerator::Enqueue(CEntry& entry)
{
    entry.score = ScoreOf(entry);
    // Inserting behind equal scores makes the newest entry the next to be expanded.
    open_.insert(std::ranges::upper_bound(open_, entry.score, {}, &CEntry::score), &entry);
}

void CWordGLDGenerator::Rescore()
{
    for (CEntry* entry : open_)
        entry->score = ScoreOf(*entry);
    // The search takes entries from the back, so the order must be restored as soon as scores
    // change; the stable sort leaves equals as they were.
    std::ranges::stable_sort(open_, {}, &CEntry::score);
}

} // namespace

std::vector<CSegmentedWord> SegmentIntoWords(std::span<CImageSplitter* const> cuts,
                                             const CTranslationTable& translations,
                                             std::span<const CWordGLDModel* const> guides)
{
    return CWordGLDGenerator(cuts, translations, guides).FindBestChain();
}

std::vector<CSegmentedWord> SegmentIntoWords(std::span<CImageSplitter* const> cuts, const CContextAnalyzer& analyzer)
{
    // Borrowed pointers: the models keep the guides, which must last until the search returns.
    std::vector<const CWordGLDModel*> guides;
    for (const CLanguageProcessor* processor : analyzer.ActiveProcessors()) {
        for (const CModel* model : processor->ActiveModels())
            for (const auto& guide : model->GetWordGLDModels())
                guides.push_back(guide.get());
    }
    return SegmentIntoWords(cuts, analyzer.TranslationTable(), guides);
}

} // namespace Kestrel
