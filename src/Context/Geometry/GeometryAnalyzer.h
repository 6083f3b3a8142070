// Measures how far the letters of a reading are from where their characters belong on the line: a "p" that does not
// descend, a capital no taller than the small letters.
#pragma once

#include "Context/Variants/ContextVariant.h"
#include "Graphemes/Translations/LetterGeometry.h"

#include <Kestrel/TextType.h>

namespace Kestrel {

class CGeometryAnalyzer {
public:
    // `height` is that of the small letters, at least 1.
    CGeometryAnalyzer(const CContextVariant& variant, int height, TextTypes lineFlags);

    // Every letter against the base line and the height.
    int TranslationPenalty() const;
    // Every letter against its neighbour, which holds even where the base line is wrong.
    int LocalPenalty() const;
    // Both for one letter, were it read as `c`.
    int PenaltyOfCharacter(int index, char16_t c) const;

private:
    const CContextVariant& variant_;
    int height_;
    TextTypes lineFlags_;
    bool hasHebrew_;

    bool IsComparable(int index) const;
    void CollectCandidates(CGeometryList& records, const CLetter& letter, std::u16string_view characters) const;
    const CGeometryRecord* FindSpecialRecord(const CLetter& letter, char16_t c) const;
    int LetterPenalty(const CLetter& letter, std::u16string_view characters, CGeometryList& scratch) const;
    int PairPenalty(const CLetter& left, const CGeometryList& leftRecords, const CLetter& right,
                    const CGeometryList& rightRecords) const;
};

// Appends, without repeats, where `c` may sit when the letter's cell is read as it.
void CollectTranslationGeometries(CGeometryList& records, const CContextVariant& variant, const CLetter& letter,
                                  char16_t c);

} // namespace Kestrel
