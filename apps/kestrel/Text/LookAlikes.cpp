/*
 * Measures the surer characters of a page once, in the constructor, and later judges doubtful ones
 * against those measures. Each sample is filed under the character it stands for, and its usual
 * shape, height and width go into looks_, which the three const queries read. They compare shapes
 * first where the page has a clear one, then size or proportions, and give no answer where the
 * measures do not part the candidates.
 */
#include "Text/LookAlikes.h"

#include "Layout/Median.h"

namespace Kestrel {

// Only a figure has another behind it, unlike a letter, and only a letter stands in a known word.
CLookAlikes::CLookAlikes(std::span<CPageBlock> blocks)
{
    // The pointers lead into the blocks and last only for this constructor; looks_ keeps plain
    // numbers, so later changes to the text do not touch it.
    std::map<char16_t, std::vector<const CTextCharacter*>> samples;
    for (CRecognizerTextLine& line : LinesOf(blocks))
        for (CRecognizerTextWord& word : line.words) {
            const CCharacters& characters = CharactersOf(word);
            const bool isKnown = word.Best().flags.Has(TextWordFlag::InDictionary) && word.Best().coreLength > 2;
            for (size_t index = 0; index < characters.size(); ++index) {
                const CTextCharacter& sign = characters[index];
                const bool isFigure = index + 1 < characters.size() && IsDigit(characters[index + 1]);
                if (isFigure ? IsAmong(sign.character, u"10") : isKnown && IsAmong(sign.character, u"IlO"))
                    samples[sign.character].push_back(&sign);
                if (!isFigure && isKnown && IsAmong(sign.character, u"EFHIKLMNPRThkl"))
                    samples[IsSmallLetter(sign) ? u'h' : u'H'].push_back(&sign);
            }
        }
    for (const auto& [character, signs] : samples) {
        std::map<int, size_t> shapes;
        for (const CTextCharacter* sign : signs)
            ++shapes[sign->grapheme];
        const auto usual = std::ranges::max_element(shapes, {}, &std::pair<const int, size_t>::second);
        // A shape is usual from four fifths of the samples: 8 of 10 will do, 7 of 10 will not.
        // Characters without samples keep their zeros, so at() finds all seven keys.
        looks_[character] = {
            .count = signs.size(),
            .shape = 5 * usual->second < 4 * signs.size() ? std::nullopt : std::optional(usual->first),
            .height = Median(signs, [](const CTextCharacter* sign) { return sign->rect.Height(); }),
            .width = Median(signs, [](const CTextCharacter* sign) { return sign->rect.Width(); }),
        };
    }
}

std::optional<char16_t> CLookAlikes::TellStick(const CTextCharacter& sign) const
{
    constexpr size_t EnoughOnes = 3;
    const CLook &one = looks_.at(u'1'), &capital = looks_.at(u'I'), &small = looks_.at(u'l');
    if (one.count < EnoughOnes || !one.shape || sign.grapheme < 0)
        return std::nullopt;
    if (sign.grapheme == one.shape)
        return u'1';
    const int height = sign.rect.Height();
    // With ones 30 high, heights from 27 to 36 pass.
    if (10 * height < 9 * one.height || 5 * height > 6 * one.height)
        return std::nullopt; // of another size, or broken
    if (capital.shape && small.shape && capital.shape != small.shape
        && (sign.grapheme == capital.shape || sign.grapheme == small.shape))
        return sign.grapheme == capital.shape ? u'I' : u'l';
    const int capitalHeight = looks_.at(u'H').height;
    const int smallHeight = looks_.at(u'h').height;
    if (capitalHeight == 0 || smallHeight <= capitalHeight)
        return u'|';
    return height >= smallHeight ? u'l' : height <= capitalHeight && smallHeight > capitalHeight + 1 ? u'I' : u'|';
}

bool CLookAlikes::IsPlainStick(const CTextCharacter& sign) const
{
    // Below three fifths: beside ones 10 wide, 5 is slim and 6 is not. Without sampled ones the
    // width is 0 and nothing passes.
    return 5 * sign.rect.Width() < 3 * looks_.at(u'1').width;
}

std::optional<char16_t> CLookAlikes::TellRing(const CTextCharacter& sign) const
{
    constexpr double LeastDifference = 1.1;
    const CLook &zero = looks_.at(u'0'), &letter = looks_.at(u'O');
    if (zero.width == 0 || letter.width == 0 || sign.rect.IsEmpty())
        return std::nullopt;
    if (zero.shape && letter.shape && zero.shape != letter.shape)
        return sign.grapheme == zero.shape ? u'0' : u'O'; // with a dot or a stroke
    const double widthOfZero = double(zero.width) / zero.height;
    const double widthOfLetter = double(letter.width) / letter.height;
    // Compares with the middle of both proportions, doubled instead of halved. With a zero of 20
    // by 30 and an O of 27 by 30, a ring of 22 by 30 gives 1.47 against 1.57, a zero.
    const bool isZero = 2.0 * sign.rect.Width() / sign.rect.Height() < widthOfZero + widthOfLetter;
    const int usualHeight = (isZero ? zero : letter).height;
    if (widthOfLetter < LeastDifference * widthOfZero || 10 * std::abs(sign.rect.Height() - usualHeight) > usualHeight)
        return std::nullopt; // alike, of another size, or a small o
    return isZero ? u'0' : u'O';
}

} // namespace Kestrel
