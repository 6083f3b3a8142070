// The guides of the word-graph search that need no dictionary.
#pragma once

#include "Context/Models/WordGraph/WordGLDModel.h"

namespace Kestrel {

// A word in letters, amid text without spaces.
class CEuropeWordGLDModel : public CWordGLDModel {
public:
    explicit CEuropeWordGLDModel(CModel& model) : CWordGLDModel(model, false, { -7, -5, -4, -3, -2 }) {}
    bool AcceptWord(CWordGLDWord& word) const override;
};

// A number. If `digits` are given, they are all that it may be made of.
class CDigitsWordGLDModel : public CWordGLDModel {
public:
    CDigitsWordGLDModel(CModel& model, bool isUnspaced, const Vsk::CUnicodeSet* digits)
        : CWordGLDModel(model, isUnspaced, { -3, -2, -1 }), digits_(digits)
    {
    }
    bool AcceptWord(CWordGLDWord& word) const override;

private:
    bool IsBodyCharacter(char16_t c, ScriptPosition position) const override;

    const Vsk::CUnicodeSet* digits_;
};

// The base of the guides that bridge what no dictionary holds, a few characters at a time.
class CShortRunGLDModel : public CWordGLDModel {
public:
    void ExpandState(const CGLDState& state, const CWordGLDEdge& edge,
                     std::vector<CGLDState>& successors) const override;

protected:
    static constexpr int MaxSteps = 3;

    using CWordGLDModel::CWordGLDModel;
};

class CThaiWordGLDModel : public CShortRunGLDModel {
public:
    explicit CThaiWordGLDModel(CModel& model) : CShortRunGLDModel(model, true, { -6, -5, -4 }) {}

    bool AcceptWord(CWordGLDWord& word) const override;
};

class CCjkWordGLDModel : public CShortRunGLDModel {
public:
    explicit CCjkWordGLDModel(CModel& model) : CShortRunGLDModel(model, true, { -6, -9, -12 }) {}
    void ExpandState(const CGLDState& state, const CWordGLDEdge& edge,
                     std::vector<CGLDState>& successors) const override;

    bool AcceptWord(CWordGLDWord& word) const override;
};

// Takes anything along the best way, at a price that any other guide undercuts.
class CEmergencyWordGLDModel : public CShortRunGLDModel {
public:
    explicit CEmergencyWordGLDModel(CModel& model) : CShortRunGLDModel(model, false, { -15, -20, -25 }) {}

    void ExpandState(const CGLDState& state, const CWordGLDEdge& edge,
                     std::vector<CGLDState>& successors) const override;
    bool AcceptWord(CWordGLDWord& word) const override;
};

// Two such marks side by side are one double mark.
bool AreHalvesOfDoubleMark(GridId left, GridId right);
bool HasSplitDoubleMark(const CWordGLDWord& word);
// For the cells of a Thai word that leave out ink, which may have been a mark; never positive.
int GetDoubtfulCellsPenalty(const CWordGLDWord& word);

} // namespace Kestrel
