// Finds the pitch of monospaced text. For every candidate pitch it lays a grid over the line and counts the boundaries
// that fall into gaps. Words may have been typed at different offsets, so each group of them has a phase of its own.
#pragma once

#include "Platform/Vsk/Rational.h"

#include <optional>
#include <span>
#include <vector>

namespace Kestrel {

// The white columns [left, right]. The first and the last gap of a list are the margins.
struct CGridGap {
    int left = 0;
    int right = 0;
    bool isGroupEnd = false;
};

// What the hits of a group are measured against.
enum class CellCountMode { FewerOfGapsAndCells, MoreOfGapsAndCells, Cells, Gaps };

struct CGridSearch {
    Vsk::rational minPitch;
    Vsk::rational maxPitch;
    Vsk::rational pitchStep = 1;
    // Every gap counts as this much wider on both sides.
    int gapMargin = 0;
    // The share of the boundaries that must fall into gaps, per mille.
    int minScore = 800;
    CellCountMode cellCountMode = CellCountMode::MoreOfGapsAndCells;
    // A wider range is first narrowed to about this around the strongest period of the gaps. None searches it all.
    std::optional<Vsk::rational> tolerance = 2;
};

// The cell boundaries of a line.
struct CCharacterGrid {
    Vsk::rational pitch;
    // None when the groups are out of step with each other.
    std::optional<int> linePhase;
    std::vector<int> groupPhases;
    std::vector<int> boundaries;

    // Beyond the listed ones, the last group's go on.
    int Boundary(int index) const;
    // The index of the first boundary that is not left of a column.
    int FindBoundaryFrom(int x) const;
    // Whether a boundary falls into the columns [left, right], or nearly.
    bool Hits(int left, int right) const;
};

std::optional<CCharacterGrid> FindCharacterGrid(std::span<const CGridGap> gaps, CGridSearch search);

struct CPeriodRange {
    int shortest = 0;
    int longest = 0;
};

// The distances within a range at which the gaps repeat most.
CPeriodRange FindStrongestPeriod(std::span<const CGridGap> gaps, CPeriodRange range);

} // namespace Kestrel
