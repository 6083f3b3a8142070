// The fixed classes of shapes that splitters, hypotheses and word models test recognized graphemes against. Each is
// built on first use. "With accents" means that an accented letter belongs wherever its base letter does. These are the
// sets of European text: Cjk/CjkSets.h has some with nearly the same names, ending in "Graphemes", and other members.
#pragma once

#include "Graphemes/Containers/GridSet.h"

namespace Kestrel {

// Vertical-stick shapes.
const CGridSet& StickGrids();
// Stick-like shapes, with accents.
const CGridSet& StickLikeGrids();

// What the shape of a letter says about where it ends. Whatever the names say, the upright classes are for letters that
// the user patterns have read, and the italic ones for those that only the general classifiers have: the user patterns
// know the very font, so more letters are beyond doubt. All but the last two are with accents.

// Neither a part of another letter nor two letters run together.
const CGridSet& UprightSplitClass1();
const CGridSet& ItalicSplitClass1();
// Open to the right: the letter may go on a little.
const CGridSet& UprightSplitClass2();
const CGridSet& ItalicSplitClass2();
// As wide as a letter gets, but perhaps two.
const CGridSet& UprightSplitClass3();
const CGridSet& ItalicSplitClass3();
// Two stems, to which a third may belong.
const CGridSet& UprightSplitClass4();
const CGridSet& ItalicSplitClass4();
// Any of the four.
const CGridSet& UprightSplitClasses();
const CGridSet& ItalicSplitClasses();

// Geometric symbols (triangles, diamonds, circles, squares, stars, tick).
const CGridSet& GeometricSymbolGrids();
// Dashes, high quotes, slashes and geometric symbols.
const CGridSet& DashQuoteSlashGrids();
// Dots, commas, colons and semicolons.
const CGridSet& DotCommaGrids();
// The low double quote.
const CGridSet& LowDoubleQuoteGrids();
// Slash and backslash.
const CGridSet& SlashGrids();
// Dashes, quotes, slashes, geometric symbols, dots, commas and stick-like shapes.
const CGridSet& NarrowShapeGrids();
// Round, curly and square brackets.
const CGridSet& BracketGrids();
// The narrow shapes and the brackets.
const CGridSet& NarrowOrBracketGrids();
// Ligatures and joined letter pairs.
const CGridSet& LigatureGrids();
// Letters with a descender tail.
const CGridSet& DescenderTailGrids();
// Slash and brackets.
const CGridSet& SlashBracketGrids();
// Punctuation marks, brackets and geometric symbols.
const CGridSet& MarkOrBracketGrids();
// Stick shapes and t.
const CGridSet& StickOrTGrids();
// Sticks with a mark above, and i with ogonek.
const CGridSet& AccentedStickGrids();
// Letters shaped like n.
const CGridSet& NShapeGrids();
// Letters shaped like r.
const CGridSet& RShapeGrids();
// Shapes made of parts side by side.
const CGridSet& SideBySideGrids();
// Shapes made of separate parts, letters with a detached accent among them.
const CGridSet& MultiPartGrids();
// Dot, comma and long dash.
const CGridSet& DotCommaDashGrids();
// Letters distinct enough to teach the user patterns on weaker evidence.
const CGridSet& RasterClassGrids();
// Small round letters.
const CGridSet& RoundSmallGrids();
// Punctuation and the Hebrew letters.
const CGridSet& HebrewAndPunctuationGrids();
// Letters that, read well, confirm where a cell of monospaced print starts, with accents.
const CGridSet& MonospaceClassGrids();
// Dots, commas, colons, the apostrophe and geometric symbols.
const CGridSet& SmallPunctuationGrids();
// Narrow shapes and letters built of stems.
const CGridSet& NarrowStemGrids();
// Letters c and v.
const CGridSet& CVGrids();
// Letters h, m and d.
const CGridSet& HMDGrids();
// Letters m, n and d.
const CGridSet& MNDGrids();
// The letter f.
const CGridSet& FGrids();
// The letter d.
const CGridSet& DGrids();
// Letters with two stems.
const CGridSet& StemPairGrids();
// Wide letters built of stems.
const CGridSet& WideStemGrids();
// Letters, digits and symbols, with accents.
const CGridSet& SolidShapeGrids();
// Bowls on a stem, and letters whose accent touches them.
const CGridSet& ConnectedPartGrids();
// Letters that the contour patterns read better than the other classifiers do.
const CGridSet& ContourClassGrids();
// Letters built like U or П, with accents.
const CGridSet& UStemGrids();
// Small letters with a round bowl, with accents.
const CGridSet& BowlGrids();
// Too simple to be believed as a superscript, since specks look like them, with accents.
const CGridSet& StickAndDelimiterGrids();
// The same for subscripts, despite the name.
const CGridSet& URLConfusableGrids();
// Marks that are never read as superscripts.
const CGridSet& MarkGridsOmnifont1();
// Marks that are never read as subscripts.
const CGridSet& MarkGridsOmnifont2();
// Subscripts that may as well be marks written low.
const CGridSet& ConfusableGrids1();
// Superscripts that may as well be marks written high.
const CGridSet& ConfusableGrids2();
// Letter ligatures.
const CGridSet& LetterLigatureGrids();
// The digits that go below the line in old-style figures: 3, 4, 5, 7, 9.
const CGridSet& DigitSubsetGrids();
// Black-letter shapes, which only Gothic text may have.
const CGridSet& GFamilyGrids();
// Black-letter shapes with a comma below.
const CGridSet& GFamilyCommaGrids();
// Arabic graphemes, less punctuation and alef.
const CGridSet& ArabicLetterNoAlefGrids();
// Colons and semicolons.
const CGridSet& ColonSemicolonGrids();
// Marks, detached accents and geometric symbols.
const CGridSet& MarkAndAccentGrids();
// Marks written high.
const CGridSet& HighMarkGrids();
// Marks written low.
const CGridSet& LowMarkGrids();
// The graphemes that stand for a run of two and of three stems, and the letters that look like such runs.
const CGridSet& StemRunGrids();
const CGridSet& DoubleStemLetterGrids();
const CGridSet& TripleStemLetterGrids();
// Every grapheme whose name begins with "arabic_", and the punctuation among them.
const CGridSet& ArabicGrids();
const CGridSet& ArabicPunctuationGrids();

} // namespace Kestrel
