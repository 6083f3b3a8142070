// Remembers the shape in which each character was seen in the text read so far. A font draws its "a" one way, so a
// later reading of another shape as the same character is suspicious.
#pragma once

#include "Context/Variants/ContextVariant.h"

#include <utility>
#include <vector>

namespace Kestrel {

class CLeftContextTranslationsTable {
public:
    // A table that already knows the shapes that upright type is sure to use.
    static CLeftContextTranslationsTable ForUprightText();

    void Add(GridId grapheme, char16_t character);
    // Records the letters of an accepted reading that were recognized with confidence.
    void Learn(const CContextVariant& variant);
    // Whether the text so far wrote the character in another shape than that of the variant's letter.
    bool IsContradicted(int letterIndex, const CContextVariant& variant, char16_t character) const;

private:
    using Entry = std::pair<char16_t, GridId>;

    GridId Find(char16_t character) const;
    void LearnCharacter(const CContextVariant& variant, int letterIndex, char16_t character);

    // Sorted by character. A page uses few, and the table is copied with every hypothesis.
    std::vector<Entry> shapes_;
};

} // namespace Kestrel
