/*
 * Supplies the rules by which a word grows edge by edge and is checked at its end. ExpandState
 * leads a state from leading punctuation through the body to trailing punctuation, and derived
 * guides can replace the step for the body. AcceptWord then sets the bounds of the finished word
 * and tests its line breaks. GetWordScore relies on the body length found there, so it must come
 * after.
 */
#include "Context/Models/WordGraph/WordGLDModel.h"

#include "Context/Models/Model.h"

namespace Kestrel {

namespace {

// A line may break after the word, or inside it after a hyphen; and only there does a hyphenation mark stand.
bool AreLineBreaksValid(std::u16string_view text, int wordStart, int wordEnd)
{
    // In "ab-\ncd" the break at index 3 follows a hyphen and has characters of the word on both
    // sides, so it passes.
    const int last = static_cast<int>(text.size()) - 1;
    for (int i = last; i >= 0; --i) {
        if (text[i] == Unicode::CarrySymbol)
            return false;
        if (text[i] != Unicode::NewLineSymbol || (i == last && i >= wordEnd))
            continue;
        // At least one character must stand before the hyphen and one after the break: with a word
        // from 0 to 8 the break may be at 2 to 6.
        if (i <= wordStart + 1 || i >= wordEnd - 1 || (text[i - 1] != Unicode::CarrySymbol && text[i - 1] != u'-'))
            return false;
        // Steps over the hyphen, as a hyphenation mark would otherwise be refused in the next
        // round.
        --i;
    }
    return true;
}

} // namespace

// The maximum is taken before the scores are moved away, so bestScore_ must stay declared before
// scores_. The list must not be empty.
CWordGLDModel::CWordGLDModel(CModel& model, bool isUnspaced, std::vector<int> scores)
    : bestScore_(std::ranges::max(scores)), model_(model), isUnspaced_(isUnspaced), scores_(std::move(scores))
{
}

bool CWordGLDModel::IsPunctuation(const CWordGLDEdge& edge, WordPhase phase) const
{
    // Punctuation is always a single character, and AcceptWord counts on that when it takes edges
    // for characters.
    return edge.characters.size() == 1 && model_.Alphabet(phase, edge.position).Has(edge.characters.front());
}

bool CWordGLDModel::IsBodyCharacter(char16_t c, ScriptPosition position) const
{
    return model_.Alphabet(WordPhase::Body, position).Has(c);
}

void CWordGLDModel::ExpandState(const CGLDState& state, const CWordGLDEdge& edge,
                                std::vector<CGLDState>& successors) const
{
    // The first branch that fits is the only one taken. Leading punctuation leaves the zones open,
    // while trailing punctuation closes the body for good, even if the character could also belong
    // to the body.
    if (state.zones.Has(WordZone::Leading) && IsPunctuation(edge, WordPhase::Leading))
        successors.push_back(state.Successor(edge, state.zones));
    else if (state.zones.Has(WordZone::Trailing) && IsPunctuation(edge, WordPhase::Trailing))
        successors.push_back(state.Successor(edge, WordZone::Trailing));
    else if (state.zones.Has(WordZone::Body) && IsBodyCharacter(edge.characters.front(), edge.position))
        ExpandWordBody(state, edge, successors);
}

void CWordGLDModel::ExpandWordBody(const CGLDState& state, const CWordGLDEdge& edge,
                                   std::vector<CGLDState>& successors) const
{
    // Without a dictionary the body may end after any character, so the trailing zone opens at
    // once.
    successors.push_back(state.Successor(edge, { WordZone::Body, WordZone::Trailing }));
}

bool CWordGLDModel::AcceptWord(CWordGLDWord& word) const
{
    const int count = static_cast<int>(word.edges.size());
    int first = 0;
    // Both loops leave at least one edge as the body, even if the word is all punctuation.
    while (first < count - 1 && IsPunctuation(*word.edges[first], WordPhase::Leading))
        ++first;
    int end = count;
    while (end > first + 1 && IsPunctuation(*word.edges[end - 1], WordPhase::Trailing))
        --end;

    std::u16string text;
    for (const CWordGLDEdge* edge : word.edges)
        text += edge->characters;
    word.wordStart = first;
    // With the edges "(", "ab", "c" and ")" the text has 5 characters, and the word goes from 1 to
    // 4. The body length is 2, as it counts edges.
    word.wordEnd = static_cast<int>(text.size()) - (count - end);
    word.bodyLength = end - first;
    return AreLineBreaksValid(text, word.wordStart, word.wordEnd);
}

int CWordGLDModel::GetWordScore(const CWordGLDWord& word) const
{
    // With the scores -3, -1 and 0, a body of 1 gets -3, one of 2 gets -1, and longer ones get 0.
    // A body length of 0 would give an index out of range.
    return scores_[std::min<size_t>(word.bodyLength, scores_.size()) - 1];
}

} // namespace Kestrel
