/*
 * Reads doubtful stretches of European text in blocks of ideographs again with other parameters,
 * and takes over what the second reading does better. For each block it measures how tall letters
 * stand, gathers runs of characters that are European or stand like it, and makes a line of a new
 * block from each run with a doubtful character. All new blocks are read in one call. Both
 * readings are then matched by the place of their ink, and the changes are kept under the
 * addresses of the old characters. So the layout's characters must stay where they are until the
 * changes are applied at the end.
 */
#include "Text/Cjk/EuropeanRuns.h"

#include "Text/TextParts.h"

#include <cmath>
#include <map>
#include <utility>

namespace Kestrel {

namespace {

// Of the 55 that a perfect character gets.
constexpr int SureQuality = 50;
// A single new character below this makes IsBetter refuse its whole match.
constexpr int MinNewQuality = 38;

bool IsEuropean(const CTextCharacter& character)
{
    return character.character > u' ' && character.character < 0x80;
}

bool IsTall(const CTextCharacter& character)
{
    // Letters that hang below the line or do not reach full height would distort the medians of
    // MeasureLetters.
    return IsDigit(character) || IsAmong(character.character, u"ABCDEFGHIKLMNPRSTUVWXYZbdfhkl");
}

// How European letters stand beside the ideographs, in heights of those.
struct CLetterMeasure {
    double tall = 0;
    double rise = 0; // of their feet above those of the ideographs
};

// Takes medians over the whole block, so a few misread letters do little harm. In a line with a
// size of 30, a letter 24 high whose feet are 3 above the base line counts as 0.8 and 0.1. With
// fewer than three tall letters there is no measure, and the block is left as it is.
std::optional<CLetterMeasure> MeasureLetters(CPageBlock& block)
{
    constexpr size_t MinLetters = 3;
    std::vector<double> tall;
    std::vector<double> rises;
    for (size_t index = 0; index < block.text.lines.size(); ++index) {
        const CBlockLine& line = block.lines[index];
        const double size = line.XHeight();
        for (const CTextCharacter* letter : ListCharacters(block.text.lines[index])) {
            if (IsTall(*letter)) {
                tall.push_back(letter->rect.Height() / size);
                rises.push_back((line.baseLine - letter->rect.bottom) / size);
            }
        }
    }
    if (tall.size() < MinLetters)
        return std::nullopt;
    return CLetterMeasure{ Median(tall), Median(rises) };
}

double Tolerance(const CBlockLine& line)
{
    // The floor of 1.5 holds up to a size of 25; at 50 the tolerance is 3.
    return std::max(1.5, 0.06 * line.XHeight());
}

bool StandsLikeFigure(const CTextCharacter& character, const CBlockLine& line, const CLetterMeasure& measure)
{
    const double size = line.XHeight();
    // With a measure of 0.8 and 0.1, a size of 30 and a base line at 100, the bottom must be
    // within 1.8 of 97 and the height within 1.8 of 24. A character of sure quality fails at once,
    // so well-read ideographs are not drawn into a run by their shape.
    return character.quality < SureQuality
           && std::abs(character.rect.bottom - (line.baseLine - measure.rise * size)) <= Tolerance(line)
           && std::abs(character.rect.Height() - measure.tall * size) <= Tolerance(line);
}

// Each of them is as high as the other figures, and white parts them.
bool MayBeFigures(const CTextCharacter& character, const CStraightBlock& ink, const CBlockLine& line,
                  const CLetterMeasure& measure)
{
    if (!StandsLikeFigure(character, line, measure))
        return false;
    std::vector<CBlob> pieces = FindBlobs(ink.CutOut(character.rect));
    // The loop below compares a piece with the last stack only, which needs them in order from the
    // left. Pieces that overlap sideways, such as the bars of 二, end up in one stack.
    std::ranges::sort(pieces, {}, [](const CBlob& piece) { return piece.box.left; });
    std::vector<CRect> stacks;
    for (const CBlob& piece : pieces)
        (stacks.empty() || piece.box.left >= stacks.back().right ? stacks.emplace_back() : stacks.back()) |= piece.box;
    // One stack is a single character, and a low one is no figure.
    return stacks.size() > 1 && std::ranges::all_of(stacks, [&](const CRect& stack) {
               return stack.Height() >= measure.tall * line.XHeight() - Tolerance(line);
           });
}

// As in A4, with a space before it. The sign before a postcode stands there too.
bool BeginsWord(std::span<CTextCharacter* const> characters, int place, const CBlockLine& line,
                const CLetterMeasure& measure)
{
    const CTextCharacter& character = *characters[place];
    const double space = 0.25 * line.XHeight();
    // The character must be close to the European one behind it and apart from whatever is before
    // it: with a size of 30, less than 7.5 on the right and more than that on the left.
    return StandsLikeFigure(character, line, measure) && !IsAmong(character.character, u"〒干千")
           && place + 1 < std::ssize(characters) && IsEuropean(*characters[place + 1])
           && GapBetween(character, *characters[place + 1]) < space
           && (place == 0 || GapBetween(*characters[place - 1], character) > space);
}

// As in NT$.
bool StandsBeforeDollar(std::span<CTextCharacter* const> characters, int place)
{
    // Looks at most two places ahead, so both the N and the T are found. The gap is measured
    // across a letter between them, hence the generous limit.
    const auto dollar = std::ranges::find(characters.subspan(place), u'$', &CTextCharacter::character);
    return dollar != characters.end() && dollar - characters.begin() <= place + 2
           && GapBetween(*characters[place], **dollar) < 2 * characters[place]->rect.Height();
}

bool IsDoubtful(const CTextCharacter& character)
{
    // The listed signs are doubtful however good their quality is. One doubtful character is
    // enough to have its whole run read again.
    return character.quality < SureQuality || !IsEuropean(character)
           || IsAmong(character.character, u"!]|[\\\"'*#^/IlO");
}

// A line of the same image that holds no more than these characters.
CBlockLine CutOut(CBlockLine line, std::span<CTextCharacter* const> characters, int first, int last,
                  const CLetterMeasure& measure)
{
    constexpr int Margin = 8;
    constexpr double Smallness = 0.73; // of the small letters, in heights of the tall ones
    const double size = line.XHeight();
    line.baseLine -= int(std::lround(measure.rise * size));
    // For a size of 30 and a measure of 0.8 and 0.1, a base line at 100 moves to 97 and the mean
    // line comes to 79. It stays at least 1 above the base line.
    line.meanLine = line.baseLine - std::max(1, int(std::lround(Smallness * measure.tall * size)));
    line.isBounded = line.isClosed = true;
    const CRect& begin = characters[first]->rect;
    const CRect& end = characters[last]->rect;
    line.leftLimit = std::max(0, begin.left - Margin);
    line.rightLimit = end.right + Margin;
    // The margin may not reach past the middle of the white before a neighbour, or its ink would
    // be read too. With a neighbour that ends at 100 and a run that begins at 105, the limit is
    // 103 rather than 97.
    if (first > 0)
        line.leftLimit = std::max(line.leftLimit, (characters[first - 1]->rect.right + begin.left + 1) / 2);
    if (last + 1 < std::ssize(characters))
        line.rightLimit = std::min(line.rightLimit, (end.right + characters[last + 1]->rect.left) / 2);
    // Neighbours that overlap the run could push the limits past each other.
    line.rightLimit = std::max(line.rightLimit, line.leftLimit + 1);
    return line;
}

// What both readings make of the same ink.
struct CRivals {
    std::vector<CTextCharacter*> old{};
    std::vector<CTextCharacter*> now{};
    // The furthest edge of either reading so far, which decides whether the next character still
    // belongs here.
    int right = 0;
};

std::vector<CRivals> MatchReadings(std::span<CTextCharacter* const> old, std::span<CTextCharacter* const> now)
{
    std::vector<std::pair<CTextCharacter*, bool>> all;
    for (CTextCharacter* const character : old)
        all.emplace_back(character, false);
    for (CTextCharacter* const character : now)
        all.emplace_back(character, true);
    std::ranges::stable_sort(all, {}, [](const auto& item) { return item.first->rect.left; });
    std::vector<CRivals> matches;
    for (const auto& [character, isNew] : all) {
        const CRect& rect = character->rect;
        // A character joins the match if at least a third of its width lies within it. If the
        // match reaches to 130, one that is 30 wide joins from 120 but not from 121. An old
        // ideograph from 100 to 130 thus takes in two new figures, at 100 to 113 and 117 to 130.
        if (matches.empty() || 3 * (matches.back().right - rect.left) < rect.Width())
            matches.emplace_back();
        CRivals& match = matches.back();
        (isNew ? match.now : match.old).push_back(character);
        match.right = std::max(match.right, rect.right);
    }
    return matches;
}

// A mark gives way to a letter or a figure, and one character to two figures, but no letter to another.
bool IsBetter(const CRivals& match)
{
    const auto isFigureOrSign = [](const CTextCharacter* character) {
        return (IsAsciiAlphanumeric(*character) || character->character == u'%') && character->quality >= MinNewQuality;
    };
    // Ink that only one reading has found changes nothing.
    if (match.old.empty() || match.now.empty() || !std::ranges::all_of(match.now, isFigureOrSign))
        return false;
    const bool areDigits = std::ranges::all_of(match.now, [](const CTextCharacter* now) { return IsDigit(*now); });
    const CTextCharacter& old = *match.old.front();
    // An old figure gives way only to two figures, an old letter to figures in general, and both
    // only if the first new one has the better quality.
    if (IsAsciiAlphanumeric(old))
        return match.old.size() == 1 && areDigits && (match.now.size() == 2 || !IsDigit(old))
               && old.quality < match.now.front()->quality;
    // Plain marks stay as they were read, unless the new reading begins with a percent sign.
    return match.now.front()->character == u'%' || !IsAmong(old.character, u".,:;-()/°。@");
}

// What comes in place of a character.
using CChanges = std::map<const CTextCharacter*, std::vector<CTextCharacter>>;

CChanges FindChanges(std::span<CTextCharacter* const> old, std::span<CTextCharacter* const> now)
{
    CChanges changes;
    const auto isFigureOrMark = [](const CTextCharacter* character) {
        return !IsAsciiAlphanumeric(*character) || IsFigure(ToFigure(character->character));
    };
    // Judged over the whole new line, not over one match: a letter becomes a figure only where all
    // the others could be figures too.
    const bool isNumber = std::ranges::all_of(now, isFigureOrMark);
    for (const CRivals& match : MatchReadings(old, now)) {
        if (!IsBetter(match))
            continue;
        std::vector<CTextCharacter> better;
        for (const CTextCharacter* character : match.now) {
            better.push_back(*character);
            if (isNumber)
                better.back().character = ToFigure(character->character);
        }
        // The first old character takes all the new ones and the rest get an empty list, which
        // deletes them. Two halves read anew as one figure leave just that figure.
        for (const CTextCharacter* character : match.old)
            changes[character] = std::exchange(better, {});
    }
    return changes;
}

void Change(CRecognizerTextLine& line, const CChanges& changes)
{
    for (CRecognizerTextWord& word : line.words) {
        // Built apart, because the lookup goes by address and an insertion in place would move the
        // characters still to come.
        std::vector<CTextCharacter> characters;
        for (CTextCharacter& character : CharactersOf(word))
            if (const auto change = changes.find(&character); change != changes.end())
                characters.insert(characters.end(), change->second.begin(), change->second.end());
            else
                characters.push_back(std::move(character));
        CharactersOf(word) = std::move(characters);
    }
    // Other rules take the first or last character of a word without asking whether there is one.
    line.words.remove_if([](const CRecognizerTextWord& word) { return word.Best().characters.empty(); });
}

using CRun = std::vector<CTextCharacter*>;

// Finds the doubtful runs of a block, and makes each of them a line of the European one.
std::vector<CRun> CutOutRuns(CPageBlock& block, const CStraightBlock& ink, const CLetterMeasure& measure,
                             CPageBlock& european)
{
    std::vector<CRun> runs;
    for (size_t index = 0; index < block.text.lines.size(); ++index) {
        const CBlockLine& line = block.lines[index];
        const std::vector<CTextCharacter*> characters = ListCharacters(block.text.lines[index]);
        const auto belongs = [&](int place) {
            const CTextCharacter& character = *characters[place];
            return IsEuropean(character) || MayBeFigures(character, ink, line, measure)
                   || BeginsWord(characters, place, line, measure) || StandsBeforeDollar(characters, place);
        };
        const int count = int(characters.size());
        // A run goes on while the next character belongs and the gap to it is smaller than the
        // line's size. One that does not belong is stepped over.
        for (int first = 0, last = 0; first < count; first = last + 1) {
            last = first;
            if (!belongs(first))
                continue;
            while (last + 1 < count && GapBetween(*characters[last], *characters[last + 1]) < line.XHeight()
                   && belongs(last + 1))
                ++last;
            CRun run(characters.begin() + first, characters.begin() + last + 1);
            if (std::ranges::any_of(run, [](const CTextCharacter* character) { return IsDoubtful(*character); })) {
                // The line and its run are added together, so that both have the same index when
                // the results come back.
                european.lines.push_back(CutOut(line, characters, first, last, measure));
                runs.push_back(std::move(run));
            }
        }
    }
    return runs;
}

} // namespace

void MendEuropeanRuns(CPageLayout& layout, int europeanParamsId,
                      const std::function<void(std::span<CPageBlock>)>& recognize)
{
    std::vector<CPageBlock> blocks;
    std::vector<std::vector<CRun>> runs; // for each line of each of those blocks
    for (size_t index = 0; index < layout.Blocks().size(); ++index) {
        CPageBlock& block = layout.Blocks()[index];
        const std::optional<CLetterMeasure> measure = MeasureLetters(block);
        // Vertical blocks and those already read with the European parameters are passed over.
        if (!measure || block.paramsId == europeanParamsId || block.flags.Has(BlockFlag::Vertical))
            continue;
        CPageBlock european{ .image = block.image, .area = block.area, .paramsId = europeanParamsId };
        if (std::vector<CRun> found = CutOutRuns(block, layout.Ink(index), *measure, european); !found.empty()) {
            runs.push_back(std::move(found));
            blocks.push_back(std::move(european));
        }
    }
    // Fills in the text of the blocks. Its lines must come in the order of those handed over,
    // since they are paired with the runs by index.
    recognize(blocks);
    // No character is in two runs, so merging loses nothing. Everything is collected before the
    // first line changes, for a change gives the words new storage and the keys would no longer
    // match.
    CChanges changes;
    for (size_t block = 0; block < blocks.size(); ++block)
        for (size_t line = 0; line < blocks[block].text.lines.size(); ++line)
            changes.merge(FindChanges(runs[block][line], ListCharacters(blocks[block].text.lines[line])));
    for (CRecognizerTextLine& line : LinesOf(layout.Blocks()))
        Change(line, changes);
}

} // namespace Kestrel
