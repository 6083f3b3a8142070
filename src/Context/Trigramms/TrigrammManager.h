// Finds the trigram file of a language beside its dictionary, has it compiled when it is missing or out of date, and
// keeps one open checker for each.
#pragma once

#include "Context/Trigramms/TrigrammChecker.h"

namespace Kestrel {

struct CBaseLanguage;

namespace TrigrammManager {

// The language must have a dictionary. The checker lives until Clear.
const CTrigrammChecker& GetChecker(LanguageId language);

// Null unless the language has exactly one standard dictionary and no letters that dictionaries pass over.
const CTrigrammChecker* GetCheckerForLanguage(const CBaseLanguage& language);

void PrepareAllLanguages();
// Closes all files, as the module does when it ends.
void Clear();

} // namespace TrigrammManager
} // namespace Kestrel
