/*
 * Scores how far the ink of a reading strays from where its characters may stand. The characters
 * of a letter are first turned into a list of geometry records, which give bands for the outer
 * edges and for the steps inside the shape, and the record that fits best sets the penalty. One
 * measure holds the edges against the base line, another holds neighbours against one another, and
 * a third entry point does both for a single trial character. Raw penalties are divided by the
 * small-letter height, which puts large and small type on one scale.
 */
#include "Context/Geometry/GeometryAnalyzer.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Languages/CharacterTools.h"

#include <limits>

namespace Kestrel {

namespace {

using namespace Geometry;

constexpr int EdgeWeight = 50;
// A step inside the shape counts half as much as an outer edge.
constexpr int BodyEdgeWeight = 25;
constexpr int DropCapitalAsSmallLetter = 10;
constexpr int Unset = CMetricImage::Unset;

// The stem of a "p" may rise above its bowl.
constexpr CGeometryRecord PWithStep{ AnyTop, SmallTop, DescendingBottom, BaseLineBottom };
// Without a step the highest ink is the bowl itself, so the small-letter band moves from the inner
// top to the outer one.
constexpr CGeometryRecord PWithoutStep{ SmallTop, AnyTop, DescendingBottom, BaseLineBottom };
constexpr CGeometryRecord TrademarkOnLine{ { { 100, 100 }, { 50, 70 }, { 0, 0 } }, AnyTop, BaseLineBottom, AnyBottom };
constexpr CGeometryRecord TallOnLine{ TallTop, AnyTop, BaseLineBottom, AnyBottom };
constexpr CGeometryRecord SmallOnLine{ SmallTop, AnyTop, BaseLineBottom, AnyBottom };

// Capitals are at least 1.3 times as high as small letters.
constexpr CGeometryDescription InSmallHeights{ {}, { 100, 100 }, { 130, 500 } };
// A script has its own base line, and is from half as large as the text to as large.
constexpr CGeometryGroup ScriptInSmallHeights{ { { { 100, 100 }, {}, {} }, InSmallHeights, {} } };
// The second row places the script on the line: its base line lies 20 to 50 percent of the small
// height below that of the text, and it is 50 to 100 percent as large. At a small height of 20
// that is 4 to 10 down.
constexpr CGeometryGroup SubscriptOnLine{
    { { { 100, 100 }, {}, {} }, { { -50, -20 }, { 50, 100 }, {} }, { {}, {}, { 50, 100 } } }
};
// Here the base line of the script is 50 to 100 percent of the small height up, which is 10 to 20
// at a height of 20.
constexpr CGeometryGroup SuperscriptOnLine{
    { { { 100, 100 }, {}, {} }, { { 50, 100 }, { 50, 100 }, {} }, { {}, {}, { 50, 100 } } }
};
// Drops the base line term, which leaves a distance counted from the base line of the text.
constexpr CGeometryGroup FromBaseLine{ { {}, { {}, { 100, 100 }, {} }, { {}, {}, { 100, 100 } } } };

// Brings a description in several units down to one band in small heights. A script goes from its
// own heights to its small height, then to its place on the line, and last loses the base line
// term; the products must be taken in that order because each expects the units that the one
// before leaves.
CGeometryDescription ToBand(const CGeometryDescription& description, ScriptPosition position)
{
    if (position == ScriptPosition::Normal)
        return { .smallHeight = ProjectGeometry(description, InSmallHeights) };
    const CGeometryGroup& script = position == ScriptPosition::Subscript ? SubscriptOnLine : SuperscriptOnLine;
    return GetGeometryProduct(GetGeometryProduct(GetGeometryProduct(description, ScriptInSmallHeights), script),
                              FromBaseLine);
}

// The band in which the edge of the left letter lies, counted from that of the right.
CGeometryDescription BandBetween(const CGeometryDescription& left, ScriptPosition leftPosition,
                                 const CGeometryDescription& right, ScriptPosition rightPosition)
{
    // Taking the difference first lets what the two letters share cancel out. Two capitals leave
    // nothing to convert, whereas converting them first would set 130 to 500 percent against the
    // same range and let widely different heights pass. Two letters at the same script position
    // lose their common, uncertain base line in the same way.
    if (leftPosition == rightPosition)
        return ToBand(GetGeometryDifference(right, left), leftPosition);
    // Letters at different positions have different base lines, so both are brought to the scale
    // of the text before they are compared.
    return GetGeometryDifference(ToBand(right, rightPosition), ToBand(left, leftPosition));
}

// Above the base line for the tops, below it for the bottoms.
struct CEdges {
    int top;
    int bottom;
    // The body edges are Unset where the cell has no such step, and must be tested for that before
    // any arithmetic.
    int bodyTop;
    int bodyBottom;
};

// A letter that should stand on the base line is measured from its own foot, unless the line is known to be higher.
CEdges ObserveEdges(const CLetter& letter, const CGeometryRecord& record)
{
    const CCellSummary& cell = letter.cell->Summary();
    CEdges edges{ cell.ascent, cell.descent, cell.upperStep, cell.lowerStep };
    if (letter.Position() != ScriptPosition::Normal)
        return edges;
    // For this shape missing steps are taken from the outer edges, so that the bands for the inner
    // edges bind here too.
    if (letter.grapheme == "O1"_grid) {
        edges.bodyTop = edges.bodyTop == Unset ? edges.top : edges.bodyTop;
        edges.bodyBottom = edges.bodyBottom == Unset ? edges.bottom : edges.bodyBottom;
    }
    // Makes the tops count from the letter's own foot: an ascent of 18 and a descent of 3 give 21.
    // With a fresh base line a foot below it is not granted and the top stays 18, while a foot 3
    // above it still lowers the top to 15. The bottoms stay as measured, for their own penalty.
    int shift = 0;
    if (record.bottom == BaseLineBottom)
        shift = edges.bottom;
    else if (edges.bodyBottom != Unset && record.alternativeBottom == BaseLineBottom)
        shift = edges.bodyBottom;
    if (cell.isBaseLineFresh)
        shift = std::min(shift, 0);
    edges.top += shift;
    // Unset is a mark and not a distance; shifted, it would pass for a measured edge.
    edges.bodyTop += edges.bodyTop != Unset ? shift : 0;
    return edges;
}

int Mismatch(const CLetter& letter, const CGeometryRecord& record, int height)
{
    const auto penalty = [&](int edge, const CGeometryDescription& description, int weight) {
        return edge == Unset ? 0 : GetGeometryPenalty(edge, height, ToBand(description, letter.Position()), weight);
    };
    const CEdges edges = ObserveEdges(letter, record);
    // On a stale base line a bottom penalty up to the height stands, and a larger one is halved
    // but not below the height. At height 20, 15 stays 15, 30 becomes 20 and 60 becomes 30.
    int bottom = penalty(edges.bottom, record.bottom, EdgeWeight)
                 + penalty(edges.bodyBottom, record.alternativeBottom, BodyEdgeWeight);
    // The base line may have drifted since a letter last confirmed it.
    if (!letter.cell->Summary().isBaseLineFresh)
        bottom = std::max(bottom / 2, std::min(bottom, height));
    return bottom + penalty(edges.top, record.top, EdgeWeight)
           + penalty(edges.bodyTop, record.alternativeTop, BodyEdgeWeight);
}

// Compares addresses, not contents. The list does not own the records, which must outlive it.
void AddOnce(CGeometryList& records, const CGeometryRecord* record)
{
    if (std::ranges::find(records, record) == records.end())
        records.push_back(record);
}

} // namespace

void CollectTranslationGeometries(CGeometryList& records, const CContextVariant& variant, const CLetter& letter,
                                  char16_t c)
{
    const CTranslationTable& table = variant.Analyzer().TranslationTable();
    const GridId grid = letter.Chosen().grid;
    // The grid of the chosen variant decides, not letter.grapheme. A character that this grid does
    // not yield in the current case has no bands to offer and gets the unconstrained record
    // instead.
    const auto gives = [&](const CTranslation& t) { return t.Holds(c) && t.ServesCase(variant.IsSmallCaps()); };
    if (std::ranges::any_of(table.GetTranslations(grid), gives))
        table.CollectTextGeometries(records, { &c, 1 }, grid, variant.Has(ReadingFlag::OldStyleDigits),
                                    variant.IsSmallCaps());
    else
        AddOnce(records, &Unconstrained);
}

// Keeps a reference to the reading, which must outlive the analyzer.
CGeometryAnalyzer::CGeometryAnalyzer(const CContextVariant& variant, int height, TextTypes lineFlags)
    : variant_(variant),
      height_(height),
      lineFlags_(lineFlags),
      hasHebrew_(variant.Analyzer().HasActiveLanguageOf(WritingSystem::Hebrew))
{
    // The height is the divisor of the penalties.
    VSK_ASSERT(height >= 1);
}

// The division by the height happens letter by letter, so fractions are lost each time: at height
// 20 two raw penalties of 19 give 0 here, while LocalPenalty, which divides its total, makes 1 of
// 38.
int CGeometryAnalyzer::TranslationPenalty() const
{
    CGeometryList scratch;
    int sum = 0;
    for (const CLetter& letter : variant_.letters)
        sum += LetterPenalty(letter, letter.alternatives, scratch);
    return sum;
}

int CGeometryAnalyzer::LocalPenalty() const
{
    CGeometryList previousRecords;
    CGeometryList records;
    int sum = 0;
    for (int i = 0; i < variant_.LetterCount(); i = variant_.NextGroup(i)) {
        const CLetter& letter = variant_.letters[i];
        // The records of the letter before are reused instead of being collected again. The swap
        // must come before the clear, which would otherwise wipe the ones still needed.
        records.swap(previousRecords);
        records.clear();
        // Left empty, the list makes both pairs of this letter cost nothing; the letters on its
        // two sides are not compared across it.
        if (IsComparable(i))
            CollectCandidates(records, letter, letter.alternatives);
        if (i > 0)
            sum += PairPenalty(variant_.letters[i - 1], previousRecords, letter, records);
    }
    return sum / height_;
}

int CGeometryAnalyzer::PenaltyOfCharacter(int index, char16_t c) const
{
    const CLetter& letter = variant_.letters[index];
    CGeometryList others;
    // Here the list is just scratch space; it is filled anew for the neighbours below.
    const int ownPenalty = LetterPenalty(letter, { &c, 1 }, others);
    if (!IsComparable(index))
        return ownPenalty;

    CGeometryList records;
    CollectCandidates(records, letter, { &c, 1 });
    int sum = 0;
    for (const int side : { index - 1, index + 1 }) {
        // Another letter of the same cell shares its box, so comparing the two would say nothing
        // about the trial character.
        if (side < 0 || side == variant_.LetterCount() || variant_.letters[side].cell == letter.cell
            || !IsComparable(side))
            continue;
        const CLetter& neighbour = variant_.letters[side];
        others.clear();
        CollectCandidates(others, neighbour, neighbour.alternatives);
        // PairPenalty takes the left letter first, since its offsets change sign when the two are
        // exchanged.
        sum += side < index ? PairPenalty(neighbour, others, letter, records)
                            : PairPenalty(letter, records, neighbour, others);
    }
    return ownPenalty + sum / height_;
}

// An unread cell counts only at the ends of a word, where a speck could otherwise pass for a letter.
bool CGeometryAnalyzer::IsComparable(int index) const
{
    const CLetter& letter = variant_.letters[index];
    return letter.cell->Has(CellFlag::HasImage) && !letter.cell->Has(CellFlag::DropCapital)
           && (letter.grapheme != UnknownGrid || index == variant_.wordStart || index == variant_.wordEnd - 1);
}

void CGeometryAnalyzer::CollectCandidates(CGeometryList& records, const CLetter& letter,
                                          std::u16string_view characters) const
{
    // One unconstrained record stands for the whole list of characters.
    if (IsCjkClassifierVariant(letter.Chosen())) {
        records.push_back(&Unconstrained);
        return;
    }
    const CContextAnalyzer& analyzer = variant_.Analyzer();
    for (const char16_t c : characters) {
        // An unread cell has no shape by which to look up translations, so the character alone
        // supplies the bands.
        if (letter.grapheme == UnknownGrid) {
            for (const CGeometryRecord* record : analyzer.Alphabets().GeometriesOf(c, variant_.IsSmallCaps()))
                AddOnce(records, record);
        } else if (const CGeometryRecord* special = FindSpecialRecord(letter, c)) {
            // A special record takes the place of the table's records, whereas the Hebrew one
            // below is added to them, so that either height is accepted.
            AddOnce(records, special);
        } else {
            // In Hebrew type these are no taller than the letters.
            if (hasHebrew_ && (IsDigit(c) || letter.grapheme == "!"_grid))
                AddOnce(records, &SmallOnLine);
            CollectTranslationGeometries(records, variant_, letter, c);
        }
    }
}

// Null sends the caller to the translation table.
const CGeometryRecord* CGeometryAnalyzer::FindSpecialRecord(const CLetter& letter, char16_t c) const
{
    const CCellSummary& cell = letter.cell->Summary();
    if (letter.grapheme == "p"_grid && (c == u'p' || c == u'р') && !variant_.IsSmallCaps())
        return cell.upperStep != Unset ? &PWithStep : &PWithoutStep;
    // Descent counts downwards, hence the minus. At height 21 a foot 8 above the base line makes
    // 24 and counts as raised; one 7 above makes 21 and is still held to the line.
    if (letter.grapheme == "TM"_grid)
        return -3 * cell.descent > height_ ? &Unconstrained : &TrademarkOnLine;
    // A dot-matrix printer squeezes the breve and the slash into the height of a capital.
    if (lineFlags_.Has(TextType::Printer)
        && ((letter.grapheme == "Й"_grid && c == u'Й') || (letter.grapheme == "O1"_grid && c == u'0')))
        return &TallOnLine;
    return nullptr;
}

int CGeometryAnalyzer::LetterPenalty(const CLetter& letter, std::u16string_view characters,
                                     CGeometryList& scratch) const
{
    // The edges of a drop capital are not measured. It costs a flat 10 if nothing but lowercase
    // letters is on offer, and a single capital among them makes it 0.
    if (letter.cell->Has(CellFlag::DropCapital))
        return LettersSets::LowercaseLetters().HasAllOf(characters) ? DropCapitalAsSmallLetter : 0;
    if (!letter.cell->Has(CellFlag::HasImage) || letter.grapheme == UnknownGrid)
        return 0;
    scratch.clear();
    CollectCandidates(scratch, letter, characters);
    // A letter that may be read as several characters is charged for the one that fits best.
    int least = std::numeric_limits<int>::max();
    for (const CGeometryRecord* record : scratch)
        least = std::min(least, Mismatch(letter, *record, height_));
    return least / height_;
}

// Returns a raw penalty, which the callers divide by the height after adding up.
int CGeometryAnalyzer::PairPenalty(const CLetter& left, const CGeometryList& leftRecords, const CLetter& right,
                                   const CGeometryList& rightRecords) const
{
    if (leftRecords.empty() || rightRecords.empty())
        return 0;
    // Both offsets are positive where the left letter reaches farther out. With y growing
    // downwards, a left top at 10 and a right top at 16 give 6.
    const int higher = right.cell->Box().top - left.cell->Box().top;
    const int deeper = left.cell->Box().bottom - right.cell->Box().bottom;
    const auto penalty = [&](int offset, const CGeometryDescription& a, const CGeometryDescription& b) {
        return GetGeometryPenalty(offset, height_, BandBetween(a, left.Position(), b, right.Position()), EdgeWeight);
    };
    int least = std::numeric_limits<int>::max();
    // Top and bottom must be explained by the same pair of records. The choice is made afresh for
    // each pair of letters, so a letter may be taken for one character against its left neighbour
    // and for another against its right one.
    for (const CGeometryRecord* a : leftRecords) {
        for (const CGeometryRecord* b : rightRecords) {
            least = std::min(least, penalty(higher, a->top, b->top) + penalty(deeper, a->bottom, b->bottom));
            if (least == 0)
                return 0;
        }
    }
    return least;
}

} // namespace Kestrel
