// The cells of a table row, or texts that stand side by side, and whether each is to be read by itself.
#pragma once

#include "Layout/Ink/Chain.h"

namespace Kestrel {

// In letter sizes.
constexpr double SameRow = 0.4;
constexpr double LeastCellGap = 1.2;
// Of the closest pitch: no line stands this close under another.
constexpr double OutOfStep = 0.75;

struct CCellLine {
    CRect box;           // down to the base line
    CBlobList letters{}; // from left to right
    bool isText = true;  // beyond doubt

    int Base() const { return box.bottom; }
};

struct CCell {
    int left = 0; // of the room that its lines have
    int right = 0;
    std::vector<CCellLine> lines{}; // from top to bottom
    CBlobList letters{};
};

bool HasLineAt(const CCell& cell, int base, int letterSize);

// What the page tells of the texts in its cells.
struct CCellStyle {
    int letterSize = 0;
    bool isRightToLeft = false;
    // A small letter tells that a sentence goes on.
    bool hasSmallLetters = true;
    int closestPitch = 0; // of its lines
};

struct CTableRow {
    std::vector<CCell> cells{};
    bool isRuled = false; // between rules
    bool readsByCell = false;
};

// Decides which rows of the tables among them are read by their cells, since line by line would tear the texts.
void JudgeRows(std::span<CTableRow> rows, const CCellStyle& style);

} // namespace Kestrel
