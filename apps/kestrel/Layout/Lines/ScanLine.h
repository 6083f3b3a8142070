// A text line as it lies on the scan, and how the lines of a column are found and measured.
#pragma once

#include "Layout/Ink/Chain.h"
#include "Layout/Lines/BaseCurve.h"
#include "Layout/PageScript.h"

#include <optional>

namespace Kestrel {

struct CScanLine {
    CBaseCurve base;
    Lettering lettering = Lettering::Cased;
    double xHeight = 0;
    double ascent = 0; // of its tallest letter
    // False while all letters are of one height, which may be that of capitals or of small letters.
    bool hasBothHeights = false;
    int letterCount = 0;
    int left = 0; // columns of the scan
    int right = 0;
    int row = 0; // of the base line, were the page not skewed
    // The rows of letters that the line was found by, from left to right. Those of a table have wide gaps.
    std::vector<std::pair<int, int>> stretches;
    std::vector<CBlob> ink;
    // For each blob of the ink, how far it moves to the right when the line is set anew. Empty when none does.
    std::vector<int> shifts;
    std::optional<CBlob> dropCapital;
};

enum class LineVerdict {
    Text,
    Doubtful, // too short or too ragged to tell; what it reads as has to decide
    Noise,
};

// By how the line's ink stands on its base line.
LineVerdict JudgeLine(const CScanLine& line);

// The slope of the row is given where its own letters would tell less.
CScanLine MeasureLine(const CChain& row, double pageSlope, Lettering lettering,
                      std::optional<double> rowSlope = std::nullopt);

// The lines of one column, still without their ink. Each of its parts reads from top to bottom.
std::vector<CScanLine> FindLines(std::span<const CBlobList> parts, double pageSlope, int letterSize,
                                 Lettering lettering);

} // namespace Kestrel
