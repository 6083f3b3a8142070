/*
 * Steers the word-graph search where no dictionary helps and charges for doubtful words. While a
 * word grows, ExpandState sifts the edges by step count, by the script of the cell or by their
 * place on the best way, and hands those that pass to the base class. When a word is complete,
 * AcceptWord fills in its record, may lower its adjustment by a negative penalty, and says whether
 * the word stands.
 */
#include "Context/Models/WordGraph/WordGLDModels.h"

#include "Context/Models/Model.h"
#include "Graphemes/Languages/LanguageIdSet.h"
#include "Images/Cell/CjkLineGeometry.h"

namespace Kestrel {

namespace {

constexpr int DoubtfulCellPenalty = -3;
constexpr int CircleOPenalty = -10;

// A small o by itself after Chinese or Japanese is rather their full stop.
int GetCjkCircleOPenalty(const CWordGLDWord& word)
{
    const CPathStep& step = word.edges.front()->step;
    // Just a word whose proper part is the single first character can be a full stop, and the word
    // before it must come from an unspaced guide of one of these languages.
    if (word.wordStart != 0 || word.wordEnd != 1 || step.grapheme != "o"_grid || word.previousGuide == nullptr
        || !word.previousGuide->IsUnspaced()
        || !"@Chinese @ChinesePRC @Japanese"_languages.Has(word.previousGuide->Model().GetLanguageId()))
        return 0;
    const CMetricImage& cell = step.cell->Image();
    const int characterSize = SelectRecord(cell.lineGeometry, CjkRecord::Height).high;
    // The larger side of the cell may be at most half the character height: with a height of 40, a
    // cell of 20 by 18 is penalized and one of 21 by 18 is not.
    return 2 * std::max(cell.Width(), cell.Height()) <= characterSize ? CircleOPenalty : 0;
}

bool AcceptWithCircleOPenalty(bool isAccepted, CWordGLDWord& word)
{
    // The caller's AcceptWord has already run as an argument, so wordStart and wordEnd are filled
    // in when the penalty reads them.
    word.adjustment += GetCjkCircleOPenalty(word);
    return isAccepted;
}

} // namespace

bool AreHalvesOfDoubleMark(GridId left, GridId right)
{
    return left == right && "' < > , j_(angle j_)angle"_grids.Has(left);
}

bool HasSplitDoubleMark(const CWordGLDWord& word)
{
    const auto areHalves = [](const CWordGLDEdge* left, const CWordGLDEdge* right) {
        return AreHalvesOfDoubleMark(left->step.grapheme, right->step.grapheme);
    };
    return std::ranges::adjacent_find(word.edges, areHalves) != word.edges.end();
}

int GetDoubtfulCellsPenalty(const CWordGLDWord& word)
{
    const auto isDoubtful = [](const CWordGLDEdge* edge) { return LeavesOutInk(*edge->step.cell); };
    // Two doubtful cells give -6.
    return DoubtfulCellPenalty * static_cast<int>(std::ranges::count_if(word.edges, isDoubtful));
}

bool CEuropeWordGLDModel::AcceptWord(CWordGLDWord& word) const
{
    return AcceptWithCircleOPenalty(CWordGLDModel::AcceptWord(word), word);
}

bool CDigitsWordGLDModel::AcceptWord(CWordGLDWord& word) const
{
    return AcceptWithCircleOPenalty(CWordGLDModel::AcceptWord(word), word);
}

bool CDigitsWordGLDModel::IsBodyCharacter(char16_t c, ScriptPosition position) const
{
    // Without a digit set the base class decides alone. With one, the unknown symbol still passes
    // this test, so that an unread character need not break a number.
    return (!digits_ || digits_->Has(c) || c == Unicode::UnknownSymbol) && CWordGLDModel::IsBodyCharacter(c, position);
}

void CShortRunGLDModel::ExpandState(const CGLDState& state, const CWordGLDEdge& edge,
                                    std::vector<CGLDState>& successors) const
{
    // The count is that of the steps before this edge. States with 0, 1 or 2 steps may grow, so a
    // word ends up with at most three edges, punctuation included.
    if (state.StepCount() < MaxSteps)
        CWordGLDModel::ExpandState(state, edge, successors);
}

bool CThaiWordGLDModel::AcceptWord(CWordGLDWord& word) const
{
    // Reads nothing but the edges, so it need not wait for the base class to complete the record.
    word.adjustment += GetDoubtfulCellsPenalty(word);
    return CWordGLDModel::AcceptWord(word);
}

void CCjkWordGLDModel::ExpandState(const CGLDState& state, const CWordGLDEdge& edge,
                                   std::vector<CGLDState>& successors) const
{
    if (edge.step.cell->script != EuropeanOrCjk::European)
        CShortRunGLDModel::ExpandState(state, edge, successors);
}

bool CCjkWordGLDModel::AcceptWord(CWordGLDWord& word) const
{
    return CWordGLDModel::AcceptWord(word) && !HasSplitDoubleMark(word);
}

void CEmergencyWordGLDModel::ExpandState(const CGLDState& state, const CWordGLDEdge& edge,
                                         std::vector<CGLDState>& successors) const
{
    // An edge off the best way adds no successor, which ends the path for this guide; isOnBestWay
    // must therefore be set before the search.
    if (edge.isOnBestWay)
        CShortRunGLDModel::ExpandState(state, edge, successors);
}

bool CEmergencyWordGLDModel::AcceptWord(CWordGLDWord& word) const
{
    // The base class is not asked, so punctuation is not set apart and each edge counts towards
    // the length.
    word.bodyLength = static_cast<int>(word.edges.size());
    return true;
}

} // namespace Kestrel
