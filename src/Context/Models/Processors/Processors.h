// The kinds of language processor, each with its word models. The caller initializes what it gets.
#pragma once

#include "Context/Models/Processors/LanguageProcessor.h"

namespace Kestrel {

struct CDictionaryDescription;

// Numbers and strings of punctuation.
std::unique_ptr<CLanguageProcessor> CreateNumberProcessor(CContextAnalyzer& analyzer);
// Everything between words and numbers: addresses, abbreviations, numbers with affixes, words of two alphabets.
std::unique_ptr<CLanguageProcessor> CreateMixedWordsProcessor(CContextAnalyzer& analyzer);
// The words of one language. The language must outlive the processor, here and below.
std::unique_ptr<CLanguageProcessor> CreateWordProcessor(CContextAnalyzer& analyzer, const CBaseLanguage& language,
                                                        ProcessorStage stage = ProcessorStage::Main);
// The tokens that a regular expression of the language describes.
std::unique_ptr<CLanguageProcessor> CreateRegExpProcessor(CContextAnalyzer& analyzer, const CBaseLanguage& language,
                                                          const CDictionaryDescription& description);
// Codes and other mixtures of a language's letters with digits and signs.
std::unique_ptr<CLanguageProcessor> CreateIdentifierProcessor(CContextAnalyzer& analyzer,
                                                              const CBaseLanguage& language);
// The last resort, which accepts anything.
std::unique_ptr<CLanguageProcessor> CreateEmergencyProcessor(CContextAnalyzer& analyzer);

} // namespace Kestrel
