/*
 * Takes out the space after a word that ends in a point when the next word carries on an amount or
 * an address and the white between them is narrower than the line's own spaces suggest. The list
 * must hold at least one word, and each word a character.
 */
#include "Output/Points.h"

#include <algorithm>
#include <limits>

namespace Kestrel {
namespace {

std::u16string TextOf(const CRecognizerTextWord& word)
{
    std::u16string text;
    for (const CTextCharacter& character : word.Best().characters)
        text += character.character;
    return text;
}

int GapAfter(CWords::const_iterator word)
{
    return std::next(word)->Best().Rect().left - word->Best().Rect().right;
}

// The widest white that can belong to a point: a true space is wider. Without one there is nothing to mistake it for.
double FindWidestGap(const CWords& words)
{
    // Gaps after a point are left out, being the ones in question. Spaces of 20, 22 and 30 give a
    // limit of 15.4.
    std::vector<int> spaces;
    for (auto word = words.begin(); std::next(word) != words.end(); ++word)
        if (!word->Best().flags.Has(TextWordFlag::Continued) && word->Best().characters.back().character != u'.')
            spaces.push_back(GapAfter(word));
    return spaces.empty() ? std::numeric_limits<double>::max() : 0.7 * Median(spaces);
}

bool IsAmount(std::u16string_view whole, std::u16string_view cents)
{
    // The last sign of the first part is not looked at here; the caller checks that it is a point.
    const auto isDigit = [](char16_t sign) { return sign >= u'0' && sign <= u'9'; };
    return whole.size() > 1 && std::ranges::all_of(whole.substr(0, whole.size() - 1), isDigit) && cents.size() == 2
           && std::ranges::all_of(cents, isDigit);
}

} // namespace

void CloseUpPoints(CWords& words)
{
    const double widest = FindWidestGap(words);
    bool isInAddress = false; // of the web or of mail
    for (auto word = words.begin(); std::next(word) != words.end(); ++word) {
        const std::u16string left = TextOf(*word), right = TextOf(*std::next(word));
        isInAddress |= left.starts_with(u"www") || left.find(u'@') != left.npos;
        // Parts of one word have no space to remove, and they leave the address open.
        if (word->Best().flags.Has(TextWordFlag::Continued))
            continue;
        const bool goesOn = (isInAddress && right.front() >= u'a' && right.front() <= u'z') || IsAmount(left, right);
        if (left.back() == u'.' && goesOn && GapAfter(word) < widest)
            SetSpaceAfter(*word, false);
        else
            isInAddress = false;
    }
}

} // namespace Kestrel
