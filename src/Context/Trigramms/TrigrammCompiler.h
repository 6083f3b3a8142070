// Compiles the letter triples of a language's words into the file that CTrigrammChecker reads. The triples that
// hyphens, line breaks and look-alike graphemes make possible are added.
#pragma once

#include "Context/Trigramms/TrigrammHeader.h"
#include "Context/Trigramms/TrigrammTable.h"
#include "Platform/Morphology/Dictionary.h"

#include <unordered_set>

namespace Kestrel {

class CTrigrammCompiler {
public:
    explicit CTrigrammCompiler(LanguageId language) : language_(language) {}

    void OnTrigram(std::u16string_view text, TrigrammPlace place);
    // The bytes of the file.
    std::vector<uint8_t> Compile() &&;

private:
    LanguageId language_;
    std::array<std::unordered_set<std::u16string>, TrigrammPlaceCount> trigrams_;

    Vsk::CUnicodeSet used_;    // in the trigrams
    Vsk::CUnicodeSet letters_; // those and the alphabet, in every written form
    Vsk::CUnicodeSet joiners_;
    CLetterEquivalence equivalence_;
    CRepresentativeCounter counter_;
    CLetterToReprTable codes_;
    CodeRelation substitutions_;
    CGridMap<std::string> graphemeCodes_;
    std::array<CTrigrammTable, TrigrammPlaceCount> tables_;
    // Codes that behave alike in all three tables are one class in the file.
    std::vector<LetterCode> codeOfClass_;
    std::array<uint8_t, LetterCodeLimit> classOfCode_{};

    CTrigrammTable& Table(TrigrammPlace place) { return tables_[static_cast<int>(place)]; }

    void BuildCharacterSets();
    void BuildGraphemeStrings();
    LetterCode FindOrAddSubstitute(const CodeSet& codes);
    void BuildTables();
    void AddSeparatorTrigrams();
    void BuildClasses();
    std::vector<uint8_t> PackTable(const CTrigrammTable& table, size_t size) const;
    std::vector<uint8_t> Save() const;
};

// From the ordinary words of a standard dictionary: not its rare ones, abbreviations or words with foreign letters.
std::vector<uint8_t> CompileTrigramms(const Morphology::CDictionary& dictionary);

} // namespace Kestrel
