/*
 * Corrects marks, dashes, look-alike letters and word breaks in a line of Chinese, Japanese or
 * Korean, judging by the neighbours of a character and by its box. Sizes are measured against the
 * tallest square character of the line; if there is none, full-width forms are merely narrowed.
 * Otherwise characters cut in two are joined and table cells parted first, as this changes the
 * list of characters that the later steps share. Dashes, postal marks and commas follow, then a
 * pass over single characters, and last the spaces, which depend on the final characters. A
 * separate function mends a long vowel mark at the start of a line, for which the line before is
 * needed.
 */
#include "Output/IdeographMarks.h"

#include "Output/Signs.h"
#include "Output/TextParts.h"

#include <algorithm>
#include <cctype>
#include <span>

namespace Kestrel {
namespace {

bool IsAmong(char16_t character, std::u16string_view characters)
{
    return characters.find(character) != characters.npos;
}

bool IsKana(char16_t character)
{
    // Takes in hiragana and katakana with what lies between them. The long vowel mark ー and the
    // dot ・ come after ヶ and do not count as kana.
    return character >= u'ぁ' && character <= u'ヶ';
}

bool IsKatakana(char16_t character)
{
    return character >= u'ァ' && character <= u'ヶ';
}

bool IsIdeograph(char16_t character)
{
    // The zero 〇 lies outside this range. It is a numeral here, but no ideograph.
    return character >= u'㐀' && character <= u'\u9FFF';
}

bool IsNumeral(char16_t character)
{
    return IsAmong(character, u"〇一二三四五六七八九");
}

bool IsHangul(char16_t character)
{
    return character >= u'가' && character <= u'힣';
}

bool IsLatinLetter(char16_t character)
{
    // The comparison must come first, because isalpha is undefined for values that do not fit an
    // unsigned char.
    return character < 0x80 && std::isalpha(character);
}

bool IsFullWidthMark(char16_t character)
{
    return IsAmong(character, u"。，、：；！？");
}

bool IsFullWidthBracket(char16_t character)
{
    return IsAmong(character, u"（）");
}

// The European form of a mark that fills a square.
char16_t Narrow(char16_t character)
{
    // The full-width forms stand in the order of ASCII, so a shift is enough: Ａ is 32 places after
    // ！, as A is after !. The marks 。 and 、 lie elsewhere and stay as they are.
    return character >= u'！' && character <= u'～' ? character - u'！' + u'!' : character;
}

// Rare ideographs, which beside a kana are the kana that looks like them.
constexpr std::pair<char16_t, char16_t> KanaTwins[] = { { u'芒', u'さ' }, { u'卜', u'ト' } };

// What the first letter of a European word is read as.
constexpr std::pair<char16_t, char16_t> InitialTwins[] = { { u'巳', u'B' }, { u'」', u'J' } };

// A character with those beside it, which are blank at the ends of the line. Lengths are in ideographs.
class CMark {
public:
    // The three characters are kept by reference and must outlive the object. The band gives the
    // unit of length by its height, and by its bottom the level from which heights count.
    CMark(const CTextCharacter& before, const CTextCharacter& mark, const CTextCharacter& after, const CRect& band)
        : before_(before), mark_(mark), after_(after), band_(band)
    {
    }

    char16_t GetForm(bool isColumn, bool isJapanese) const
    {
        // The rules are tried in turn and the first that fits decides, so their order matters. A
        // character that fits none is returned as read.
        const char16_t read = mark_.character;
        // Korean sets European marks, and so do numbers: "3，5" becomes "3,5".
        const bool isInNumber = IsDigit(before_) && IsDigit(after_);
        if ((IsHangul(before_.character) || isInNumber) && Narrow(read) != read)
            return Narrow(read);
        // Must precede the test for ideographs and kana nearby, since European words often have
        // none beside them.
        if (const std::optional<char16_t> letter = FindEuropeanTwin())
            return *letter;
        // What is higher than wide is no mouth.
        if (!isColumn && IsAmong(read, u"口ロ") && 10 * mark_.rect.Height() > 11 * mark_.rect.Width()
            && (IsDigit(before_) || IsAmong(before_.character, u"曜祝假月")))
            return u'日';
        // What follows is for characters beside an ideograph or a kana, or after a full-width
        // mark. European text within the line ends here unchanged.
        const bool isAmongKana = IsKana(before_.character) || IsKana(after_.character);
        if (!isAmongKana && !IsIdeograph(before_.character) && !IsIdeograph(after_.character)
            && !IsFullWidthMark(before_.character))
            return read;
        // The point of a number written downwards, as in 三・五. It needs no look at the box, unlike
        // the dots further below.
        if (isColumn && IsAmong(read, u"•·.") && IsNumeral(before_.character) && IsIdeograph(after_.character))
            return u'・';
        // A full stop in the middle of its square.
        if (read == u'°' && !IsNumeral(before_.character) && !IsDigit(before_))
            return u'。';
        for (const auto& [ideograph, kana] : KanaTwins)
            if (read == ideograph && isAmongKana)
                return kana;
        // Taiwan sets the comma in the middle of its square.
        if (IsAmong(read, u"•·.-") && IsMiddleDot())
            return isJapanese ? u'・' : 6 * mark_.rect.Height() > 7 * mark_.rect.Width() ? u'，' : u'·';
        // Comes before the rule for 一, which takes bars of the same size: a hyphen 0.8 wide after
        // コ is a long vowel, not a one.
        if (IsAmong(read, u"—-_I|") && IsKatakana(before_.character) && IsBar(ToSize(mark_.rect.Width())))
            return u'ー';
        // In a column, the mark of a long vowel runs down.
        if ((read == u'ー' && !isJapanese)
            || (IsAmong(read, isColumn ? u"ー—-_】" : u"—-_】") && IsStrokeOfOne(isColumn)))
            return u'一';
        // The level keeps apostrophes out, as they hang high, and the room keeps out commas set
        // closely. A comma 0.2 wide with 0.1 of white before and 0.5 after has a room of 0.8 and
        // becomes full-width.
        if (IsAmong(read, u"'’,") && IsIdeograph(before_.character) && Level() < 0.65 && Room() > 0.75)
            return u'，';
        // Between ideographs, no full stop of the European kind.
        if (read == u'.' && !isJapanese && IsIdeograph(before_.character) && IsIdeograph(after_.character)
            && !IsNumeral(before_.character))
            return u'，';
        // Both neighbours must exist, because an end of the line counts as a whole square of white
        // and would always give enough room. The closing bracket follows the opening one in both
        // alphabets, so one shift serves for both.
        if (IsAmong(read, u"()") && before_.character != 0 && after_.character != 0 && Room() > 0.75)
            return read - u'(' + u'（';
        if (read == u'"' && Room() > 0.75)
            return FacesRight() ? u'“' : u'”';
        return read;
    }

private:
    // The band is never empty here, as RefineIdeographMarks returns early without one, so this
    // does not divide by zero.
    double ToSize(int length) const { return double(length) / band_.Height(); }
    // The height of the middle of the mark above the bottom of the band: about 0 on the ground,
    // 0.5 in the middle and 1 at the top.
    double Level() const { return ToSize(2 * band_.bottom - mark_.rect.top - mark_.rect.bottom) / 2; }
    // Beyond an end of the line there counts one whole square of white. Where boxes overlap the
    // result is negative.
    double WhiteBefore() const { return before_.character != 0 ? ToSize(mark_.rect.left - before_.rect.right) : 1; }
    double WhiteAfter() const { return after_.character != 0 ? ToSize(after_.rect.left - mark_.rect.right) : 1; }
    double Room() const { return WhiteBefore() + ToSize(mark_.rect.Width()) + WhiteAfter(); }

    // At the beginning of a European word, or within one.
    std::optional<char16_t> FindEuropeanTwin() const
    {
        // The gap must be small, so that a mark standing apart from a following word is not drawn
        // into it.
        const bool beginsWord = IsLatinLetter(after_.character) && WhiteAfter() < 0.25;
        if (mark_.character == u'〇' && (beginsWord || IsLatinLetter(before_.character)))
            return ToSize(mark_.rect.Height()) < 0.65 ? u'o' : u'O';
        // After a figure the ring is a zero, as in "1〇". Before a figure it is one too, unless an
        // ideograph precedes it.
        if (mark_.character == u'〇' && (IsDigit(before_) || (IsDigit(after_) && !IsIdeograph(before_.character))))
            return u'0';
        for (const auto& [read, letter] : InitialTwins)
            if (mark_.character == read && beginsWord)
                return letter;
        // A blank before the mark has the value 0 and passes as European, so this works at the
        // start of a line too.
        if (mark_.character == u'く' && beginsWord && before_.character < 0x80)
            return u'<';
        const bool followsSmallLetter = before_.character >= u'a' && before_.character <= u'z' && WhiteBefore() < 0.25;
        const bool goesOn = after_.character >= u'a' && after_.character <= u'z' && WhiteAfter() < 0.25;
        if (followsSmallLetter && (mark_.character == u'I' || (mark_.character == u'1' && goesOn)))
            return u'l';
        return std::nullopt;
    }

    bool IsMiddleDot() const
    {
        // Given a list, minmax returns values and not references. A dot must be small, nearly as
        // wide as high, and near the middle. In a square of 40, one of 8 by 10 with its middle 18
        // above the bottom passes: 0.25 long, 20 < 24, level 0.45. Another dot behind it speaks
        // for a row of dots.
        const auto [shorter, longer] = std::minmax({ mark_.rect.Width(), mark_.rect.Height() });
        return before_.character != 0 && ToSize(longer) < 0.35 && 2 * longer < 3 * shorter
               && std::abs(Level() - 0.5) < 0.15 && WhiteBefore() < 0.7 && !IsAmong(after_.character, u"•·.…");
    }

    bool IsBar(double length) const
    {
        // The caller picks the side that counts as length. The shorter side is the thickness,
        // which must stay below a quarter of the square.
        return length > 0.7 && length < 1.2 && ToSize(std::min(mark_.rect.Width(), mark_.rect.Height())) < 0.25;
    }

    // A mark before it brings white of its own.
    bool FacesRight() const
    {
        // An opening quotation mark stands nearer to what follows it. After a full-width mark the
        // white before tells nothing, so the white behind decides alone, and at the end of the
        // line the mark is a closing one.
        return IsAmong(before_.character, u"。！？") ? WhiteAfter() < 0.3 && after_.character != 0
                                                     : WhiteAfter() < WhiteBefore();
    }

    // The library knows it only after another character of a line.
    bool IsStrokeOfOne(bool isColumn) const
    {
        // Boxes are laid out along the line even in a column, so there the stroke of 一 stands
        // upright and its height is its length. In a row, a bar after a European character stays a
        // dash. The start of a line, with the value 0, does not count as European.
        const bool followsEuropean = before_.character > 0 && before_.character < 0x80;
        return isColumn ? IsBar(ToSize(mark_.rect.Height())) : IsBar(ToSize(mark_.rect.Width())) && !followsEuropean;
    }

    const CTextCharacter& before_;
    const CTextCharacter& mark_;
    const CTextCharacter& after_;
    CRect band_;
};

// Whether an upright stroke makes another vowel of that of a syllable, the next in Unicode's order: ㅓ becomes ㅔ.
bool TakesStroke(char16_t syllable)
{
    // Syllables are ordered by first consonant, then vowel, then last consonant, with 28 places
    // for the last. 거 has index 112: the remainder 0 means no last consonant, and 112 / 28 = 4
    // leads from ㅏ to ㅓ, which takes a stroke.
    constexpr int LastConsonants = 28;
    constexpr int Vowels = 21;
    const int index = syllable - u'가';
    return IsHangul(syllable) && index % LastConsonants == 0
           && IsAmong(char16_t(u'ㅏ' + index / LastConsonants % Vowels), u"ㅏㅑㅓㅕㅡ");
}

// The ideograph for one may be cut into two dashes at its serif, a kana may lose its ticks, and a syllable its last
// stroke.
std::optional<char16_t> JoinHalves(char16_t left, char16_t right, char16_t next)
{
    // The dash is provisional. CMark later weighs the joined box and may make it 一 or, after
    // katakana, ー.
    if (IsAmong(left, u"-—") && IsAmong(right, u"-—") && IsIdeograph(next))
        return u'—';
    // In Unicode a voiced kana directly follows its plain form, as が follows か. The list holds
    // just those for which this is true.
    if (right == u'"'
        && IsAmong(left, u"かきくけこさしすせそたちつてとはひふへほカキクケコサシスセソタチツテトハヒフヘホ"))
        return left + 1;
    // One vowel further, with the same first consonant: 거 becomes 게.
    if (IsAmong(right, u"Il|1") && TakesStroke(left))
        return left + 28;
    return std::nullopt;
}

// Of a percent sign that has fallen apart.
constexpr std::u16string_view Rings = u"°。0oO〇";

// The stroke between them has faded. The full stop after a degree sign would stand further off.
bool AreRingsOfPercent(const CTextCharacter& left, const CTextCharacter& right)
{
    return left.character == u'°' && IsAmong(right.character, Rings) && right.rect.left <= left.rect.right;
}

// In a column these are two characters for one, but stand closer than characters do.
bool AreStrokesOfTwo(const CTextCharacter& left, const CTextCharacter& right, int size)
{
    // Upright for the same reason as in IsStrokeOfOne. In a square of 40 each stroke is less than
    // 10 wide and more than 20 high, and both together span less than 34.
    const auto isStroke = [&](const CTextCharacter& stroke) {
        return IsAmong(stroke.character, u"一ー—-_") && 4 * stroke.rect.Width() < size
               && 2 * stroke.rect.Height() > size;
    };
    return isStroke(left) && isStroke(right) && (left.rect | right.rect).Width() < 0.85 * size;
}

void JoinCutCharacters(CRecognizerTextLine& line, int size, bool isColumn)
{
    // Marks a part that has gone into its neighbour. Nothing is erased before both loops are done,
    // because the list points into the words. No rule for joining matches the value 0, so a part
    // is not used twice.
    constexpr char16_t Joined = 0;
    const std::vector<CTextCharacter*> characters = ListCharacters(line);
    // The sign in three parts goes first, before the loop over pairs can take two of them: "5°/o"
    // becomes "5%". The figure before it is required, and the width must be that of one character.
    for (size_t index = 1; index + 2 < characters.size(); ++index) {
        CTextCharacter &ring = *characters[index], &stroke = *characters[index + 1], &other = *characters[index + 2];
        if (IsDigit(*characters[index - 1]) && IsAmong(ring.character, Rings) && stroke.character == u'/'
            && IsAmong(other.character, Rings) && (ring.rect | other.rect).Width() < 1.1 * size) {
            ring.character = u'%';
            ring.rect |= stroke.rect | other.rect;
            stroke.character = other.character = Joined;
        }
    }
    for (size_t index = 1; index < characters.size(); ++index) {
        CTextCharacter& left = *characters[index - 1];
        CTextCharacter& right = *characters[index];
        const char16_t next = index + 1 < characters.size() ? characters[index + 1]->character : 0;
        // The later tests overrule this one. Two strokes in a column before an ideograph would
        // otherwise be joined to a dash instead of 二.
        std::optional<char16_t> whole = JoinHalves(left.character, right.character, next);
        if (AreRingsOfPercent(left, right))
            whole = u'%';
        else if (isColumn && AreStrokesOfTwo(left, right, size))
            whole = u'二';
        if (whole && (left.rect | right.rect).Width() < 1.1 * size) {
            left.character = *whole;
            left.rect |= right.rect;
            right.character = Joined;
        }
    }
    // Words that consisted of such parts alone are now empty and must go, since later steps read
    // the first or last character of a word.
    for (CRecognizerTextWord& word : line.words)
        std::erase_if(
            word.variants.front().characters, [](const CTextCharacter& half) { return half.character == Joined; });
    line.words.remove_if([](const CRecognizerTextWord& word) { return word.Best().characters.empty(); });
}

// The dash is two bars long, and thinner than the ideograph for one. Chinese writes it with em dashes.
void TellLongDashes(std::span<CTextCharacter* const> characters, int size, bool isJapanese)
{
    // At a size of 42 a bar must be less than 6 high, while ― counts at any height.
    const auto isBar = [&](const CTextCharacter* bar) {
        return bar->character == u'―' || (IsAmong(bar->character, u"一ー—") && 7 * bar->rect.Height() < size);
    };
    // Pairs overlap, so a row of three bars is changed as a whole. After 〇, 十 or 第 two strokes are
    // figures, as in 第一一, and stay.
    for (size_t index = 1; index < characters.size(); ++index)
        if (isBar(characters[index - 1]) && isBar(characters[index])
            && (index < 2 || !IsAmong(characters[index - 2]->character, u"〇十第")))
            characters[index - 1]->character = characters[index]->character = isJapanese ? u'―' : u'—';
}

// Whether the letters on both sides of a break go on in equal steps, as those of a command in a monospaced face do.
bool KeepsPitch(std::span<CTextCharacter* const> characters, int first, int size)
{
    constexpr int Reach = 3;
    constexpr size_t MinSteps = 4;
    // The distance between the middles of a character and the one before it, in squares: 24 at a
    // size of 40 gives 0.6. Zero means that there is no such pair or that it is not ASCII.
    const auto getStep = [&](int index) {
        if (index < 1 || index >= std::ssize(characters)
            || std::max(characters[index - 1]->character, characters[index]->character) >= 0x80)
            return 0.0;
        const CRect &left = characters[index - 1]->rect, &right = characters[index]->rect;
        return (right.left + right.right - left.left - left.right) / (2.0 * size);
    };
    const double own = getStep(first);
    std::vector<double> steps{ own };
    // Goes up to three steps either way from the break. A step much wider than that of the break
    // is a gap between words and ends the walk, so that it does not spoil the comparison.
    for (const int direction : { -1, 1 }) {
        for (int distance = 1; distance <= Reach; ++distance) {
            const double step = getStep(first + direction * distance);
            if (step == 0 || step > 1.6 * own)
                break;
            steps.push_back(step);
        }
    }
    const double pitch = Median(steps);
    // Four steps are needed, that of the break included, as fewer might be equal by chance. With a
    // pitch of 0.6, every step must lie between 0.48 and 0.72.
    return steps.size() >= MinSteps && pitch > 0.53 && pitch < 0.75
           && std::ranges::all_of(steps, [&](double step) { return std::abs(step - pitch) < 0.2 * pitch; });
}

// A decimal point, or the comma before three more figures.
bool PartsNumber(std::span<CTextCharacter* const> characters, int index)
{
    const auto isFigure = [&](int place) {
        return place >= 0 && place < std::ssize(characters) && IsDigit(*characters[place]);
    };
    const auto isFigureBeside = [&](int place) {
        return isFigure(place)
               && 2 * (characters[place]->rect.left - characters[place - 1]->rect.right)
                      < characters[place]->rect.Height();
    };
    // The index is that of the mark. Places outside the line are no figures, so the mark is not
    // read unless it exists. "1,000" passes, but "1,2" and "1,0000" do not, because a comma needs
    // exactly three figures close together behind it.
    return isFigure(index - 1) && isFigure(index + 1)
           && (characters[index]->character == u'.'
               || (characters[index]->character == u',' && isFigure(index + 2) && isFigure(index + 3)
                   && !isFigureBeside(index + 4)));
}

// Their middles tell, as some fill little of their square.
bool AreNeighbours(const CTextCharacter& left, const CTextCharacter& right, int size)
{
    const auto isSquare = [](char16_t character) {
        return IsIdeograph(character) || IsKana(character) || IsAmong(character, u"・·%％");
    };
    // Sums of both edges are twice the middles, so the middles must be less than 1.25 squares
    // apart: 50 at a size of 40.
    return isSquare(left.character) && isSquare(right.character)
           && right.rect.left + right.rect.right - left.rect.left - left.rect.right < 2.5 * size;
}

bool AreCellsApart(const CTextCharacter& left, const CTextCharacter& right, int size)
{
    // Full-width marks bring white of their own.
    const double maxGap = IsAlphanumeric(left) || IsAlphanumeric(right) ? 1.2 : 2;
    return right.rect.left - left.rect.right > maxGap * size;
}

// Seven figures follow it, with a dash after the third.
void TellPostMarks(std::span<CTextCharacter* const> characters)
{
    // The first three figures and the dash are enough to decide: 千123-4567 becomes 〒123-4567.
    for (size_t index = 0; index + 4 < characters.size(); ++index)
        if (IsAmong(characters[index]->character, u"干千") && characters[index + 4]->character == u'-'
            && std::ranges::all_of(characters.subspan(index + 1, 3),
                                   [](const CTextCharacter* figure) { return IsDigit(*figure); }))
            characters[index]->character = u'〒';
}

// Lone figures in the cells of a table pass for one spaced-out word.
void PartCells(CRecognizerTextLine& line, int size)
{
    const auto isCellApart = [&](const CTextCharacter& left, const CTextCharacter& right) {
        return AreCellsApart(left, right, size);
    };
    for (auto word = line.words.begin(); word != line.words.end(); ++word) {
        CCharacters& characters = CharactersOf(*word);
        const auto last = std::ranges::adjacent_find(characters, isCellApart);
        if (last == characters.end())
            continue;
        // Copied before anything is cut off or changed, so that the rest inherits the properties
        // of the word, including whether a space follows it. The loop comes to the rest next and
        // parts it again if it has another wide gap.
        CRecognizerTextWord rest = *word;
        CharactersOf(rest).assign(last + 1, characters.end());
        characters.erase(last + 1, characters.end());
        SetSpaceAfter(*word, true);
        line.words.insert(std::next(word), std::move(rest));
    }
}

// The library closes up what stands near an ideograph, also where both sides are European, and knows no pitch there.
void SettleSpaces(CRecognizerTextLine& line, int size)
{
    const std::vector<CTextCharacter*> characters = ListCharacters(line);
    // The place of the first character of the next word in the list. This needs words that are not
    // empty and a list in the order of the words.
    int index = 0;
    for (CRecognizerTextWord& word : line.words) {
        CRecognizerTextWordVariant& left = word.variants.front();
        index += int(left.characters.size());
        if (index == std::ssize(characters))
            break;
        const CTextCharacter& last = *characters[index - 1];
        const CTextCharacter& first = *characters[index];
        // It brings white of its own.
        if (IsFullWidthBracket(last.character) || IsFullWidthBracket(first.character)
            || IsFullWidthMark(first.character))
            left.flags.Set(TextWordFlag::Continued);
        else if (AreCellsApart(last, first, size))
            left.flags.Clear(TextWordFlag::Continued);
        else if (IsFullWidthMark(last.character) || AreNeighbours(last, first, size))
            left.flags.Set(TextWordFlag::Continued);
        // What follows may overrule the decision above, but just between two ASCII characters.
        if (std::max(last.character, first.character) >= 0x80)
            continue;
        // Behind a comma or slash, or before a slash or bracket, a small gap already makes a
        // space. At a size of 40, a gap of 12 is enough there, while elsewhere it takes more than
        // 24. A smaller gap leaves the flag as it was.
        const bool isUsualPlace = IsAmong(last.character, u",/") || IsAmong(first.character, u"/(");
        // The mark may begin the next word or end this one, so both places are tried.
        const bool isInNumber = PartsNumber(characters, index) || PartsNumber(characters, index - 1);
        if (KeepsPitch(characters, index, size) || (isInNumber && 2 * (first.rect.left - last.rect.right) < size))
            left.flags.Set(TextWordFlag::Continued);
        else if (first.rect.left - last.rect.right > (isUsualPlace ? 0.23 : 0.6) * size)
            left.flags.Clear(TextWordFlag::Continued);
    }
}

CRect FindTallestSquare(const CRecognizerTextLine& line)
{
    // The tallest is taken because flat characters such as 一 say little about the size of a
    // square. The whole box is kept, as CMark needs its bottom too. It stays empty if the line has
    // no such character.
    CRect tallest;
    for (const CRecognizerTextWord& word : line.words) {
        for (const CTextCharacter& square : word.Best().characters)
            if ((IsIdeograph(square.character) || IsKana(square.character) || IsHangul(square.character))
                && square.rect.Height() > tallest.Height())
                tallest = square.rect;
    }
    return tallest;
}

} // namespace

bool RefineIdeographMarks(CRecognizerTextLine& line, bool isColumn)
{
    const CRect band = FindTallestSquare(line);
    if (band.IsEmpty()) {
        // Without a square there is no measure for sizes and gaps, so nothing else is attempted.
        // The result false tells the caller so.
        for (CTextCharacter* character : ListCharacters(line))
            character->character = Narrow(character->character);
        return false;
    }
    JoinCutCharacters(line, band.Height(), isColumn);
    PartCells(line, band.Height());
    // Must be listed after joining and parting, which erase and move characters and would leave
    // older pointers dangling.
    const std::vector<CTextCharacter*> characters = ListCharacters(line);
    // A single kana makes the whole line Japanese, which decides between forms such as ・ and ·, or
    // ― and —.
    const bool isJapanese = std::ranges::any_of(characters, IsKana, &CTextCharacter::character);
    TellLongDashes(characters, band.Height(), isJapanese);
    TellPostMarks(characters);
    RestoreCommas(characters, band.Height());
    // Stands beyond both ends of the line. CMark recognizes it by the character 0 and keeps a
    // reference to it.
    const CTextCharacter blank;
    // Goes from left to right and writes in place, so a mark sees the corrected character before
    // it but the one after it as yet uncorrected. Both halves of a long dash are skipped, as each
    // has the other beside it; otherwise they could turn into 一.
    for (size_t index = 0; index < characters.size(); ++index) {
        const CTextCharacter& before = index > 0 ? *characters[index - 1] : blank;
        const CTextCharacter& after = index + 1 < characters.size() ? *characters[index + 1] : blank;
        if (before.character != u'—' && after.character != u'—')
            characters[index]->character = CMark(before, *characters[index], after, band).GetForm(isColumn, isJapanese);
    }
    SettleSpaces(line, band.Height());
    return true;
}

void JoinBrokenKatakana(const CRecognizerTextLine& before, CRecognizerTextLine& line)
{
    // Expects the last word of the line before to have characters.
    if (before.words.empty() || line.words.empty()
        || !IsKatakana(before.words.back().Best().characters.back().character))
        return;
    // At the start of a line CMark sees no katakana before the bar and makes it 一. With "コンピュ"
    // above, "一タ" becomes "ータ". The kana behind it is required, since a real 一 may well begin a
    // line.
    const std::vector<CTextCharacter*> characters = ListCharacters(line);
    if (characters.size() > 1 && characters[0]->character == u'一' && IsKana(characters[1]->character))
        characters[0]->character = u'ー';
}

} // namespace Kestrel
