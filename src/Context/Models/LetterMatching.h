// Matches runs of letters, each of which may still stand for several characters, against sets and strings.
#pragma once

#include "Context/Variants/ContextVariant.h"

#include <algorithm>
#include <span>
#include <string_view>

namespace Kestrel {

// The index of the first letter in [from, to) that offers the character, or one of the set; `to` when none does.
template <class Wanted>
int FindOffering(const CContextVariant& variant, int from, int to, const Wanted& wanted)
{
    while (from < to && !variant.letters[from].Offers(wanted))
        ++from;
    return std::min(from, to);
}

inline bool AllStandAt(std::span<const CLetter> letters, ScriptPosition position)
{
    return std::ranges::all_of(
        letters, [=](const CLetter& letter) { return letter.Position() == position; });
}

// Whether the first letters can be read as the text.
inline bool CanStartWith(std::span<const CLetter> letters, std::u16string_view text)
{
    return text.size() <= letters.size()
           && std::equal(
               text.begin(), text.end(), letters.begin(),
               [](char16_t c, const CLetter& letter) { return letter.Offers(c); });
}

// Makes the letters from `start` on stand for the text and nothing else.
inline void Write(CContextVariant& variant, int start, std::u16string_view text)
{
    for (const char16_t c : text)
        variant.letters[start++].alternatives.assign(1, c);
}

// These return false when a letter is left without alternatives.
inline bool Keep(CLetter& letter, const Vsk::CUnicodeSet& set)
{
    letter.RestrictTo(set);
    return !letter.alternatives.empty();
}

inline bool Keep(std::span<CLetter> letters, const Vsk::CUnicodeSet& set)
{
    return std::ranges::all_of(
        letters, [&](CLetter& letter) { return Keep(letter, set); });
}

inline bool Drop(CLetter& letter, const Vsk::CUnicodeSet& set)
{
    letter.Remove(set);
    return !letter.alternatives.empty();
}

inline bool Drop(CLetter& letter, char16_t c)
{
    std::erase(letter.alternatives, c);
    return !letter.alternatives.empty();
}

// Deletes the readings that fail the test, which may change those it passes.
template <class Test>
void KeepIf(CVariantList& variants, Test test)
{
    for (auto variant = variants.begin(); variant != variants.end();)
        variant = test(*variant) ? std::next(variant) : variants.erase(variant);
}

// Replaces every reading by those that `derive(reading, list)` appends to the list.
template <class Derive>
void ReplaceEach(CVariantList& variants, Derive derive)
{
    CVariantList derived;
    for (const CContextVariant& variant : variants)
        derive(variant, derived);
    variants = std::move(derived);
}

} // namespace Kestrel
