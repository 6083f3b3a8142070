/*
 * Turns punctuation in the best readings into the forms used in Chinese and Japanese text, judging
 * by shape, size and the script before it. The words are walked in order, and the script and line
 * number carry over from word to word, so they must come in reading order. Each letter is tried as
 * a dash, then as a stroke, then as a full-width mark; the first form found is the one used, if
 * the alphabet has it. Letters are changed in place: their alternatives are replaced and their
 * graphemes stay.
 */
#include "Context/Corrections/CjkPunctuation.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Images/Cell/CjkLineGeometry.h"
#include "Lines/Graph/ImageSplitter.h"
#include "Lines/Line.h"

namespace Kestrel {

namespace {

constexpr char16_t IdeographOne = u'一';
constexpr char16_t ProlongationMark = u'ー';

// The script of the text before a letter. Unknown also stands at the start of each line.
enum class Script { Unknown, Cjk, Latin };

// The sizes are percent of the line's height; the width takes in the white on both sides.
std::optional<char16_t> FindFullWidthForm(const CLetter& letter)
{
    struct CForm {
        const CGridSet& shapes;
        char16_t character;
        int maxHeight;
        int minWidth;
    };
    // A minimum width of 0 means that the shape and height are enough. The other marks need room
    // around them, since a Latin mark may have the same shape.
    static const CForm Forms[] = {
        { "p q 0"_grids, u'。', 30, 0 },
        { "<<"_grids, u'《', 100, 0 },
        { ">>"_grids, u'》', 100, 0 },
        { "'"_grids, u'’', 30, 75 },
        { "!"_grids, u'！', 150, 75 },
        { "("_grids, u'（', 150, 75 },
        { ")"_grids, u'）', 150, 75 },
        { "%"_grids, u'％', 150, 75 },
        { ","_grids, u'，', 50, 75 },
        { ":"_grids, u'：', 150, 75 },
        { ";"_grids, u'；', 150, 75 },
        { "?"_grids, u'？', 150, 75 },
        { "black_diamond"_grids, u'◆', 100, 0 },
        { "black_circle"_grids, u'·', 20, 0 },
    };
    const CImageRecognizer& cell = *letter.cell;
    const int unit = cell.Line().XHeight();
    // A comma 10 wide with gaps of 5 and 15 has a room of 30. Over a unit of 40 that is 75
    // percent, just enough for the full-width comma.
    const int room = cell.Box().Width() + cell.StartCut().GetGapWidth() + cell.EndCut().GetGapWidth();
    // In a vertical line the width is set to 100, which passes every minimum in the table.
    const int width = cell.Line().Params().flags.Has(LineFlag::VerticalCjk) ? 100 : 100 * room / unit;
    for (const CForm& form : Forms)
        if (form.shapes.Has(letter.grapheme) && 100 * cell.Box().Height() / unit <= form.maxHeight
            && width >= form.minWidth)
            return form.character;
    return std::nullopt;
}

// A thin bar at half height: a hyphen, a dash, the ideograph for one, or the mark that prolongs a vowel.
std::optional<char16_t> FindDashForm(const CLetter& letter, Script previous, const Vsk::CUnicodeSet& alphabet)
{
    if (!"-- - kat_hir_prolong"_grids.Has(letter.grapheme))
        return std::nullopt;
    const CImageRecognizer& cell = *letter.cell;
    const CCjkSizeRange along = SelectRecord(cell.Image().lineGeometry, CjkRecord::Width);
    const CCjkSizeRange across = SelectRecord(cell.Image().lineGeometry, CjkRecord::Height);
    // A weight of 0 means that the size is not known. The width then falls back on the x-height,
    // and the height on the width unit.
    const int widthUnit = along.weight > 0 ? along.typical : cell.Line().XHeight();
    const int heightUnit = across.weight > 0 ? across.typical : widthUnit;
    if (widthUnit == 0 || heightUnit == 0)
        return std::nullopt;
    // With a weight of 40, a bar other than "-" becomes a hyphen up to a width of 60, as 4 * (60 -
    // 50) is 40.
    const int width = 100 * cell.Box().Width() / widthUnit;
    const int level = 100 * cell.Summary().ascent / heightUnit;
    // A bar may be at most 30 percent high and must lie between 25 and 70 percent of the height of
    // a character, which keeps out underlines and high strokes.
    if (100 * cell.Box().Height() / heightUnit > 30 || level < 25 || level > 70)
        return std::nullopt;
    // Only Japanese has that mark.
    const bool isProlongation = letter.grapheme == "kat_hir_prolong"_grid && CurrentParams().languages.japanese;
    // The better the width of a character is known, the longer a hyphen may be.
    if (letter.grapheme != "-"_grid && 4 * (width - 50) <= along.weight)
        return u'-';
    // Where the alphabet lacks the ideograph, the prolongation mark is offered instead, and the
    // caller still checks that one.
    if (previous == Script::Cjk && !isProlongation && width > 85)
        return alphabet.Has(IdeographOne) ? IdeographOne : ProlongationMark;
    if (previous == Script::Latin && isProlongation)
        return width < 75 ? u'-' : u'—';
    return std::nullopt;
}

// Marks found in both kinds of text. They leave the running script as it was and may follow a
// stroke that is read as the ideograph.
const CGridSet& SharedPunctuation()
{
    return R"(cjk_comma j_full_stop , ; : . -- ? ' " ! black_circle ( ))"_grids;
}

struct CCharacterSize {
    int along = 0;
    int across = 0;
};

std::optional<CCharacterSize> FindCharacterSize(const CImageRecognizer& cell)
{
    constexpr int ReliableWeight = 31;
    constexpr int MinSamples = 4;
    const CCjkSizeRange along = SelectRecord(cell.Image().lineGeometry, CjkRecord::Width);
    const CCjkSizeRange across = SelectRecord(cell.Image().lineGeometry, CjkRecord::Height);
    // Both directions must be well known. Otherwise the largest cells of the line serve, if it has
    // at least four, and without them there is no size.
    if (std::min(along.weight, across.weight) >= ReliableWeight)
        return CCharacterSize{ along.typical, across.typical };
    const CCjkLineComposition* line = cell.Line().CjkComposition();
    if (line != nullptr && line->cjkCellCount >= MinSamples)
        return CCharacterSize{ line->maxCjkCellWidth, line->maxCjkCellHeight };
    return std::nullopt;
}

// In a column that lies on its side, the ideograph for one looks like a stem.
std::optional<char16_t> FindStrokeForm(const CLetter& letter, const CLetter* next)
{
    const CImageRecognizer& cell = *letter.cell;
    // A stroke at the end of its word has no next letter and is accepted. Elsewhere an ideograph
    // or a shared mark must follow, so that a stem in Latin text is left alone.
    if (!cell.Line().Params().flags.Has(LineFlag::VerticalCjk) || !"l 1 i"_grids.Has(letter.grapheme)
        || !letter.Chosen().Has(VariantFlag::Rotated)
        || (next != nullptr && !IsCjkNonPunctuationGrapheme(next->grapheme)
            && !SharedPunctuation().Has(next->grapheme)))
        return std::nullopt;
    const std::optional<CCharacterSize> size = FindCharacterSize(cell);
    const int height = cell.Image().Height();
    // For a character of 40 by 40 the image must be narrower than 10 and between 33 and 47 high.
    // Without a size the answer is no.
    const bool isStroke = size && cell.Image().Width() < size->along / 4 && height > 4 * size->across / 5
                          && height < 6 * size->across / 5;
    return isStroke ? std::optional(IdeographOne) : std::nullopt;
}

Script ScriptAfter(const CLetter& letter, Script previous)
{
    if (IsCjkNonPunctuationGrapheme(letter.grapheme))
        return Script::Cjk;
    if (SharedPunctuation().Has(letter.grapheme))
        return previous;
    // Once Latin, the script stays so until an ideograph or a new line. After an ideograph, a
    // character that is no letter, digit or shared mark makes it Unknown.
    return previous == Script::Latin || letter.Offers(LettersAndDigits()) ? Script::Latin : Script::Unknown;
}

} // namespace

void ConvertCjkPunctuation(std::span<CContextFragment* const> words)
{
    Script script = Script::Unknown;
    int lineNumber = 0;
    for (CContextFragment* word : words) {
        const Vsk::CUnicodeSet& alphabet = word->Analyzer().Alphabets().allCharacters;
        CContextVariant& best = word->Best();
        for (int i = 0; i < best.LetterCount(); i = best.NextGroup(i)) {
            CLetter& letter = best.letters[i];
            // The exchange stores the new line number and returns the old one, so the script is
            // reset once, at the first letter of each line.
            if (std::exchange(lineNumber, letter.cell->Line().Params().lineNumber)
                != letter.cell->Line().Params().lineNumber)
                script = Script::Unknown;
            // Looks past the letters of the same group, and not beyond the end of this word.
            const CLetter* next = best.NextGroup(i) < best.LetterCount() ? &best.letters[best.NextGroup(i)] : nullptr;
            // Dashes are tried after any script, the other forms only after an ideograph.
            std::optional<char16_t> form = FindDashForm(letter, script, alphabet);
            if (!form && script == Script::Cjk)
                form = FindStrokeForm(letter, next);
            if (!form && script == Script::Cjk)
                form = FindFullWidthForm(letter);
            // A form that the alphabet lacks leaves the letter as it was; no other form is tried
            // in its place.
            if (form && alphabet.Has(*form))
                letter.alternatives = *form;
            script = ScriptAfter(letter, script);
        }
    }
}

} // namespace Kestrel
