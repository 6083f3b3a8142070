// Turns the answers of the dictionaries into readings.
#pragma once

#include "Context/Dictionaries/DictionaryRequest.h"

namespace Kestrel {

// A new reading for every dictionary word that one of the readings can be. Those that gave rise to one are marked.
CVariantList CheckWords(const CModel& model, CVariantList& variants, bool search);

// Whether the marks in and around the reading bear the dictionary's word out.
bool IsResultAcceptable(const CContextVariant& variant, const CDictionaryResult& result);

// From now on the dictionaries hold the word of this finished reading too.
void LearnRecognizedWord(const CContextVariant& variant);

} // namespace Kestrel
