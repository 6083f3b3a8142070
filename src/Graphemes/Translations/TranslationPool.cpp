#include "Graphemes/Translations/TranslationPool.h"

#include <Kestrel/Errors.h>

#include <algorithm>
#include <array>
#include <deque>
#include <set>

namespace Kestrel::TranslationPool {
namespace {

// There are a few dozen values of each type.
template <class Value>
const Value* Intern(const Value& value)
{
    static std::deque<Value> pool;
    const auto found = std::ranges::find(pool, value);
    return found != pool.end() ? &*found : &pool.emplace_back(value);
}

} // namespace

std::u16string_view InternText(std::u16string_view text)
{
    VSK_ASSERT(!text.empty());
    // Nearly all texts are one character, which can be its own index. On the heap, whose pages are large, and never
    // destroyed.
    static auto& characters = *new std::array<char16_t, 0x10000>;
    if (text.size() == 1)
        return { &(characters[text[0]] = text[0]), 1 };
    static std::set<std::u16string, std::less<>> texts;
    return *texts.emplace(text).first;
}

const CGeometryRecord* InternGeometry(const CGeometryRecord& geometry)
{
    return geometry == Geometry::Unconstrained ? &Geometry::Unconstrained : Intern(geometry);
}

const CLanguageIdSet* InternLanguageSet(const CLanguageIdSet& languages)
{
    return Intern(languages);
}

CTranslation InternTranslation(CTranslation translation)
{
    VSK_ASSERT(translation.geometry);
    translation.text = InternText(translation.text);
    translation.geometry = InternGeometry(*translation.geometry);
    if (translation.languages)
        translation.languages = InternLanguageSet(*translation.languages);
    return translation;
}

} // namespace Kestrel::TranslationPool
