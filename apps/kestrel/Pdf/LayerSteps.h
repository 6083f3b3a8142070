// The steps from the text layer of a page to lines in reading order, by the files that they are in. `FindLayerLines`
// and the constructor of `CLayerLayout` show how they follow each other.
#pragma once

#include "Layout/Pix.h"
#include "Pdf/LayerLines.h"
#include "Pdf/PdfDocument.h"

#include <span>

namespace Kestrel {

// VisibleText: holds the text against the picture of the page. Gives the code of a space to the characters that have
// left no ink, be they hidden or of the colour of the paper, and to no others. Measures the height of the small letters
// on the rest.
void KeepVisibleText(CPdfPage& page);

// SharedCodes: some fonts give a ligature such as Th the code of one of its letters, or a capital that of the small
// letter. Takes such codes away. The glyph that a code belongs to is the narrowest of those that have it.
void DropSharedCodes(CTextLayer& layer);

// LayerLines: the lines in the order in which the page draws them, which programs make the order of reading. The steps
// from SharedLines to Initials are parts of this.
std::vector<CLayerLine> FindLayerLines(const CTextLayer& layer, std::span<const CRect> rulings);

// SharedLines: whether two strings share a line. Where they stand does not tell: the cells of a row and the lines of
// two columns look alike. The order in which they were painted does, since programs paint a table by its rows and a
// column by its lines.
//
// Strings that touch are one line, unless they belong to two columns. The line may have been drawn in several goes:
// font by font, or twice for a shadow.
void JoinTouching(std::vector<CLayerLine>& strings);
// TableRows: some programs paint a table by its columns, or its cells in any order. Puts the strings of each row
// together where rules or shades show the rows.
void GatherTableRows(std::vector<CLayerLine>& strings, std::span<const CRect> rulings,
                     std::span<const CLayerDrawing> paths);
// Far apart, strings are one line if they were painted one after the other, as the cells of a row are.
void JoinRows(std::vector<CLayerLine>& strings);
// Numbers, prices and labels mean nothing without the text beside them, whenever they were painted. Browsers paint what
// floats beside a text before all of it, and what is placed by its coordinates after it.
void JoinStrayParts(std::vector<CLayerLine>& lines);

// Fractions: their numbers stand over and under a bar. These are the lines among the drawings that may be bars, from
// top to bottom.
std::vector<CRect> FindBars(std::span<const CRect> rulings, std::span<const CLayerDrawing> paths);
// Joins the numbers over and under each bar to the text that stands beside the bar.
void JoinFractions(std::vector<CLayerLine>& parts, std::span<const CRect> bars);
// Puts the denominator of each fraction behind its numerator, and marks where the two begin.
void OrderFractions(CLayerLine& line, std::span<const CRect> bars);

// WovenColumns: some programs paint a page from top to bottom, whatever its columns. Each line is then followed by its
// neighbour.
void PartWovenColumns(std::span<CLayerLine> lines);

// MarginNotes: programs paint notes before, within or after the text beside them. Takes them out of the lines.
std::vector<CLayerLine> TakeMarginNotes(std::vector<CLayerLine>& lines);
// Puts each behind the paragraph that it stands beside.
void PlaceMarginNotes(std::vector<CLayerLine>& lines, std::vector<CLayerLine> notes);

// Initials: large letters at the beginning of a text, which the next lines stand around. Marks them, and puts each
// before its first line. Browsers draw them before all else.
void PlaceInitials(std::vector<CLayerLine>& lines);

// ReadingOrder: programs paint columns and the rows of tables as they are to be read, but running heads, captions,
// tables and page numbers often before or after all the text. These go where they stand.
std::vector<CLayerLine> PutInReadingOrder(std::vector<CLayerLine> lines);
// Whether the line of that index belongs to one paragraph or table with the line before it.
bool ContinuesPassage(std::span<const CLayerLine> lines, size_t index);

// SpacedRuns: the words of a line are told by the white between their glyphs. Many programs write no spaces, and those
// that do may give them any code. Takes all lines of a page, since it matters whether any of them has spaces.
void MeasureLetterSpacing(std::span<CLayerLine> lines);
// Appends the runs of a line, with a space of the given font wherever a gap parts two words.
void AppendSpacedRuns(const CLayerLine& line, int spaceFont, std::vector<CLayerRun>& runs);

// OtherText: what may be text beside that of the layer: letters in pictures, and those that are drawn as outlines. The
// page without the text, whose blocks these are, and without all drawings that are no letters. Null if nothing is left.
CPix FindOtherText(const CPix& page, std::span<const CPageBlock> blocks, std::span<const CLayerDrawing> pictures,
                   std::span<const CRect> outlines);

} // namespace Kestrel
