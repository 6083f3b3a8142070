// The words that a session has been given or has met, which every request finds beside those of its dictionaries.
#pragma once

#include "Platform/Languages/Languages.h"
#include "Platform/Morphology/WordAutomaton.h"

#include <map>
#include <unordered_map>
#include <vector>

namespace Morphology {

// A mask that says where words came from, so that they can be forgotten by their origin.
using WordKinds = std::uint32_t;
inline constexpr WordKinds LearnedWords = 0xF;
inline constexpr WordKinds UserWords = 0x10;
inline constexpr WordKinds AllWords = 0x7FFFFFFF;

class CCacheDictionary {
public:
    void AddWord(std::u16string_view word, WordKinds kinds, Languages::LanguageId language);
    void Clear(WordKinds kinds);

    // Null when the language has none. Its variants share their words.
    const IWordAutomaton* FindWords(Languages::LanguageId language) const;

private:
    class CWords final : public IWordAutomaton {
    public:
        void Add(std::u16string_view word, WordKinds kinds);
        // Returns whether any word is left.
        bool Clear(WordKinds kinds);

        std::optional<Node> Follow(Node node, char16_t character) const override;
        int GetWeight(Node node) const override;
        const Vsk::CUnicodeSet& GetAlphabet() const override { return alphabet_; }

    private:
        std::unordered_map<std::uint64_t, Node> edges_;
        std::vector<WordKinds> kindsOfNode_{ 0 };
        Vsk::CUnicodeSet alphabet_;
    };

    std::map<Languages::LanguageId, CWords> wordsOfLanguage_;
};

} // namespace Morphology
