/*
 * Keeps words in one letter tree per primary language, to be walked through the same interface as
 * other word automata. An edge leads from a node and a character to the next node, and a node's
 * mask of kinds says whether a word ends there and where it came from. Clear takes kinds away but
 * leaves the edges, and drops a language once no word is left, which ends the life of the
 * automaton that FindWords gave for it.
 */
#include "Platform/Morphology/CacheDictionary.h"

namespace Morphology {
namespace {

// A learned word may be a misreading that looked sure, so it must not outweigh a word of the dictionary.
constexpr int LearnedWeight = 60;

// The character fills the low 16 bits and the node the bits above: node 3 with "a" gives 0x30061.
uint64_t EdgeKey(IWordAutomaton::Node node, char16_t character)
{
    return uint64_t{ node } << 16 | character;
}

} // namespace

void CCacheDictionary::AddWord(std::u16string_view word, WordKinds kinds, Languages::LanguageId language)
{
    if (!word.empty())
        wordsOfLanguage_[Languages::GetPrimaryLanguage(language)].Add(word, kinds);
}

void CCacheDictionary::Clear(WordKinds kinds)
{
    for (auto words = wordsOfLanguage_.begin(); words != wordsOfLanguage_.end();)
        words = words->second.Clear(kinds) ? std::next(words) : wordsOfLanguage_.erase(words);
}

const IWordAutomaton* CCacheDictionary::FindWords(Languages::LanguageId language) const
{
    const auto found = wordsOfLanguage_.find(Languages::GetPrimaryLanguage(language));
    return found == wordsOfLanguage_.end() ? nullptr : &found->second;
}

void CCacheDictionary::CWords::Add(std::u16string_view word, WordKinds kinds)
{
    Node node = Root;
    for (const char16_t character : word) {
        // A new node gets the next free index, the size before the push; the root is 0, so the
        // first is 1.
        const auto [edge, isNew] = edges_.try_emplace(EdgeKey(node, character), static_cast<Node>(kindsOfNode_.size()));
        if (isNew)
            kindsOfNode_.push_back(0);
        node = edge->second;
    }
    kindsOfNode_[node] |= kinds;
    alphabet_.Add(word);
}

bool CCacheDictionary::CWords::Clear(WordKinds kinds)
{
    WordKinds left = 0;
    for (WordKinds& kindsOfWord : kindsOfNode_)
        left |= kindsOfWord &= ~kinds;
    return left != 0;
}

std::optional<IWordAutomaton::Node> CCacheDictionary::CWords::Follow(Node node, char16_t character) const
{
    const auto edge = edges_.find(EdgeKey(node, character));
    return edge == edges_.end() ? std::nullopt : std::optional(edge->second);
}

int CCacheDictionary::CWords::GetWeight(Node node) const
{
    // One origin other than learning is enough for the full weight, even if the word was learned
    // as well.
    if ((kindsOfNode_[node] & ~LearnedWords) != 0)
        return FullWeight;
    return kindsOfNode_[node] != 0 ? LearnedWeight : 0;
}

} // namespace Morphology
