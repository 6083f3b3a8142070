// What a host can ask and prepare without a session. Call InitializeModule, then create each by its class name:
//     Vsk::CreateObject<IRecognizerInfo>(IRecognizerInfo::ClassName)
#pragma once

#include <Kestrel/Object.h>
#include <Kestrel/TextLanguage.h>
#include <Kestrel/UnicodeSet.h>

#include <array>

namespace Kestrel {

struct CLanguageInfo {
    // CTextLanguage::FromNames takes either.
    std::string name;
    // Empty for a language that has none.
    std::string code;
    bool hasDictionary = false;
};

// The predefined languages that the installed patterns can read, sorted by name.
std::vector<CLanguageInfo> ListLanguages();
// The letters of a predefined language that the installed patterns lack. A session accepts such a language all the
// same, since user patterns may supply them.
std::u16string FindUnreadableLetters(const CRecognitionLanguage& language);

class IRecognizerInfo : public Vsk::IObject {
public:
    static constexpr std::string_view ClassName = "TypographicRecognizerInfo";

    // The characters that may come out on the line, as subscripts and as superscripts.
    virtual std::array<Vsk::CUnicodeSet, 3> GetLanguageAlphabets(const CTextLanguage& language) const = 0;
    virtual std::vector<std::u16string> GetGraphemeTexts(int grapheme) const = 0;
};

class IRecognizerSetup : public Vsk::IObject {
public:
    static constexpr std::string_view ClassName = "RecognizerSetupClass";

    // Brings the compiled data of all languages up to date.
    virtual void Setup() = 0;
};

// The typeface styles of CJK characters, as CTextCharacter::drawingManner reports them.
class IRecognizerDrawingManners : public Vsk::IObject {
public:
    static constexpr std::string_view ClassName = "RecognizerDrawingManners";

    // Not every index below the count is valid, and the last three operations take only valid ones. 0 has no parent.
    virtual int GetMannerCount() const = 0;
    virtual bool IsValidManner(int manner) const = 0;
    virtual bool IsValidMannerName(std::string_view name) const = 0;
    virtual int GetMannerByName(std::string_view name) const = 0;
    virtual std::string GetMannerName(int manner) const = 0;
    virtual int GetParentManner(int manner) const = 0;
};

} // namespace Kestrel
