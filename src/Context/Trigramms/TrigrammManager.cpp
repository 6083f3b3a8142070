/*
 * Hands out one trigram checker per dictionary file and makes the trigram file when there is no
 * usable one. GetChecker looks in the map first, then tries the file on disk, and compiles from
 * the dictionary only when both fail. The other entry points choose which languages get that far.
 * The map owns the checkers, so what callers hold is valid until Clear.
 */
#include "Context/Trigramms/TrigrammManager.h"

#include "Context/Analyzer/BaseLanguage.h"
#include "Context/Trigramms/TrigrammCompiler.h"
#include "Platform/Morphology/Engine.h"

#include <map>

namespace Kestrel::TrigrammManager {
namespace {

// By the path of their file.
std::map<std::string, std::unique_ptr<CTrigrammChecker>>& Checkers()
{
    static std::map<std::string, std::unique_ptr<CTrigrammChecker>> checkers;
    return checkers;
}

std::string GetTrigrammFilePath(const Morphology::CDictionary& dictionary)
{
    // A dictionary at words/some.dic gives words/some.amt. Without a dot in the path, rfind finds
    // nothing and the ending is added to the whole path.
    return dictionary.Path().substr(0, dictionary.Path().rfind('.')) + ".amt";
}

// Null when the file is missing, damaged or out of date.
std::unique_ptr<CTrigrammChecker> OpenIfCurrent(const std::string& path, LanguageId language)
{
    try {
        auto checker = std::make_unique<CTrigrammChecker>(path, language);
        // Stricter than the header's own test, which compares two of the four build parts.
        return checker->Header().build == CTrigrammHeader::CurrentBuild ? std::move(checker) : nullptr;
    } catch (const Vsk::CCheckException&) {
        return nullptr;
    }
}

std::unique_ptr<CTrigrammChecker> Recompile(const Morphology::CDictionary& dictionary, const std::string& path)
{
    std::vector<uint8_t> bytes = CompileTrigramms(dictionary);
    try {
        // Saving comes before the bytes are moved into the checker. The checker works from memory,
        // so it is usable even when nothing could be saved.
        Vsk::SaveFile(path, bytes);
    } catch (const Vsk::CCheckException&) {
        // The folder is read-only. The file would only have spared the next run this work.
    }
    return std::make_unique<CTrigrammChecker>(std::move(bytes), path, dictionary.GetLanguage());
}

// These have more letters than a trigram file has codes for.
bool HasTooManyLetters(LanguageId language)
{
    return CjkLanguages().Has(language) || VietnameseLanguages().Has(language);
}

} // namespace

const CTrigrammChecker& GetChecker(LanguageId language)
{
    const auto dictionary = Morphology::OpenStandardDictionary(language);
    const std::string path = GetTrigrammFilePath(*dictionary);
    // A reference to the slot in the map, so the assignments below fill the cache. If compiling
    // throws, the slot stays null and the next call tries again.
    std::unique_ptr<CTrigrammChecker>& checker = Checkers()[path];
    if (!checker)
        checker = OpenIfCurrent(path, dictionary->GetLanguage());
    if (!checker)
        checker = Recompile(*dictionary, path);
    return *checker;
}

const CTrigrammChecker* GetCheckerForLanguage(const CBaseLanguage& language)
{
    std::vector<LanguageId> standard;
    for (const CDictionaryDescription& dictionary : language.dictionaries)
        if (dictionary.type == DictionaryType::Standard)
            standard.push_back(dictionary.languageId);
    // The size is tested before front() is called, since the list may be empty.
    if (!language.ignorableLetters.IsEmpty() || standard.size() != 1 || HasTooManyLetters(standard.front()))
        return nullptr;
    return &GetChecker(standard.front());
}

void PrepareAllLanguages()
{
    // Opens or compiles each checker ahead of need and leaves it in the map.
    for (const LanguageId language : Morphology::GetMorphologyLanguages())
        if (!HasTooManyLetters(language))
            GetChecker(language);
}

void Clear()
{
    // Destroys the checkers, so references from GetChecker must no longer be used. A later
    // GetChecker starts again from the file.
    Checkers().clear();
}

} // namespace Kestrel::TrigrammManager
