/*
 * Turns what is known of a page and its languages into lines of text for the user.
 * AdviseOnLanguages compares the chosen languages with the dictionaries that can be added.
 * AdviseOnPage weighs how much print there is and what share of it can be trusted, and leaves out
 * tips that would not help. Both return their lines and print nothing, so an empty result means
 * that there is nothing to say.
 */
#include "Advice.h"

#include "Trust.h"

#include <Kestrel/RecognizerInfo.h>
#include <Kestrel/Utf8.h>

namespace Kestrel {
namespace {

// The detail goes into the sentence where a number or name is needed: "300" with ResolutionTooLow
// gives "scan at 300 dpi or more". There is no default case, so a tip without a sentence here
// reaches the end, and its detail is shown as it is.
std::string DescribeTip(Tip tip, const std::string& detail)
{
    switch (tip) {
    case Tip::ResolutionTooLow:
        return "the resolution is low; scan at " + detail + " dpi or more";
    case Tip::ResolutionTooHigh:
        return "the resolution is higher than helps; " + detail + " dpi is enough";
    case Tip::TextTooSmall:
        return "the print is very small; scan at a higher resolution";
    case Tip::TooDark:
        return "the letters run together; scan lighter";
    case Tip::TooLight:
        return "the letters are broken; scan darker";
    case Tip::DarkBackground:
        return "the ground behind the text is too dark; scan lighter";
    case Tip::LightBackground:
        return "the ground behind the text is too light; scan darker";
    case Tip::WrongTextStyle:
        return "this does not look like the kind of print that --type names";
    case Tip::WrongLanguage:
        return "few words are known; is the print too small, or in another language than -l names?";
    case Tip::TooManyLanguages:
    case Tip::TooManyLanguagesToDetect:
        return "so many languages make reading slower and worse; name fewer with -l";
    case Tip::ManyLanguagesDetected:
        return detail + " languages were found in one block; name fewer with -l";
    case Tip::LanguageNotDetected:
        return "none of the languages that -l names was found";
    case Tip::UserPatternsUntrained:
        return detail + " holds no taught letters";
    case Tip::UserPatternsOfOtherResolution:
        return detail + " was taught at another resolution";
    case Tip::TextLayerUnusable:
        return "the text of the PDF does not match its print, so the print was read";
    }
    return detail;
}

} // namespace

std::vector<std::string> AdviseOnLanguages(const CTextLanguage& text)
{
    // The commas at both ends make the search below match whole names: ",Latin," is not found in
    // ",OldLatin,".
    constexpr std::string_view OptionalDictionaries = "," KESTREL_OPTIONAL_DICTIONARIES ",";
    std::vector<std::string> advice;
    for (const CRecognitionLanguage& language : text.languages) {
        const std::string name = Vsk::ToUtf8(language.name);
        const auto lacksDictionary = [&](const CLanguageInfo& info) {
            return info.name == name && !info.hasDictionary;
        };
        // A name that ListLanguages does not return gets no tip, since nothing then shows that its
        // dictionary is lacking.
        if (OptionalDictionaries.find(',' + name + ',') != OptionalDictionaries.npos
            && std::ranges::any_of(ListLanguages(), lacksDictionary))
            advice.push_back("tip: " + name
                             + " reads better with its dictionary; add it with: make dictionary LANGUAGE=" + name);
    }
    return advice;
}

std::vector<std::string> AdviseOnPage(const CPageLayout& layout, const CTips& tips)
{
    constexpr int MinLettersOfFullPage = 100;
    constexpr double PoorShare = 0.45;
    const bool isFull = CountPrint(layout) >= MinLettersOfFullPage;
    const double share = GetTrustedShareOfPrint(layout);

    std::vector<std::string> advice;
    // A low share means little on a nearly empty page, so 99 letters bring no warning even at a
    // share of 0.
    const bool isPoor = isFull && share < PoorShare;
    if (isPoor)
        advice.push_back(
            "warning: little of the print could be read; is it too small, or in another language than -l names?");
    for (const auto& [tip, detail] : tips) {
        // This relies on the order of the values in Tip: whatever stands up to LightBackground is
        // taken to concern the scan.
        const bool concernsPicture = tip <= Tip::LightBackground;
        const bool concernsLanguage = tip == Tip::WrongLanguage || tip == Tip::LanguageNotDetected;
        // Nobody needs to scan again what was read well, or to be asked the same twice.
        const bool isIdle = concernsPicture ? !isFull || share >= GoodTrustedShare : isPoor && concernsLanguage;
        // At a share of 0.3 on a full page, the warning has already asked about the language, so
        // both language tips are dropped. On a page of 50 letters there was no warning, so they
        // stay, while those about the picture go.
        if (!isIdle)
            advice.push_back("tip: " + DescribeTip(tip, detail));
    }
    return advice;
}

} // namespace Kestrel
