/*
 * Corrects the separators and euro signs of amounts by looking at their surroundings. The
 * functions work on pointers to the characters of the lines, so an assignment through them changes
 * the page itself. Lost commas are restored within a single number, whereas prices are first
 * gathered over all blocks and then settled by a vote within each currency.
 */
#include "Output/Amounts.h"

#include <algorithm>
#include <map>

namespace Kestrel {
namespace {

// A 0 of the pattern stands for any figure.
bool Matches(const CTextCharacter* sign, char16_t part)
{
    // Compares a character on the left with a pattern on the right, the order in which the
    // searches below pass them.
    return part == u'0' ? IsDigit(*sign) : sign->character == part;
}

// The mark before two cents, and the character behind them if there is one nearby.
struct CPrice {
    // Both pointers lead into the line and hold only while its characters stay in place. The next
    // one is null at the end of the line or before a wide gap; a currency of 0 means that no sign
    // was found.
    CTextCharacter* mark = nullptr;
    CTextCharacter* next = nullptr;
    char16_t currency = 0;
    bool isSure = false;
};

std::vector<CPrice> FindPrices(CRecognizerTextLine& line)
{
    constexpr size_t Cents = 2;
    const std::vector<CTextCharacter*> characters = ListCharacters(line);
    const int farApart = 2 * GetXHeight(line);
    std::vector<CPrice> prices;
    // Starts at 1 and stops two short of the end, so that the figure before the mark and the two
    // behind it exist.
    for (size_t mark = 1; mark + Cents < characters.size(); ++mark) {
        const size_t last = mark + Cents;
        if (!IsAmong(characters[mark]->character, u".,") || !IsDigit(*characters[mark - 1])
            || !IsDigit(*characters[mark + 1]) || !IsDigit(*characters[last]))
            continue;
        const bool isAtEnd =
            last + 1 == characters.size() || GapBetween(*characters[last], *characters[last + 1]) > farApart;
        CTextCharacter* const next = isAtEnd ? nullptr : characters[last + 1];
        // A third figure or another separator means that these are not cents: "1.234" gives no
        // price, and "12.34.56" gives one only at its second point.
        if (next != nullptr && (IsDigit(*next) || IsAmong(next->character, u".,")))
            continue;
        // In "1,234.56" the comma vouches for the point.
        bool isSure = false;
        // Walks back to the start of the number. A separator of the other kind on the way makes
        // the mark sure; "1.234.56" has only points and stays unsure.
        size_t first = mark - 1;
        while (first > 0 && (IsDigit(*characters[first - 1]) || IsAmong(characters[first - 1]->character, u".,"))) {
            --first;
            isSure |= !IsDigit(*characters[first]) && characters[first]->character != characters[mark]->character;
        }
        // A sign behind the price goes before one in front of it.
        char16_t currency = 0;
        if (next != nullptr && IsCurrencySign(next->character))
            currency = next->character;
        else if (first > 0 && IsCurrencySign(characters[first - 1]->character))
            currency = characters[first - 1]->character;
        prices.push_back({ characters[mark], next, currency, isSure });
    }
    return prices;
}

// The letter, which may have taken the script of its line, must stand alone, or else it begins a word.
bool MayBeEuroSign(const CRecognizerTextLine& line, const CTextCharacter& sign)
{
    // Compares addresses, so the sign must be the very object in the line and not a copy.
    return IsAmong(sign.character, u"CEСЕΕ")
           && std::ranges::any_of(
               line.words,
               [&](const CRecognizerTextWord& word) {
                   return word.Best().characters.size() == 1 && &word.Best().characters.front() == &sign;
               });
}

} // namespace

bool HasAmountWithComma(std::span<CPageBlock> blocks)
{
    // The pattern may match inside a longer number: in "12,345.67" it is found from the 2 on.
    constexpr std::u16string_view Amount = u"0,000.00";
    return std::ranges::any_of(blocks, [&](CPageBlock& block) {
        return std::ranges::any_of(block.text.lines, [&](CRecognizerTextLine& line) {
            const std::vector<CTextCharacter*> characters = ListCharacters(line);
            return !std::ranges::search(characters, Amount, Matches).empty();
        });
    });
}

void RestoreCommas(std::span<CTextCharacter* const> characters, int size)
{
    constexpr std::u16string_view Amount = u"0.000.00";
    // In "1.234.56" the seventh character from the end is the first point, at index 1 of 8; in
    // "12.345.67" it is at index 2 of 9.
    constexpr size_t CommaFromEnd = 7;
    const auto isPoint = [](const CTextCharacter* sign) { return sign->character == u'.'; };
    const auto isFigure = [](const CTextCharacter* sign) { return IsDigit(*sign); };
    // A number ends between two neighbours if either is neither figure nor point, or if the gap is
    // wider than half the size.
    const auto endsNumber = [&](const CTextCharacter* left, const CTextCharacter* right) {
        return !(isFigure(left) || isPoint(left)) || !(isFigure(right) || isPoint(right))
               || 2 * GapBetween(*left, *right) > size;
    };
    for (auto next = characters.begin(); next != characters.end();) {
        // Without the full stop behind it or the leader before it.
        const auto first = std::find_if_not(next, characters.end(), isPoint);
        // Gives the last character of the number, so the next round starts one behind it. A lone
        // letter makes a run of its own, which the checks below pass over.
        const auto last = std::adjacent_find(first, characters.end(), endsNumber);
        next = last == characters.end() ? last : std::next(last);
        std::span<CTextCharacter* const> number(first, next);
        while (!number.empty() && isPoint(number.back()))
            number = number.first(number.size() - 1);
        if (number.size() >= Amount.size() && std::ranges::equal(number.last(Amount.size()), Amount, Matches)
            && std::ranges::all_of(number.first(number.size() - Amount.size()), isFigure))
            number[number.size() - CommaFromEnd]->character = u',';
    }
}

void SettlePrices(std::span<CPageBlock> blocks)
{
    constexpr int EnoughPrices = 3;
    // Commas lose their tails, but points hardly grow any.
    constexpr int MostPointsForComma = 3;
    // Holds only the marks that are in doubt; sure ones neither vote nor get changed.
    std::map<char16_t, std::vector<CTextCharacter*>> marksByCurrency;
    std::vector<CTextCharacter*> letters;
    bool hasEuroSign = false;
    for (CPageBlock& block : blocks) {
        for (CRecognizerTextLine& line : block.text.lines) {
            if (line.words.empty())
                continue;
            for (const CPrice& price : FindPrices(line)) {
                const bool isLetter = price.next != nullptr && MayBeEuroSign(line, *price.next);
                if (isLetter)
                    letters.push_back(price.next);
                if ((isLetter || price.currency != 0) && !price.isSure)
                    marksByCurrency[isLetter ? u'€' : price.currency].push_back(price.mark);
                hasEuroSign |= price.next != nullptr && price.next->character == u'€';
            }
        }
    }
    // Letters become euro signs only if a € was read behind at least one price in these blocks.
    if (!hasEuroSign)
        letters.clear();
    for (CTextCharacter* letter : letters)
        letter->character = u'€';
    for (const auto& [currency, marks] : marksByCurrency) {
        const auto commas = std::ranges::count(marks, u',', &CTextCharacter::character);
        // One comma outweighs up to three points: 1 against 3 makes all commas, 1 against 4 all
        // points. Without a comma the points stay.
        const bool hasCommas = std::ssize(marks) - commas <= MostPointsForComma * commas;
        if (std::ssize(marks) >= EnoughPrices)
            for (CTextCharacter* mark : marks)
                mark->character = hasCommas ? u',' : u'.';
    }
}

} // namespace Kestrel
