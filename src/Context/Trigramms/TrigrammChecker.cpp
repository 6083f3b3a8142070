/*
 * Loads compiled trigram tables and tests sequences of graphemes against them. The tables and
 * character classes stay in the file or buffer that the checker owns and are reached through
 * spans, while the class strings of graphemes are copied out. CheckGraphemes turns graphemes into
 * letter classes through these strings and looks up each three in a row. User graphemes get their
 * strings from the translation table, again whenever OnUserGraphemesChanged is called.
 */
#include "Context/Trigramms/TrigrammChecker.h"

#include "Context/Trigramms/MappedBase32.h"

#include <algorithm>
#include <utility>

namespace Kestrel {

CTrigrammChecker::CTrigrammChecker(const std::string& path, LanguageId language) : file_(path)
{
    Load(file_->Bytes(), path, language);
}

CTrigrammChecker::CTrigrammChecker(std::vector<uint8_t> bytes, const std::string& name, LanguageId language)
    : memory_(std::move(bytes))
{
    // Passes the member and not the parameter, which has been moved from; the spans must point
    // into bytes that stay.
    Load(memory_, name, language);
}

void CTrigrammChecker::Load(std::span<const uint8_t> bytes, const std::string& name, LanguageId language)
{
    const CMappedBase32 storage(bytes, name);
    Vsk::CArchive root(storage.GetRecord(storage.GetRootOffset(), CTrigrammHeader::Size), name);
    // The header comes first, since it holds the offsets and sizes for the rest. The character
    // classes must precede the user graphemes, which need the alphabet.
    header_ = CTrigrammHeader::Read(root, language);
    for (int place = 0; place < TrigrammPlaceCount; ++place)
        tables_[place] = storage.GetRecord(header_.tables[place], header_.GetTableSize());
    LoadCharacterClasses(storage, name);
    LoadGraphemeStrings(storage, name);
    OnUserGraphemesChanged();
}

void CTrigrammChecker::LoadCharacterClasses(const CMappedBase32& storage, const std::string& name)
{
    characterClasses_ = storage.GetRecord(header_.characterClasses, CTrigrammHeader::CharacterCount);
    // HasTrigram computes its index from classes below classCount; a larger one would land on the
    // bit of another trigram.
    Vsk::Check(characterClasses_[0] == 0 && std::ranges::max(characterClasses_) < header_.classCount,
               ERR_KS_TRIGRAMMS_INVALID_FILE, name);
    for (size_t character = 0; character < characterClasses_.size(); ++character)
        if (characterClasses_[character] != 0)
            alphabet_.Add(static_cast<char16_t>(character));
}

void CTrigrammChecker::LoadGraphemeStrings(const CMappedBase32& storage, const std::string& name)
{
    // The strings have no stored length; each runs up to a 0, so the rest of the file is taken and
    // the end is searched for.
    const std::span<const uint8_t> strings = storage.GetRecordAndRest(header_.classStrings);
    Vsk::CArchive offsets(storage.GetRecord(header_.graphemeTable, header_.graphemeCount * sizeof(uint16_t)), name);
    for (GridId grid = 0; grid < header_.graphemeCount; ++grid) {
        const auto offset = offsets.Read<uint16_t>();
        if (offset == CTrigrammHeader::NoClassString)
            continue;
        Vsk::Check(IsValidGrid(grid) && !IsUserGrid(grid), ERR_KS_TRIGRAMMS_INVALID_VERSION, name);
        // An offset behind the end is cut to the end, where the search finds nothing and the check
        // below refuses the file.
        const auto first = strings.begin() + std::min<size_t>(offset, strings.size());
        const auto last = std::find_if(first, strings.end(), [this](uint8_t letterClass) {
            return letterClass == 0 || letterClass >= header_.classCount;
        });
        Vsk::Check(last != strings.end() && *last == 0, ERR_KS_TRIGRAMMS_INVALID_FILE, name);
        classStrings_.GetOrCreate(grid).assign(first, last);
    }
}

void CTrigrammChecker::OnUserGraphemesChanged()
{
    for (GridId grid = FirstUserGrid; grid <= LastUserGrid; ++grid) {
        // Removed first, so that a grapheme whose translation is gone or has left the alphabet
        // keeps no old classes.
        classStrings_.Remove(grid);
        const auto translations = GetGlobalTranslationTable().GetTranslations(grid);
        if (translations.empty() || !translations[0].LiesIn(alphabet_))
            continue;
        // Only the first translation counts.
        std::string& classes = classStrings_.GetOrCreate(grid);
        for (const char16_t character : translations[0].text)
            classes += static_cast<char>(GetClass(character));
    }
}

bool CTrigrammChecker::CheckGraphemes(std::span<const GridId> latestFirst) const
{
    int first = 0;
    int second = 0;
    for (auto grid = latestFirst.rbegin(); grid != latestFirst.rend(); ++grid) {
        // A grapheme without a class string rejects the whole path.
        if (!classStrings_.Has(*grid))
            return false;
        for (const int third : classStrings_[*grid]) {
            // Class 0 does not occur in the strings, so it can mark places not yet filled. For
            // classes 5, 7, 9 only the third step asks, for (5, 7, 9); one or two letters always
            // pass. The window runs on across graphemes.
            if (first != 0 && !HasTrigram(TrigrammPlace::Inner, first, second, third))
                return false;
            first = std::exchange(second, third);
        }
    }
    return true;
}

} // namespace Kestrel
