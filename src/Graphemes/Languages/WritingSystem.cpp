/*
 * Decides which script a set of letters belongs to by counting how many letters of each basic
 * alphabet it contains, and remembers the answer for each language. The language lookup fetches
 * the alphabet and passes it to the count only the first time a thread asks.
 */
#include "Graphemes/Languages/WritingSystem.h"

#include <algorithm>
#include <array>
#include <unordered_map>

namespace Kestrel {

namespace {

// The system of a row serves as an index into the counts, so it must come before Other in the
// enumeration. Ё and ё have rows of their own because their codes lie outside the run from А to я.
constexpr struct {
    WritingSystem system;
    char16_t first;
    char16_t last;
} BasicLetters[] = {
    { WritingSystem::Latin, u'A', u'Z' },
    { WritingSystem::Latin, u'a', u'z' },
    { WritingSystem::Cyrillic, u'А', u'я' },
    { WritingSystem::Cyrillic, u'Ё', u'Ё' },
    { WritingSystem::Cyrillic, u'ё', u'ё' },
    { WritingSystem::Greek, u'Α', u'Ω' },
    { WritingSystem::Greek, u'α', u'ω' },
    { WritingSystem::Armenian, u'Ա', u'Ֆ' },
    { WritingSystem::Armenian, u'ա', u'և' },
    { WritingSystem::Hebrew, u'\u05D0', u'\u05EA' }, // alef to tav
    { WritingSystem::Hebrew, u'\u05F0', u'\u05F2' }, // the Yiddish digraphs
};

} // namespace

WritingSystem GetWritingSystem(const Vsk::CUnicodeSet& letters)
{
    // Sized by Other, which is the last enumerator and so gets no counter.
    std::array<int, static_cast<int>(WritingSystem::Other)> counts{};
    for (const auto& [system, first, last] : BasicLetters)
        for (char16_t letter = first; letter <= last; ++letter)
            counts[static_cast<int>(system)] += letters.Has(letter);
    // The first of equal maxima is returned, so with five Latin and five Greek letters the result
    // is Latin.
    const auto most = std::max_element(counts.begin(), counts.end());
    return *most == 0 ? WritingSystem::Other : static_cast<WritingSystem>(most - counts.begin());
}

WritingSystem GetLanguageWritingSystem(Languages::LanguageId language)
{
    // Each thread has its own map, so no lock is needed. An answer stays for the life of the
    // thread.
    thread_local std::unordered_map<Languages::LanguageId, WritingSystem> known;
    // The entry starts as Other, and an invalid id simply keeps that value.
    const auto [entry, isNew] = known.try_emplace(language, WritingSystem::Other);
    if (isNew && Languages::IsValidId(language))
        entry->second = GetWritingSystem(Languages::GetAlphabet(language));
    return entry->second;
}

} // namespace Kestrel
