/*
 * Lets the body of a word grow only along the paths of a dictionary machine. Each search state
 * carries the machine state it has reached, and ExpandWordBody passes the characters of an edge
 * through the machine to get the successors. A path that the machine cannot follow yields none and
 * so dies out. The Thai guide also joins a vowel split over two edges, and the Thai and CJK guides
 * add checks of their own when a word is complete.
 */
#include "Context/Models/WordGraph/DictionaryWordGLDModels.h"

#include "Context/Models/WordGraph/WordGLDModels.h"
#include "Graphemes/Languages/CharacterTools.h"

namespace Kestrel {

// The start state is made from machine_, so machine_ must stay declared before start_.
CDictionaryWordGLDModel::CDictionaryWordGLDModel(CModel& model, Machines::MachinePtr machine, std::vector<int> scores)
    : CWordGLDModel(model, true, std::move(scores)),
      machine_(std::move(machine)),
      start_(machine_->CreateInitialState(nullptr))
{
}

bool CDictionaryWordGLDModel::AcceptWord(CWordGLDWord& word) const
{
    // The generator reads this mark to give the word its dictionary weight and language.
    word.isDictionaryWord = true;
    return CWordGLDModel::AcceptWord(word);
}

void CDictionaryWordGLDModel::ExpandWordBody(const CGLDState& state, const CWordGLDEdge& edge,
                                             std::vector<CGLDState>& successors) const
{
    AddSuccessors(state, edge, edge.characters, successors);
}

Machines::CStateSet CDictionaryWordGLDModel::Advance(const CGLDState& state, const CWordGLDEdge& edge,
                                                     std::u16string_view characters) const
{
    // A state without a machine state has not entered the body yet and begins at the start of the
    // dictionary.
    Machines::CStateSet states(state.machineState ? state.machineState : start_);
    for (size_t i = 0; i < characters.size(); ++i)
        states = states.Advance(characters.substr(i, 1), ToMachinePosition(edge.position));
    return states;
}

void CDictionaryWordGLDModel::AddSuccessors(const CGLDState& state, const CWordGLDEdge& edge,
                                            std::u16string_view characters, std::vector<CGLDState>& successors) const
{
    for (const Machines::StatePtr& reached : Advance(state, edge, characters)) {
        // A complete word may also be the beginning of a longer one. With "car" and "cart" in the
        // dictionary, the "r" yields two successors: one that allows only trailing punctuation,
        // and one that can still take the "t".
        if (reached->IsFinal())
            successors.push_back(state.Successor(edge, WordZone::Trailing));
        successors.emplace_back(state.Successor(edge, WordZone::Body)).machineState = reached;
    }
}

bool CThaiDictWordGLDModel::AcceptWord(CWordGLDWord& word) const
{
    // The generator adds the adjustment to the score after this call, so the penalty must be in
    // place by then.
    word.adjustment += GetDoubtfulCellsPenalty(word);
    return CDictionaryWordGLDModel::AcceptWord(word);
}

void CThaiDictWordGLDModel::ExpandWordBody(const CGLDState& state, const CWordGLDEdge& edge,
                                           std::vector<CGLDState>& successors) const
{
    const std::u16string_view characters = edge.characters;
    // The ring has been read but not yet passed to the machine. Only an edge that begins with the
    // hook can complete the vowel; any other ends this path.
    if (state.isPending) {
        if (characters.starts_with("saraAa"_symbol))
            AddSuccessors(state, edge, "saraam"_symbol + std::u16string(characters.substr(1)), successors);
        return;
    }
    AddSuccessors(state, edge, characters, successors);
    if (!characters.ends_with("nikhahit"_symbol))
        return;
    // Besides the plain reading above, the ring is held back and the machine advances over the
    // characters before it. If the ring is alone on its edge, the machine state stays as it was.
    // The pending state has no trailing zone, as half of the vowel is still to come.
    for (const Machines::StatePtr& reached : Advance(state, edge, characters.substr(0, characters.size() - 1))) {
        CGLDState& pending = successors.emplace_back(state.Successor(edge, WordZone::Body));
        pending.machineState = reached;
        pending.isPending = true;
    }
}

bool CCjkDictWordGLDModel::AcceptWord(CWordGLDWord& word) const
{
    // The base check comes first, as it also fills in the bounds of the word.
    return CDictionaryWordGLDModel::AcceptWord(word) && !HasSplitDoubleMark(word);
}

} // namespace Kestrel
