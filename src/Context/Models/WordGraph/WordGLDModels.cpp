#include "Context/Models/WordGraph/WordGLDModels.h"

namespace Kestrel {

namespace {

constexpr int DoubtfulCellPenalty = -3;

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
    return DoubtfulCellPenalty * static_cast<int>(std::ranges::count_if(word.edges, isDoubtful));
}

bool CDigitsWordGLDModel::IsBodyCharacter(char16_t c, ScriptPosition position) const
{
    return !foreignDigits_.Has(c) && CWordGLDModel::IsBodyCharacter(c, position);
}

void CShortRunGLDModel::ExpandState(const CGLDState& state, const CWordGLDEdge& edge,
                                    std::vector<CGLDState>& successors) const
{
    if (state.StepCount() < MaxSteps)
        CWordGLDModel::ExpandState(state, edge, successors);
}

bool CThaiWordGLDModel::AcceptWord(CWordGLDWord& word) const
{
    word.adjustment += GetDoubtfulCellsPenalty(word);
    return CWordGLDModel::AcceptWord(word);
}

bool CCjkWordGLDModel::AcceptWord(CWordGLDWord& word) const
{
    return CWordGLDModel::AcceptWord(word) && !HasSplitDoubleMark(word);
}

void CEmergencyWordGLDModel::ExpandState(const CGLDState& state, const CWordGLDEdge& edge,
                                         std::vector<CGLDState>& successors) const
{
    if (edge.isOnBestWay)
        CShortRunGLDModel::ExpandState(state, edge, successors);
}

bool CEmergencyWordGLDModel::AcceptWord(CWordGLDWord& word) const
{
    word.bodyLength = static_cast<int>(word.edges.size());
    return true;
}

} // namespace Kestrel
