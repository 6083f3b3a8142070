// The guides of the word-graph search that follow a dictionary.
#pragma once

#include "Context/Models/WordGraph/WordGLDModel.h"

namespace Kestrel {

class CDictionaryWordGLDModel : public CWordGLDModel {
public:
    CDictionaryWordGLDModel(CModel& model, Machines::MachinePtr machine, std::vector<int> scores = { -3, -2, -1, 0 });

    bool AcceptWord(CWordGLDWord& word) const override;

protected:
    void ExpandWordBody(const CGLDState& state, const CWordGLDEdge& edge,
                        std::vector<CGLDState>& successors) const override;
    // Where the dictionary may stand after the characters, which stand in for those of the edge.
    Machines::CStateSet Advance(const CGLDState& state, const CWordGLDEdge& edge, std::u16string_view characters) const;
    void AddSuccessors(const CGLDState& state, const CWordGLDEdge& edge, std::u16string_view characters,
                       std::vector<CGLDState>& successors) const;

private:
    Machines::MachinePtr machine_;
    Machines::StatePtr start_;
};

// The dictionary writes as one character the vowel that is printed as a ring above one letter and a hook after it.
class CThaiDictWordGLDModel : public CDictionaryWordGLDModel {
public:
    CThaiDictWordGLDModel(CModel& model, Machines::MachinePtr machine)
        : CDictionaryWordGLDModel(model, std::move(machine), { -3, -1, 0 })
    {
    }

    bool AcceptWord(CWordGLDWord& word) const override;

private:
    void ExpandWordBody(const CGLDState& state, const CWordGLDEdge& edge,
                        std::vector<CGLDState>& successors) const override;
};

class CCjkDictWordGLDModel : public CDictionaryWordGLDModel {
public:
    using CDictionaryWordGLDModel::CDictionaryWordGLDModel;

    bool AcceptWord(CWordGLDWord& word) const override;
};

} // namespace Kestrel
