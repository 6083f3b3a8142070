/*
 * Lines up two readings of the same pieces by where their letters stand on the page, then narrows
 * the result to the places where the texts differ. Line number and column are folded into one
 * position, so the two sides may divide the text into different words and letters. AlignWords
 * comes first: FindDivisions groups its segments at word starts that both sides share, and
 * FindDifferences sweeps the cells of the two ranges in a segment. The ranges point into the words
 * passed in, which must outlive them.
 */
#include "Hypotheses/Comparison/ReadingAlignment.h"

#include "Lines/Graph/LineFragment.h"

namespace Kestrel {

namespace {

// A column of the page, with the lines laid end to end so that it grows along a word that is carried over.
using Position = std::int64_t;

Position ToPosition(const CLetter& letter, int x)
{
    // Columns must stay below this, or the end of one line would pass the start of the next.
    constexpr Position LineLength = 1 << 20;
    const CLineParams& line = letter.cell->Line().Params();
    const int column = line.scaleShift >= 0 ? x >> line.scaleShift : x << -line.scaleShift;
    return line.lineNumber * LineLength + column;
}

bool IsLineBreak(const CLetter& letter)
{
    return !letter.cell->Has(CellFlag::HasImage);
}

// Line breaks at the end are passed over, as they have no place on the page. A word without any
// image gets 0.
Position GetRightEdge(const CContextFragment& word)
{
    const std::vector<CLetter>& letters = word.Best().letters;
    const auto last = std::find_if_not(letters.rbegin(), letters.rend(), IsLineBreak);
    return last != letters.rend() ? ToPosition(*last, last->cell->Box().right) : 0;
}

// The first letter that begins at or right of the position.
int FindLetterAt(const CContextFragment& word, Position position)
{
    const std::vector<CLetter>& letters = word.Best().letters;
    const auto isAtOrAfter = [position](const CLetter& letter) {
        return !IsLineBreak(letter) && ToPosition(letter, letter.cell->Box().left) >= position;
    };
    return static_cast<int>(std::ranges::find_if(letters, isAtOrAfter) - letters.begin());
}

// What is left of the words of one side.
struct CWordCursor {
    std::span<const CContextFragment* const> words;
    int letter = 0;

    const CContextFragment& Word() const { return *words.front(); }
    CLetterRange TakeRestOfWord()
    {
        const CLetterRange rest{ &Word(), std::exchange(letter, 0), Word().Best().LetterCount() };
        words = words.subspan(1);
        return rest;
    }
    // The letters that begin left of the position; the last one taken again when it reaches that far by itself.
    CLetterRange TakeUpTo(Position position)
    {
        const int end = FindLetterAt(Word(), position);
        if (end == 0 || end < letter)
            return {};
        // With letters that begin at 0, 10 and 20, position 15 takes [0, 2). Position 18 then
        // finds the same end, and min(2, 1) takes [1, 2) again.
        const CLetterRange taken{ &Word(), std::min(letter, end - 1), end };
        letter = end;
        // The word is used up, so the cursor moves to the next one; the range that this call
        // returns is empty.
        if (end == Word().Best().LetterCount())
            TakeRestOfWord();
        return taken;
    }
};

// Walks a range cell by cell.
class CCellCursor {
public:
    explicit CCellCursor(const CLetterRange& range) : range_(range), cell_{ range.word, range.first, range.first }
    {
        Next();
    }

    bool IsAtEnd() const { return cell_.first >= range_.end; }
    CLetterRange Rest() const { return { range_.word, cell_.first, range_.end }; }
    // Only the end moves once the part has a word, so a line break skipped between two added cells
    // falls inside it.
    void AddTo(CLetterRange& part) const { part = { cell_.word, part.word ? part.first : cell_.first, cell_.end }; }

    void Next()
    {
        const CContextVariant& reading = range_.Reading();
        for (cell_.first = cell_.end; !IsAtEnd() && IsLineBreak(cell_[0]);)
            ++cell_.first;
        if (!IsAtEnd()) {
            cell_.end = reading.NextGroup(cell_.first);
            // Italic boxes overlap; the overlap goes to the earlier letter.
            const Position previousRight = std::exchange(right, ToPosition(cell_[0], cell_[0].cell->Box().right));
            // After a right edge of 50, a box from 46 to 80 gets left 50. A box from 30 to 45 gets
            // left 45, so left stays at or before right.
            left = std::min(std::max(ToPosition(cell_[0], cell_[0].cell->Box().left), previousRight), right);
        }
    }

    Position left = 0;
    Position right = 0;

private:
    CLetterRange range_;
    CLetterRange cell_;
};

bool IsSameText(const CLetter& a, const CLetter& b)
{
    return std::ranges::is_permutation(a.alternatives, b.alternatives);
}

void AddDifference(std::vector<CSegment>& differences, const CSegment& segment)
{
    if (std::ranges::equal(segment[0].Letters(), segment[1].Letters(), IsSameText))
        return;
    const int side = segment[0].word != nullptr ? 0 : 1;
    const bool extendsLast = segment[1 - side].word == nullptr && !differences.empty()
                             && differences.back()[1 - side].word == nullptr
                             && differences.back()[side].word == segment[side].word;
    if (extendsLast)
        differences.back()[side].end = segment[side].end;
    else
        differences.push_back(segment);
}

void AddDifferencesWithin(std::vector<CSegment>& differences, const CSegment& segment)
{
    CCellCursor cells[] = { CCellCursor(segment[0]), CCellCursor(segment[1]) };
    CSegment pending;
    while (!cells[0].IsAtEnd() && !cells[1].IsAtEnd()) {
        // One cell ends before the other begins, so nothing further can overlap it and the run
        // closes. If pending was empty, the cell faces nothing and becomes a difference of one
        // side.
        if (cells[0].right <= cells[1].left || cells[1].right <= cells[0].left) {
            const int side = cells[0].right <= cells[1].left ? 0 : 1;
            cells[side].AddTo(pending[side]);
            AddDifference(differences, std::exchange(pending, {}));
            cells[side].Next();
        } else {
            cells[0].AddTo(pending[0]);
            cells[1].AddTo(pending[1]);
            // The cell that ends first gives way, as the other may reach the next one too. A cell
            // from 0 to 20 against cells from 0 to 10 and 10 to 20 thus gives one letter against
            // two.
            cells[cells[0].right < cells[1].right ? 0 : 1].Next();
        }
    }
    const int side = cells[0].IsAtEnd() ? 1 : 0;
    // One side ran out while the other's current cell was still in the run, so the run is closed
    // before the rest is taken as unmatched.
    if (!cells[side].IsAtEnd() && pending[side].word != nullptr) {
        cells[side].AddTo(pending[side]);
        AddDifference(differences, std::exchange(pending, {}));
        cells[side].Next();
    }
    if (!cells[side].IsAtEnd()) {
        pending[side] = cells[side].Rest();
        AddDifference(differences, pending);
    }
}

} // namespace

std::vector<CSegment> AlignWords(const CWordList& a, const CWordList& b)
{
    std::vector<CSegment> segments;
    CWordCursor sides[] = { { a }, { b } };
    while (!sides[0].words.empty() && !sides[1].words.empty()) {
        const Position edges[] = { GetRightEdge(sides[0].Word()), GetRightEdge(sides[1].Word()) };
        const int shorter = edges[0] <= edges[1] ? 0 : 1;
        CWordCursor& longer = sides[1 - shorter];
        CSegment& segment = segments.emplace_back();
        segment[shorter] = sides[shorter].TakeRestOfWord();
        // Both edges were measured before either side moved on. When they are equal both words end
        // here, so no letter is left over to face the next word.
        segment[1 - shorter] = edges[0] == edges[1] ? longer.TakeRestOfWord() : longer.TakeUpTo(edges[shorter]);
    }
    for (const int side : { 0, 1 })
        while (!sides[side].words.empty())
            segments.emplace_back()[side] = sides[side].TakeRestOfWord();
    return segments;
}

std::vector<CDivision> FindDivisions(std::span<const CSegment> segments)
{
    std::vector<CDivision> divisions;
    const CContextFragment* lastWords[2] = {};
    for (const CSegment& segment : segments) {
        // An empty range also has first 0, so a word that faces nothing opens a division. The
        // first segment must pass this test, because back() below needs a division to exist.
        if (segment[0].first == 0 && segment[1].first == 0)
            divisions.emplace_back();
        for (const int side : { 0, 1 }) {
            const CContextFragment* word = segment[side].word;
            if (word != nullptr && std::exchange(lastWords[side], word) != word)
                divisions.back()[side].push_back(word);
        }
    }
    return divisions;
}

std::vector<CSegment> FindDifferences(std::span<const CSegment> segments)
{
    std::vector<CSegment> differences;
    for (const CSegment& segment : segments)
        if (segment[0].word != nullptr && segment[1].word != nullptr)
            AddDifferencesWithin(differences, segment);
        else
            differences.push_back(segment);
    return differences;
}

} // namespace Kestrel
