// Finds the rows of dots, dashes and underscores that fill a line between two texts. They are read as a whole.
#pragma once

#include "Lines/Cuts/ColumnProfiles.h"

namespace Kestrel {

enum class LeaderKind { Candidate, Dashes, Underscores, HighRule, Dots };

struct CLeaderRecord {
    CRect rect;
    LeaderKind kind = LeaderKind::Candidate;
    int count = 1; // of its dots or dashes
};

// From left to right.
std::vector<CLeaderRecord> FindLeaders(const CColumnProfiles& profiles, int baseLine, int xHeight);

} // namespace Kestrel
