// Text without spaces is divided into words by a search along the whole line. Each word model takes part through a
// guide, which says step by step whether the path can still be one of its words, and in the end how good a word it is.
#pragma once

#include "Context/Variants/PhaseSets.h"
#include "Platform/Machines/Machine.h"

#include <optional>
#include <string_view>
#include <vector>

namespace Kestrel {

class CWordGLDModel;

// One reading of one cell.
struct CWordGLDEdge {
    CPathStep step;
    std::u16string_view characters;
    ScriptPosition position;
    // The index of the cut at which it ends.
    int target;
    int cost;
    // The best score of a way to the end of the line that starts with it.
    int bound = 0;
    // No edge of its cut has a better bound.
    bool isOnBestWay = false;
};

// What may come next in a word.
enum class WordZone : std::uint8_t { Leading = 0x1, Body = 0x2, Trailing = 0x4 };

// Where one guide stands after the steps of a word so far. A word may end where trailing punctuation may follow.
struct CGLDState {
    Vsk::CFlags<WordZone> zones{ WordZone::Leading, WordZone::Body };
    // Both are null at the start of a word.
    const CWordGLDEdge* edge = nullptr;
    const CGLDState* predecessor = nullptr;
    // Inside the body of a dictionary word.
    Machines::StatePtr machineState = {};
    // The step ended in the first half of a Thai vowel.
    bool isPending = false;

    CGLDState Successor(const CWordGLDEdge& next, Vsk::CFlags<WordZone> nextZones) const
    {
        return { nextZones, &next, this };
    }
    bool IsFinal() const { return zones.Has(WordZone::Trailing); }
    int StepCount() const { return predecessor ? predecessor->StepCount() + 1 : 0; }
    int Score() const { return predecessor ? predecessor->Score() - edge->cost : 0; }
};

// A complete word that one guide has read.
struct CWordGLDWord {
    const CWordGLDModel* guide = nullptr;
    int startCut = 0;
    int endCut = 0;
    std::vector<const CWordGLDEdge*> edges;
    // Of the best word that ends where this one starts; null when there is none.
    const CWordGLDModel* previousGuide = nullptr;

    // Filled by the guide: the word proper in characters, its length in steps, and what speaks against the word.
    int wordStart = 0;
    int wordEnd = 0;
    int bodyLength = 0;
    int adjustment = 0;
    bool isDictionaryWord = false;
};

class CWordGLDModel {
public:
    virtual ~CWordGLDModel() = default;

    CModel& Model() const { return model_; }
    // Its words are those of a script that is written without spaces.
    bool IsUnspaced() const { return isUnspaced_; }

    // Appends the states that the edge leads to.
    virtual void ExpandState(const CGLDState& state, const CWordGLDEdge& edge,
                             std::vector<CGLDState>& successors) const;
    // Judges a finished word and completes its record.
    virtual bool AcceptWord(CWordGLDWord& word) const;
    // What it costs to have one more word; never positive.
    int GetWordScore(const CWordGLDWord& word) const;
    // No word scores more.
    int GetBestWordScore() const { return bestScore_; }

protected:
    // The scores are those of bodies of one step, two steps and so on; the last one also serves longer ones.
    CWordGLDModel(CModel& model, bool isUnspaced, std::vector<int> scores);

    virtual bool IsBodyCharacter(char16_t c, ScriptPosition position) const;
    virtual void ExpandWordBody(const CGLDState& state, const CWordGLDEdge& edge,
                                std::vector<CGLDState>& successors) const;

private:
    bool IsPunctuation(const CWordGLDEdge& edge, WordPhase phase) const;

    int bestScore_;
    CModel& model_;
    bool isUnspaced_;
    std::vector<int> scores_;
};

} // namespace Kestrel
