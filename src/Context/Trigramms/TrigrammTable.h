// The trigram compiler's working table: one bit for every triple of letter codes.
#pragma once

#include "Context/Trigramms/Representatives.h"

namespace Kestrel {

class CTrigrammTable {
public:
    bool Has(int first, int second, int third) const { return Row(first, second)[third]; }

    // Every three codes in a row.
    void AddTrigramms(std::string_view codes);
    void AddClassTrigramms(const CodeSet& first, const CodeSet& second, const CodeSet& third);
    void Merge(const CTrigrammTable& other);

    // A letter that may be spelt with several, as ß with SS, passes its trigrams on to that spelling.
    void AddRepresentations(const CLetterToReprTable& codes, LanguageId language);
    // Each code takes on the trigrams of the codes that it may stand for.
    void InheritCodes(const CodeRelation& relation);

    bool AreCodesEquivalent(int one, int other) const;

private:
    std::vector<CodeSet> rows_ = std::vector<CodeSet>(LetterCodeLimit * LetterCodeLimit);

    CodeSet& Row(int first, int second) { return rows_[first * LetterCodeLimit + second]; }
    const CodeSet& Row(int first, int second) const { return rows_[first * LetterCodeLimit + second]; }

    void SubstituteRepresentation(LetterCode code, const std::string& spelling);
    void Inherit(int heir, int source);
};

} // namespace Kestrel
