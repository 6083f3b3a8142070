/*
 * Sorts languages by script, looking in the letters of each for one letter that stands for a whole
 * alphabet, and derives from this how a page is laid out. ChoosePageScript gives one script for a
 * set of languages. FindWritings divides the languages into such sets, one for each alphabet, and
 * has ChoosePageScript judge each. The sets are copies, so the caller's parameters stay as they
 * were.
 */
#include "Layout/PageScript.h"

#include <algorithm>

namespace Kestrel {

namespace {

struct CAlphabet {
    // Stands for all of them.
    char16_t letter;
    Lettering lettering;
};

// Those without capitals.
constexpr CAlphabet Alphabets[] = {
    { u'\u05D0', Lettering::Square },  { u'\u0E01', Lettering::Stacked }, { u'\u0627', Lettering::Joined },
    { u'가', Lettering::Ideographic }, { u'一', Lettering::Ideographic },
};

bool IsIn(char16_t letter, const CRecognitionLanguage& language)
{
    return language.letters.find(letter) != std::u16string::npos;
}

// Null for one with capitals.
const CAlphabet* FindAlphabet(const CRecognitionLanguage& language)
{
    // The first match decides, so the order of the table matters for a language with letters of
    // two alphabets. Hangul and Chinese characters have entries of their own, and FindWritings,
    // which compares the pointers, keeps them apart though their lettering is the same.
    const auto found =
        std::ranges::find_if(Alphabets, [&](const CAlphabet& alphabet) { return IsIn(alphabet.letter, language); });
    return found != std::end(Alphabets) ? found : nullptr;
}

Lettering GetLettering(const CRecognitionLanguage& language)
{
    const CAlphabet* const alphabet = FindAlphabet(language);
    return alphabet != nullptr ? alphabet->lettering : Lettering::Cased;
}

} // namespace

// One language is enough to decide for the whole set: ideographs come before all else, and
// capitals count only where nothing else is found.
CPageScript ChoosePageScript(const CRecognizerParams& params)
{
    const std::vector<CRecognitionLanguage>& languages = params.textLanguage.languages;
    const auto has = [&](Lettering lettering) { return std::ranges::count(languages, lettering, GetLettering) > 0; };
    const bool isOrdinaryPrint = params.textStyle == TextStyle::Normal;
    if (has(Lettering::Ideographic)) {
        const auto hasKana = [](const CRecognitionLanguage& language) { return IsIn(u'あ', language); };
        // A file of user patterns belongs to one set of parameters.
        return { .lettering = Lettering::Ideographic,
                 .closesUpLetters = isOrdinaryPrint,
                 .hasFurigana = std::ranges::any_of(languages, hasKana),
                 .partsEuropeanLines = has(Lettering::Cased) && params.userPatternsFile.empty() };
    }
    // The order settles mixed sets: Arabic with Hebrew is laid out as Joined.
    for (const Lettering lettering : { Lettering::Joined, Lettering::Stacked, Lettering::Square })
        if (has(lettering))
            return { .lettering = lettering,
                     .isRightToLeft = params.textLanguage.isRightToLeft,
                     .closesUpLetters = false };
    return { .closesUpLetters = isOrdinaryPrint, .partsTouchingLetters = !params.IsFast() };
}

std::vector<CWriting> FindWritings(const CRecognizerParams& params)
{
    const std::vector<CRecognitionLanguage>& all = params.textLanguage.languages;
    // Null stands for all languages with capitals together, and puts their set first.
    std::vector<const CAlphabet*> alphabets{ nullptr };
    for (const CRecognitionLanguage& language : all)
        if (std::ranges::count(alphabets, FindAlphabet(language)) == 0)
            alphabets.push_back(FindAlphabet(language));

    const auto isLatin = [](const CRecognitionLanguage& language) { return IsIn(u'a', language); };
    const bool hasLatin = std::ranges::any_of(all, isLatin);
    std::vector<CRecognizerParams> parts;
    for (const CAlphabet* const alphabet : alphabets) {
        CRecognizerParams part = params;
        std::vector<CRecognitionLanguage>& languages = part.textLanguage.languages;
        const auto isOwn = [&](const CRecognitionLanguage& language) { return FindAlphabet(language) == alphabet; };
        // English, Russian and Hebrew give English with Russian, then Hebrew with English; Russian
        // is dropped from the second because a Latin language is there. Without English, Russian
        // would go with Hebrew.
        std::erase_if(languages, [&](const CRecognitionLanguage& language) {
            const bool mayGoWithAny = FindAlphabet(language) == nullptr && isLatin(language) == hasLatin;
            return !isOwn(language) && !mayGoWithAny;
        });
        // The set's own languages must come first, as the direction is taken from the front one.
        std::ranges::stable_partition(languages, isOwn);
        if (languages.empty())
            continue; // none with capitals
        part.textLanguage.isRightToLeft = languages.front().isRightToLeft;
        parts.push_back(std::move(part));
    }
    // English and Hebrew need no further set, since the Hebrew one holds both. With no languages
    // at all this still adds one, so the result is never empty.
    const auto hasAll = [&](const CRecognizerParams& part) { return part.textLanguage.languages.size() == all.size(); };
    if (std::ranges::none_of(parts, hasAll))
        parts.push_back(params);

    // Asked of all languages, not of each set: the Arabic set has to know of Hebrew that it does
    // not contain itself.
    const bool hasEvenLetters = std::ranges::any_of(all, [](const CRecognitionLanguage& language) {
        return GetLettering(language) == Lettering::Square || GetLettering(language) == Lettering::Stacked;
    });
    std::vector<CWriting> writings;
    for (CRecognizerParams& part : parts) {
        // Has to come before the part is moved away below.
        CPageScript script = ChoosePageScript(part);
        script.hasEvenLetters = hasEvenLetters;
        writings.push_back({ std::move(part), script });
    }
    return writings;
}

CRecognizerParams WithoutIdeographs(CRecognizerParams params)
{
    // Takes out Hebrew, Thai and Arabic too, not just the ideographs.
    std::erase_if(params.textLanguage.languages,
                  [](const CRecognitionLanguage& language) { return GetLettering(language) != Lettering::Cased; });
    if (params.textLanguage.languages.empty())
        params.textLanguage = CTextLanguage::FromNames("English");
    // The file belongs to the ideographic set.
    params.userPatternsFile.clear();
    params.flags.Clear(ParamsFlag::TrainUserPatterns);
    return params;
}

} // namespace Kestrel
