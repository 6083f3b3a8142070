// A compiled word list: a minimal automaton that is read in place from its file.
//
// A word is listed in its own case: "the" also stands for "The" and "THE", "London" for "LONDON" but not for "london".
// An entry may end in a full stop ("etc."), begin or end with a hyphen ("-ish", "pre-"), or end in an apostrophe that
// joins it to the next word ("l'").
#pragma once

#include "Platform/Languages/Languages.h"
#include "Platform/Morphology/WordAutomaton.h"
#include "Platform/Vsk/Files.h"

#include <functional>
#include <memory>
#include <vector>

namespace Morphology {

inline constexpr Vsk::CError ERR_BAD_WORD_LIST{ "ERR_BAD_WORD_LIST", "%0: not a list of words in UTF-8" };

class CDictionary final : public IWordAutomaton {
public:
    // Both refuse a damaged file.
    explicit CDictionary(const std::string& path);
    CDictionary(std::vector<uint8_t> bytes, std::string name);

    const std::string& Path() const { return path_; }
    // 0 for a user's list.
    Languages::LanguageId GetLanguage() const { return language_; }

    std::optional<Node> Follow(Node node, char16_t character) const override;
    int GetWeight(Node node) const override;
    const Vsk::CUnicodeSet& GetAlphabet() const override { return alphabet_; }

    struct CSuccessor {
        char16_t character;
        Node node;
    };
    // In ascending order. To try every character of the alphabet takes far longer where there are thousands.
    std::vector<CSuccessor> GetSuccessors(Node node) const;
    // In ascending order.
    void ForEachWord(const std::function<void(std::u16string_view word, int weight)>& visit) const;

private:
    // One of the two holds the bytes.
    std::optional<Vsk::CMappedFile> file_;
    std::vector<uint8_t> memory_;

    std::string path_;
    Languages::LanguageId language_ = 0;
    Vsk::CUnicodeSet alphabet_;
    std::span<const uint8_t> units_;

    void Load(std::span<const uint8_t> bytes);
};

// The bytes of a dictionary file. The list is UTF-8 text: a word on each line, and after a tab its weight if that is
// not the full one. The name is for errors.
std::vector<uint8_t> CompileDictionary(std::string_view list, Languages::LanguageId language, const std::string& name);
// The same for the words of a dictionary as they are printed from right to left.
std::vector<uint8_t> TurnRound(const CDictionary& dictionary);

} // namespace Morphology
