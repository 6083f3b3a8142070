// The classes that a host creates by name, besides the session and those for teaching. None has any state.
#pragma once

#include <Kestrel/RecognizerInfo.h>

namespace Kestrel {

class CRecognizerInfoImpl : public IRecognizerInfo {
public:
    std::array<Vsk::CUnicodeSet, 3> GetLanguageAlphabets(const CTextLanguage& language) const override;
    std::vector<std::u16string> GetGraphemeTexts(int grapheme) const override;
};

class CRecognizerSetupImpl : public IRecognizerSetup {
public:
    void Setup() override;
};

class CRecognizerDrawingMannersImpl : public IRecognizerDrawingManners {
public:
    int GetMannerCount() const override;
    bool IsValidManner(int manner) const override;
    bool IsValidMannerName(std::string_view name) const override;
    int GetMannerByName(std::string_view name) const override;
    std::string GetMannerName(int manner) const override;
    int GetParentManner(int manner) const override;
};

} // namespace Kestrel
