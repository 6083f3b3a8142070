// Keeps one copy of each text, geometry and language set that translations refer to, for as long as the process
// lives. Translations are therefore small values, and their parts compare by address.
#pragma once

#include "Graphemes/Translations/Translation.h"

namespace Kestrel::TranslationPool {

std::u16string_view InternText(std::u16string_view text);
const CGeometryRecord* InternGeometry(const CGeometryRecord& geometry);
const CLanguageIdSet* InternLanguageSet(const CLanguageIdSet& languages);

CTranslation InternTranslation(CTranslation translation);

} // namespace Kestrel::TranslationPool
