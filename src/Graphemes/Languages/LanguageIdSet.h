// A set of languages, and the groups of languages that switch special processing on.
#pragma once

#include "Platform/Languages/Languages.h"
#include "Platform/Languages/NameList.h"

#include <algorithm>
#include <initializer_list>
#include <vector>

namespace Kestrel {

using Languages::LanguageId;

class CLanguageIdSet {
public:
    CLanguageIdSet() = default;
    CLanguageIdSet(std::initializer_list<LanguageId> languages);
    // From names separated by blanks: "@English" is English with all its variants, "@ALL" every language.
    // An unknown name is an internal error.
    explicit CLanguageIdSet(std::string_view names);

    // At an unknown name it returns false and keeps the members before it.
    bool Parse(std::string_view names);
    std::u16string ToString() const;

    bool Has(LanguageId language) const { return std::binary_search(ids_.begin(), ids_.end(), language); }
    bool HasAll() const;
    bool Intersects(const CLanguageIdSet& other) const;
    bool IsEmpty() const { return ids_.empty(); }
    int GetCount() const { return static_cast<int>(ids_.size()); }

    void Add(LanguageId language);
    void AddGroup(LanguageId language);
    void AddAll();
    // The language must be a member.
    void Remove(LanguageId language);
    void Clear() { ids_.clear(); }

    CLanguageIdSet& operator|=(const CLanguageIdSet& other);
    friend CLanguageIdSet operator|(CLanguageIdSet left, const CLanguageIdSet& right)
    {
        return std::move(left |= right);
    }
    auto operator<=>(const CLanguageIdSet&) const = default;

    // Members in ascending order.
    auto begin() const { return ids_.begin(); }
    auto end() const { return ids_.end(); }

private:
    std::vector<LanguageId> ids_;
};

// An unknown name is an internal error.
LanguageId GetLanguageByName(std::string_view name);

// "Russian"_language and "@French @Italian"_languages, each looked up on first use.
template <Languages::NameLiteral Name>
LanguageId operator""_language()
{
    static const LanguageId language = GetLanguageByName(Name.View());
    return language;
}

template <Languages::NameLiteral Names>
const CLanguageIdSet& operator""_languages()
{
    static const CLanguageIdSet languages(Names.View());
    return languages;
}

const CLanguageIdSet& EnglishLanguages();
// French, Italian and Catalan, which drop a vowel before an apostrophe.
const CLanguageIdSet& ElisionLanguages();
const CLanguageIdSet& ThaiLanguages();
const CLanguageIdSet& ArabicLanguages();
const CLanguageIdSet& CjkLanguages();
const CLanguageIdSet& ChineseLanguages();
const CLanguageIdSet& ChineseTaiwanLanguages();
const CLanguageIdSet& JapaneseLanguages();
const CLanguageIdSet& KoreanLanguages();
const CLanguageIdSet& VietnameseLanguages();
const CLanguageIdSet& ThaiAndCjkLanguages();

// The user's own variant of English, or else the American one.
LanguageId GetDefaultEnglishLanguage();

} // namespace Kestrel
