// Lays the glyphs of a line over the gaps of its image: where it may be cut, and where it has spaces.
#pragma once

#include "TextLayer/LineFrame.h"

namespace Kestrel {

// One zone before each glyph that has ink, and one after the last.
std::vector<CCutZone> BuildCutZones(const CLine& line, const CLineFrame& frame, std::span<const CXGlyph> glyphs);

void MarkLineGaps(const CLine& line, std::span<const CCutZone> zones, std::span<const CXGlyph> glyphs,
                  std::vector<CGap>& gaps);

// For a line that has been matched and has found its spaces: adds those of the layer, and takes away those that the
// layer speaks against. The fonts learn which of their codes is the space.
void MarkLayerSpaces(const CLine& line, std::span<const CXGlyph> glyphs, std::vector<CGap>& gaps);

} // namespace Kestrel
