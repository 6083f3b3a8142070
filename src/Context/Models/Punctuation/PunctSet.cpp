/*
 * Keeps punctuation patterns in one string per length, so that a stretch of letters is compared
 * only with patterns of its own length. The methods that add all end in Add, which drops
 * duplicates. The finding methods walk a string from its end and so meet the latest pattern first;
 * they return views into the set, which hold only until it is changed or destroyed.
 */
#include "Context/Models/Punctuation/PunctSet.h"

#include "Context/Models/LetterMatching.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Platform/Vsk/Strings.h"

namespace Kestrel {

namespace {

constexpr char16_t Bullet = u'•';

// Italic parentheses are easily taken for slashes.
bool CanSpellWithSlashes(std::span<const CLetter> letters, std::u16string_view pattern)
{
    return std::ranges::equal(
        pattern, letters,
        [](char16_t c, const CLetter& letter) { return letter.Offers(c == u'(' || c == u')' ? u'/' : c); });
}

} // namespace

void CPunctSet::Add(std::u16string_view pattern)
{
    // Index 0 stays empty, so FindPattern finds nothing for an empty stretch.
    VSK_ASSERT(!pattern.empty());
    // A pattern of 3 characters needs index 3, hence a size of 4.
    if (byLength_.size() <= pattern.size())
        byLength_.resize(pattern.size() + 1);
    std::u16string& patterns = byLength_[pattern.size()];
    // A pattern that is already there keeps its place, so adding it again does not raise its rank.
    for (size_t start = 0; start < patterns.size(); start += pattern.size())
        if (std::u16string_view(patterns).substr(start, pattern.size()) == pattern)
            return;
    patterns += pattern;
}

void CPunctSet::AddPatterns(std::u16string_view patterns)
{
    for (const std::u16string_view pattern : Vsk::Split(patterns)) {
        if (pattern.find(Bullet) == pattern.npos) {
            Add(pattern);
            continue;
        }
        // Within one copy all bullets become the same character; mixed pairs do not arise.
        for (const char16_t bullet : BulletCharacters()) {
            std::u16string copy(pattern);
            std::ranges::replace(copy, Bullet, bullet);
            Add(copy);
        }
    }
}

void CPunctSet::AddAll(const CPunctSet& other)
{
    for (size_t length = 1; length < other.byLength_.size(); ++length)
        for (std::u16string_view rest = other.byLength_[length]; !rest.empty(); rest.remove_suffix(length))
            Add(rest.substr(rest.size() - length));
}

Vsk::CUnicodeSet CPunctSet::GetCharacters() const
{
    Vsk::CUnicodeSet characters;
    for (const std::u16string& patterns : byLength_)
        characters.Add(patterns);
    return characters;
}

std::optional<std::u16string_view> CPunctSet::FindPattern(const CContextVariant& variant, int from, int to,
                                                          bool slashForParentheses) const
{
    VSK_ASSERT(0 <= from && from <= to && to <= variant.LetterCount());
    const std::span<const CLetter> letters = variant.Letters(from, to);
    if (letters.size() >= byLength_.size())
        return std::nullopt;
    for (std::u16string_view rest = byLength_[letters.size()]; !rest.empty(); rest.remove_suffix(letters.size())) {
        const std::u16string_view pattern = rest.substr(rest.size() - letters.size());
        // Letters that offer only "/?/" can match "(?)", and the pattern comes back with its
        // parentheses.
        if (CanStartWith(letters, pattern) || (slashForParentheses && CanSpellWithSlashes(letters, pattern)))
            return pattern;
    }
    return std::nullopt;
}

std::optional<std::u16string_view> CPunctSet::FindLongestPattern(const CContextVariant& variant, int from, int to) const
{
    // With patterns of up to 3 characters and 6 letters to look at, the first length tried is 3.
    // An empty set gives -1 and the loop does not run; without the cast, 0 - 1 would wrap round.
    for (int length = std::min(to - from, static_cast<int>(byLength_.size()) - 1); length > 0; --length)
        if (const auto pattern = FindPattern(variant, from, from + length))
            return pattern;
    return std::nullopt;
}

} // namespace Kestrel
