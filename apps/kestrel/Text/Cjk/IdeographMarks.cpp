#include "Text/Cjk/CjkRules.h"

#include "Text/TypographyRules.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

namespace Kestrel {
namespace {

// The European form of a mark that fills a square.
char16_t Narrow(char16_t character)
{
    return character >= u'！' && character <= u'～' ? character - u'！' + u'!' : character;
}

// Rare ideographs, which beside a kana are the kana that looks like them, but for the word 光芒.
constexpr std::pair<char16_t, char16_t> KanaTwins[] = { { u'芒', u'さ' }, { u'卜', u'ト' } };

// What the first letter of a European word is read as.
constexpr std::pair<char16_t, char16_t> InitialTwins[] = { { u'巳', u'B' }, { u'」', u'J' } };

// A character with those beside it, which are blank at the ends of the line. Lengths are in ideographs.
class CMark {
public:
    CMark(const CTextCharacter& before, const CTextCharacter& mark, const CTextCharacter& after, const CRect& band)
        : before_(before), mark_(mark), after_(after), band_(band)
    {
    }

    // The first rule that applies decides, so the surer ones come first.
    char16_t GetForm(bool isColumn, bool isJapanese) const
    {
        const char16_t read = mark_.character;
        if (!isColumn && !isJapanese && JoinsHangul())
            return u'·';
        const bool isInNumber = IsDigit(before_) && IsDigit(after_);
        if ((IsHangul(before_.character) || isInNumber) && Narrow(read) != read)
            return Narrow(read);
        // The hyphen of an address or a telephone number; a dash is as wide as an ideograph.
        if (isInNumber && read == u'—' && ToSize(mark_.rect.Width()) < 0.6)
            return u'-';
        if (const std::optional<char16_t> letter = FindEuropeanTwin())
            return *letter;
        // What is higher than wide is no mouth.
        if (!isColumn && IsAmong(read, u"口ロ") && 10 * mark_.rect.Height() > 11 * mark_.rect.Width()
            && (IsDigit(before_) || IsAmong(before_.character, u"曜祝假月")))
            return u'日';
        if (!IsAmongKana() && !IsIdeograph(before_.character) && !IsIdeograph(after_.character)
            && !IsFullWidthMark(before_.character))
            return read;
        for (const auto& [ideograph, kana] : KanaTwins)
            if (read == ideograph && IsAmongKana() && before_.character != u'光')
                return kana;
        if (const std::optional<char16_t> dot = FindDot(isColumn, isJapanese))
            return *dot;
        if (const std::optional<char16_t> stroke = FindStroke(isColumn, isJapanese))
            return *stroke;
        return GetPunctuation(isJapanese);
    }

private:
    double ToSize(int length) const { return double(length) / band_.Height(); }
    double Level() const { return ToSize(2 * band_.bottom - mark_.rect.top - mark_.rect.bottom) / 2; }
    double WhiteBefore() const { return before_.character != 0 ? ToSize(GapBetween(before_, mark_)) : 1; }
    double WhiteAfter() const { return after_.character != 0 ? ToSize(GapBetween(mark_, after_)) : 1; }
    // Whether it has a whole square to itself, as European marks do not.
    bool HasSquare() const { return WhiteBefore() + ToSize(mark_.rect.Width()) + WhiteAfter() > 0.75; }
    bool HasTail() const { return 6 * mark_.rect.Height() > 7 * mark_.rect.Width(); }
    bool IsAmongKana() const { return IsKana(before_.character) || IsKana(after_.character); }

    // As in 시·군·구 or 3·1절, where the library knows no mark but a full stop.
    bool JoinsHangul() const
    {
        if (IsDigit(before_) && IsDigit(after_))
            return IsAmong(mark_.character, u".•") && IsMiddleDot();
        const bool goesOn = IsHangul(after_.character) || IsDigit(after_) || after_.character == 0;
        return IsAmong(mark_.character, u".•-,。°") && goesOn && IsMiddleDot()
               && (IsHangul(before_.character) || (IsDigit(before_) && IsHangul(after_.character)));
    }

    std::optional<char16_t> FindDot(bool isColumn, bool isJapanese) const
    {
        const char16_t read = mark_.character;
        if (isColumn && IsAmong(read, u"•·.") && IsNumeral(before_.character) && IsIdeograph(after_.character))
            return u'・';
        // A full stop in the middle of its square.
        if (read == u'°' && !IsNumeral(before_.character) && !IsDigit(before_))
            return u'。';
        if (!IsAmong(read, u"•·.-") || !IsMiddleDot())
            return std::nullopt;
        // Taiwan sets the comma in the middle of its square.
        return isJapanese ? u'・' : HasTail() ? u'，' : u'·';
    }

    // The mark of a long vowel or the ideograph for one.
    std::optional<char16_t> FindStroke(bool isColumn, bool isJapanese) const
    {
        const char16_t read = mark_.character;
        if (IsAmong(read, u"—-_I|") && IsKatakana(before_.character) && IsBar(ToSize(mark_.rect.Width())))
            return u'ー';
        // In a column, the mark of a long vowel runs down.
        const bool mayBeOne = IsAmong(read, isColumn ? u"ー—-_】" : u"—-_】") && IsStrokeOfOne(isColumn);
        return mayBeOne || (read == u'ー' && !isJapanese) ? std::optional(u'一') : std::nullopt;
    }

    char16_t GetPunctuation(bool isJapanese) const
    {
        const char16_t read = mark_.character;
        const bool followsIdeograph = IsIdeograph(before_.character);
        if (IsAmong(read, u"'’,") && followsIdeograph && Level() < 0.65 && HasSquare())
            return u'，';
        // Between ideographs, a full stop of the European kind is round and has no square to itself.
        if (read == u'.' && !isJapanese && (HasTail() || HasSquare()) && followsIdeograph
            && IsIdeograph(after_.character) && !IsNumeral(before_.character))
            return u'，';
        if (IsAmong(read, u"()") && before_.character != 0 && after_.character != 0 && HasSquare())
            return read - u'(' + u'（';
        if (read == u'"' && HasSquare())
            return WhiteAfter() < WhiteBefore() ? u'“' : u'”';
        return read;
    }

    // At the beginning of a European word, or within one.
    std::optional<char16_t> FindEuropeanTwin() const
    {
        constexpr double WidestLetterGap = 0.25;
        const bool beginsWord = IsAsciiLetter(after_) && WhiteAfter() < WidestLetterGap;
        if (mark_.character == u'〇' && (IsDigit(before_) || (IsDigit(after_) && !IsIdeograph(before_.character))))
            return u'0';
        for (const auto& [read, letter] : InitialTwins)
            if (mark_.character == read && beginsWord)
                return letter;
        const bool followsSmallLetter = IsSmallLetter(before_) && WhiteBefore() < WidestLetterGap;
        const bool goesOn = IsSmallLetter(after_) && WhiteAfter() < WidestLetterGap;
        if (followsSmallLetter && (mark_.character == u'I' || (mark_.character == u'1' && goesOn)))
            return u'l';
        return std::nullopt;
    }

    bool IsMiddleDot() const
    {
        const auto [shorter, longer] = std::minmax({ mark_.rect.Width(), mark_.rect.Height() });
        return before_.character != 0 && ToSize(longer) < 0.35 && 2 * longer < 3 * shorter
               && std::abs(Level() - 0.5) < 0.15 && WhiteBefore() < 0.7 && !IsAmong(after_.character, u"•·.…");
    }

    bool IsBar(double length) const
    {
        return length > 0.7 && length < 1.2 && ToSize(std::min(mark_.rect.Width(), mark_.rect.Height())) < 0.25;
    }

    // The library knows it only after another character of a line.
    bool IsStrokeOfOne(bool isColumn) const
    {
        const bool followsEuropean = before_.character > 0 && before_.character < 0x80;
        return isColumn ? IsBar(ToSize(mark_.rect.Height())) : IsBar(ToSize(mark_.rect.Width())) && !followsEuropean;
    }

    const CTextCharacter& before_;
    const CTextCharacter& mark_;
    const CTextCharacter& after_;
    CRect band_;
};

// The dash is two bars long, and thinner than the ideograph for one. Down a column they read as II. Chinese writes it
// with em dashes.
void TellLongDashes(std::span<CTextCharacter* const> characters, int size, bool isJapanese)
{
    const auto isBar = [&](const CTextCharacter* bar) {
        return bar->character == u'―' || (IsAmong(bar->character, u"一ー—I1|") && 7 * bar->rect.Height() < size);
    };
    for (size_t index = 1; index < characters.size(); ++index)
        if (isBar(characters[index - 1]) && isBar(characters[index])
            && (index < 2 || !IsAmong(characters[index - 2]->character, u"〇十第")))
            characters[index - 1]->character = characters[index]->character = isJapanese ? u'―' : u'—';
}

// Seven figures follow it, with a dash after the third.
void TellPostMarks(std::span<CTextCharacter* const> characters)
{
    for (size_t index = 0; index + 4 < characters.size(); ++index)
        if (IsAmong(characters[index]->character, u"干千") && characters[index + 4]->character == u'-'
            && std::ranges::all_of(characters.subspan(index + 1, 3),
                                   [](const CTextCharacter* figure) { return IsDigit(*figure); }))
            characters[index]->character = u'〒';
}

// A bracket that the line does not close is the letter of 维生素C, unless it is as slender as a bracket.
void TellLetterC(std::span<CTextCharacter* const> characters)
{
    const auto opening = std::ranges::find(characters, u'〔', &CTextCharacter::character);
    if (opening != characters.end() && std::ranges::count(characters, u'〕', &CTextCharacter::character) == 0
        && 2 * (*opening)->rect.Width() > (*opening)->rect.Height())
        (*opening)->character = u'C';
}

CRect FindTallestSquare(CRecognizerTextLine& line)
{
    CRect tallest;
    for (const CTextCharacter* square : ListCharacters(line))
        if ((IsIdeograph(square->character) || IsKana(square->character) || IsHangul(square->character))
            && square->rect.Height() > tallest.Height())
            tallest = square->rect;
    return tallest;
}

} // namespace

bool RefineCjkLine(CRecognizerTextLine& line, bool isColumn)
{
    const CRect band = FindTallestSquare(line);
    if (band.IsEmpty()) {
        for (CTextCharacter* character : ListCharacters(line))
            character->character = Narrow(character->character);
        return false;
    }
    // This changes which characters there are, so it comes before the rules that look at neighbours.
    JoinCutCharacters(line, band.Height(), isColumn);
    const std::vector<CTextCharacter*> characters = ListCharacters(line);
    const bool isJapanese = std::ranges::any_of(characters, IsKana, &CTextCharacter::character);
    TellLongDashes(characters, band.Height(), isJapanese);
    TellPostMarks(characters);
    TellLetterC(characters);
    RestoreCommas(characters, band.Height());
    const CTextCharacter blank;
    for (size_t index = 0; index < characters.size(); ++index) {
        const CTextCharacter& before = index > 0 ? *characters[index - 1] : blank;
        const CTextCharacter& after = index + 1 < characters.size() ? *characters[index + 1] : blank;
        if (before.character != u'—' && after.character != u'—')
            characters[index]->character = CMark(before, *characters[index], after, band).GetForm(isColumn, isJapanese);
    }
    SettleIdeographSpaces(line, band.Height());
    return true;
}

void JoinBrokenKatakana(const CRecognizerTextLine& before, CRecognizerTextLine& line)
{
    if (before.words.empty() || line.words.empty()
        || !IsKatakana(before.words.back().Best().characters.back().character))
        return;
    const std::vector<CTextCharacter*> characters = ListCharacters(line);
    if (characters.size() > 1 && characters[0]->character == u'一' && IsKana(characters[1]->character))
        characters[0]->character = u'ー';
}

} // namespace Kestrel
