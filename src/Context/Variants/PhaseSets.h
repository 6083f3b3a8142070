// What may stand before, in and after a word: one set for each phase and each script position.
#pragma once

#include "Context/Variants/ContextVariant.h"
#include "Graphemes/Containers/GridSet.h"
#include "Platform/Machines/Machine.h"

#include <array>

namespace Kestrel {

inline constexpr WordPhase AllWordPhases[] = { WordPhase::Leading, WordPhase::Body, WordPhase::Trailing };
inline constexpr ScriptPosition AllScriptPositions[] = { ScriptPosition::Normal, ScriptPosition::Subscript,
                                                         ScriptPosition::Superscript };

// The cast keeps the number, so both enumerations must number the script positions alike.
inline Machines::Position ToMachinePosition(ScriptPosition position)
{
    return static_cast<Machines::Position>(position);
}

// Holds the sets in one flat array, phase after phase, with the script positions of a phase side
// by side. Set must be default-constructible, and `|=` on the whole needs `|=` on Set.
template <class Set>
class CPhaseSets {
public:
    Set& operator()(WordPhase phase, ScriptPosition position) { return sets_[Index(phase, position)]; }
    const Set& operator()(WordPhase phase, ScriptPosition position) const { return sets_[Index(phase, position)]; }

    Set& Leading(ScriptPosition at = ScriptPosition::Normal) { return (*this)(WordPhase::Leading, at); }
    Set& Body(ScriptPosition at = ScriptPosition::Normal) { return (*this)(WordPhase::Body, at); }
    Set& Trailing(ScriptPosition at = ScriptPosition::Normal) { return (*this)(WordPhase::Trailing, at); }
    const Set& Leading(ScriptPosition at = ScriptPosition::Normal) const { return (*this)(WordPhase::Leading, at); }
    const Set& Body(ScriptPosition at = ScriptPosition::Normal) const { return (*this)(WordPhase::Body, at); }
    const Set& Trailing(ScriptPosition at = ScriptPosition::Normal) const { return (*this)(WordPhase::Trailing, at); }

    // The sets of one phase, by script position.
    std::array<Set, ScriptPositionCount> OfPhase(WordPhase phase) const
    {
        // Normal must have the lowest number of the three positions, because the other two are
        // taken from the places right after it. The sets are returned as copies, so changing them
        // leaves this object as it was.
        const int first = Index(phase, ScriptPosition::Normal);
        return { sets_[first], sets_[first + 1], sets_[first + 2] };
    }

    // Merges position by position: a set is joined only with the set of the same phase and script
    // position in `other`.
    CPhaseSets& operator|=(const CPhaseSets& other)
    {
        for (size_t i = 0; i < sets_.size(); ++i)
            sets_[i] |= other.sets_[i];
        return *this;
    }

    // Iteration runs over the sets of all phases and positions in the order of Index, without
    // telling which phase or position a set belongs to.
    auto begin() { return sets_.begin(); }
    auto end() { return sets_.end(); }
    auto begin() const { return sets_.begin(); }
    auto end() const { return sets_.end(); }

private:
    std::array<Set, WordPhaseCount * ScriptPositionCount> sets_;

    static int Index(WordPhase phase, ScriptPosition position)
    {
        // With three positions, phase number 1 and position number 2 give 1 * 3 + 2 = 5. Both
        // enumerations must count from 0 without gaps, or the index would leave the array or miss
        // entries.
        return static_cast<int>(phase) * ScriptPositionCount + static_cast<int>(position);
    }
};

using CAlphabets = CPhaseSets<Vsk::CUnicodeSet>;
using CGraphemeAlphabets = CPhaseSets<CGridSet>;

} // namespace Kestrel
