// A list of words as something to walk one character at a time.
#pragma once

#include <Kestrel/UnicodeSet.h>

#include <cstdint>
#include <optional>

namespace Morphology {

// How common a word is, in percent.
inline constexpr int FullWeight = 100;

class IWordAutomaton {
public:
    using Node = std::uint32_t;
    static constexpr Node Root = 0;

    virtual std::optional<Node> Follow(Node node, char16_t character) const = 0;
    // Of the word that ends here; 0 when none does.
    virtual int GetWeight(Node node) const = 0;
    // All characters of its words.
    virtual const Vsk::CUnicodeSet& GetAlphabet() const = 0;

protected:
    ~IWordAutomaton() = default;
};

} // namespace Morphology
