// Answers, straight from a compiled file, whether three letters can follow each other in a word of a language.
#pragma once

#include "Context/Trigramms/TrigrammHeader.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"
#include "Platform/Vsk/Files.h"

namespace Kestrel {

class CMappedBase32;

class CTrigrammChecker final : public CUserGraphemesCallback {
public:
    // Both refuse a file that is damaged, out of date or of another language.
    CTrigrammChecker(const std::string& path, LanguageId language);
    CTrigrammChecker(std::vector<uint8_t> bytes, const std::string& name, LanguageId language);

    const CTrigrammHeader& Header() const { return header_; }

    // Characters that behave alike share a class; those that the language does not write have class 0.
    int GetClass(char16_t character) const { return characterClasses_[character]; }
    // The characters of all other classes.
    const Vsk::CUnicodeSet& Alphabet() const { return alphabet_; }

    bool HasTrigram(TrigrammPlace place, int firstClass, int secondClass, int thirdClass) const
    {
        const int index = (firstClass * header_.classCount + secondClass) * header_.classCount + thirdClass;
        return (tables_[static_cast<int>(place)][index / 8] >> index % 8 & 1) != 0;
    }

    // Whether some reading of the graphemes could be part of a word. They come in the order in which a path is traced
    // back: the last one first.
    bool CheckGraphemes(std::span<const GridId> latestFirst) const;

    void OnUserGraphemesChanged() override;

private:
    // One of the two holds the bytes.
    std::optional<Vsk::CMappedFile> file_;
    std::vector<uint8_t> memory_;

    CTrigrammHeader header_;
    std::array<std::span<const uint8_t>, TrigrammPlaceCount> tables_;
    std::span<const uint8_t> characterClasses_;
    Vsk::CUnicodeSet alphabet_;
    // The classes of each grapheme's letters.
    CGridMap<std::string> classStrings_;

    void Load(std::span<const uint8_t> bytes, const std::string& name, LanguageId language);
    void LoadCharacterClasses(const CMappedBase32& storage, const std::string& name);
    void LoadGraphemeStrings(const CMappedBase32& storage, const std::string& name);
};

} // namespace Kestrel
