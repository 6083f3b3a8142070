/*
 * Keeps the known triples of letter codes as bits: the row of the first two codes is the set of
 * possible third ones. The compiler adds words and class rules first, then spellings, then
 * inherited codes, because each later step copies triples that are already there. Comparing codes
 * for equivalence comes last, on the finished tables.
 */
#include "Context/Trigramms/TrigrammTable.h"

namespace Kestrel {

void CTrigrammTable::AddTrigramms(std::string_view codes)
{
    for (const char code : codes)
        VSK_ASSERT(code > 0 && code < LetterCodeLimit);
    // Codes 3, 5, 7, 9 add (3, 5, 7) and (5, 7, 9). Fewer than three codes add nothing.
    for (size_t i = 2; i < codes.size(); ++i)
        Row(codes[i - 2], codes[i - 1]).set(codes[i]);
}

void CTrigrammTable::AddClassTrigramms(const CodeSet& first, const CodeSet& second, const CodeSet& third)
{
    // Code 0 stands for no letter in a rule, just as AddTrigramms refuses it.
    VSK_ASSERT(!(first | second | third)[0]);
    for (int a = 0; a < LetterCodeLimit; ++a) {
        for (int b = 0; b < LetterCodeLimit; ++b)
            if (first[a] && second[b])
                Row(a, b) |= third;
    }
}

void CTrigrammTable::Merge(const CTrigrammTable& other)
{
    for (size_t i = 0; i < rows_.size(); ++i)
        rows_[i] |= other.rows_[i];
}

void CTrigrammTable::AddRepresentations(const CLetterToReprTable& codes, LanguageId language)
{
    for (const char16_t letter : codes.Letters()) {
        for (const std::u16string& form : GetWrittenForms(letter, language))
            if (form.size() > 1)
                SubstituteRepresentation(codes[letter], codes.Encode(form));
    }
}

void CTrigrammTable::SubstituteRepresentation(LetterCode code, const std::string& spelling)
{
    // If code 8 is spelled 3, 4, the triple (8, 1, 2) adds (3, 4, 1) and (4, 1, 2), and (1, 8, 2)
    // adds (1, 3, 4) and (3, 4, 2).
    for (char i = 1; i < LetterCodeLimit; ++i) {
        for (char j = 1; j < LetterCodeLimit; ++j) {
            if (Has(code, i, j))
                AddTrigramms(spelling + i + j);
            if (Has(i, code, j))
                AddTrigramms(i + spelling + j);
            if (Has(i, j, code))
                AddTrigramms(std::string{ i, j } + spelling);
        }
    }
}

void CTrigrammTable::InheritCodes(const CodeRelation& relation)
{
    for (int heir = 0; heir < LetterCodeLimit; ++heir) {
        for (int source = 0; source < LetterCodeLimit; ++source)
            if (heir != source && relation[heir][source])
                Inherit(heir, source);
    }
}

void CTrigrammTable::Inherit(int heir, int source)
{
    // One step per position, each building on the one before, so mixed triples arise too: from (5,
    // 5, 5), heir 9 gets every combination of 5 and 9.
    for (int other = 0; other < LetterCodeLimit; ++other)
        Row(heir, other) |= Row(source, other);
    for (int other = 0; other < LetterCodeLimit; ++other)
        Row(other, heir) |= Row(other, source);
    for (CodeSet& row : rows_)
        if (row[source])
            row.set(heir);
}

bool CTrigrammTable::AreCodesEquivalent(int one, int other) const
{
    // Codes are alike only if swapping them changes nothing in any position. This is plain
    // equality of rows and bits, so BuildClasses need compare a code with just one member of each
    // class.
    for (int a = 0; a < LetterCodeLimit; ++a) {
        if (Row(one, a) != Row(other, a) || Row(a, one) != Row(a, other))
            return false;
        for (int b = 0; b < LetterCodeLimit; ++b)
            if (Has(a, b, one) != Has(a, b, other))
                return false;
    }
    return true;
}

} // namespace Kestrel
