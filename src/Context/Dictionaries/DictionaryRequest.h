// A reading in the form in which dictionaries are asked about it, and their answers in the form of the reading.
#pragma once

#include "Context/Variants/ContextVariant.h"
#include "Platform/Morphology/WordSearch.h"

#include <optional>
#include <string>
#include <vector>

namespace Kestrel {

// A dictionary word that a reading can be. Its text and joints count the letters of the reading's word proper.
struct CDictionaryResult : Morphology::CAnswer {
    // Of the dictionary; 0 when that has none, or when several were asked together.
    LanguageId language = 0;
};

// The variant must outlive the request.
class CDictionaryRequest {
public:
    explicit CDictionaryRequest(const CContextVariant& variant);
    CDictionaryRequest(const CDictionaryRequest&) = delete;
    CDictionaryRequest& operator=(const CDictionaryRequest&) = delete;

    // The word in reading order and without line breaks. A second one follows when two printed signs of it may be one
    // character of the dictionary.
    std::span<const std::vector<std::u16string_view>> Words() const { return { words_, words_[1].empty() ? 1u : 2u }; }
    // Nothing when the answer does not fit the reading.
    std::optional<CDictionaryResult> MakeResult(Morphology::CAnswer answer, int dictionaryWeight,
                                                LanguageId language) const;

private:
    void ComposeThaiVowels();

    const CContextVariant& variant_;
    std::vector<std::u16string_view> words_[2];
    // What the second word points into.
    std::vector<std::u16string> composedLetters_;
};

} // namespace Kestrel
