/*
 * Collects evidence for each candidate language from the words of one block and turns it into a
 * set of languages with a degree of certainty. Evaluate first counts all words, then judges the
 * totals, by stricter or looser rules depending on how many words there are. Languages whose own
 * letters are needed by some words are added to those found by words. Separately, every line gets
 * the languages that fit its letters. DistributeLanguages later uses these results to fill gaps
 * between blocks.
 */
#include "Page/Languages/PageLanguageRecognizer.h"

#include "Graphemes/Languages/ActiveParams.h"

namespace Kestrel {
namespace {

constexpr int MaxLanguagesWithoutDetection = 2;
constexpr int MinWordsForStatistics = 10;
constexpr int MinConfirmedWords = 7;
constexpr int MinCountedLength = 2;
constexpr int MinConfirmedLength = 3;
// Mean lengths of the words that speak for a language.
constexpr double ConvincingLength = 8.5;
constexpr double UsualLength = 3.5;
constexpr double ExclusiveLetterLength = 2.5;

// Latin, Greek and Cyrillic letters of one shape, which may have been read as any of these scripts.
constexpr std::u16string_view SharedShapes = u"aceiopsxyABCEHIKMOPSTXYαικνορυχΑΒΕΖΗΙΚΜΝΟΡΤΥΧасеіорѕхуАВСЕНІКМОРЅТХУ";

// Variants that differ only in language are one reading. This is how a word known to several
// languages is told from a word that could be read in different ways.
bool ReadsTheSame(const CRecognizerTextWordVariant& a, const CRecognizerTextWordVariant& b)
{
    return a.scores == b.scores
           && std::ranges::equal(a.characters, b.characters, {}, &CTextCharacter::character,
                                 &CTextCharacter::character);
}

} // namespace

void CPageLanguageRecognizer::Tally::Add(const CRecognizerTextWordVariant& word)
{
    ++words;
    letters += word.coreLength;
}

CBlockLanguages CPageLanguageRecognizer::GetBlockLanguages(const CRecognizerParams& params)
{
    // Two languages at most are simply taken as they are, since trying both is accepted without
    // detection. The empty result has the default status, Undecided.
    CLanguageIdSet languages = GetLanguageIds(params.textLanguage);
    if (languages.GetCount() > MaxLanguagesWithoutDetection && !languages.Intersects(CjkLanguages())
        && params.flags.Has(ParamsFlag::DetectLanguages))
        return {};
    return { std::move(languages), DetectionStatus::Confident };
}

CPageLanguageRecognizer::CPageLanguageRecognizer(const CTextLanguages& textLanguage)
{
    // The candidates point into the given languages, which must therefore outlive the recognizer.
    for (const CBaseLanguage& language : textLanguage.languages) {
        CLanguageCandidate& candidate = candidates_.emplace_back(CLanguageCandidate{ &language });
        // Only standard dictionaries count as evidence. A candidate without one never collects
        // words and can be found by its letters in a line only.
        for (const CDictionaryDescription& dictionary : language.dictionaries)
            if (dictionary.type == DictionaryType::Standard)
                candidate.dictionaryLanguages.Add(dictionary.languageId);
    }
}

template <class Rule>
CLanguageIdSet CPageLanguageRecognizer::Select(Rule rule) const
{
    CLanguageIdSet selected;
    for (const CLanguageCandidate& candidate : candidates_)
        if (rule(candidate))
            selected.Add(candidate.language->id);
    return selected;
}

CBlockLanguages CPageLanguageRecognizer::Evaluate(const CBlockText& text)
{
    // All words must be counted before any judgement, since the rules compare a language with the
    // totals of the block.
    for (const CRecognizerTextLine& line : text.lines)
        for (const CRecognizerTextWord& word : line.words)
            CountWord(word);
    CBlockLanguages languages = FindByWords();
    // One entry is added per line, in order, even when no language fits.
    for (const CRecognizerTextLine& line : text.lines)
        languages.byLetters.push_back(FindByLetters(line.Text()));
    return languages;
}

CBlockLanguages CPageLanguageRecognizer::FindByWords() const
{
    if (std::ssize(words_) < MinWordsForStatistics)
        return EvaluateFewWords();

    // A language is strong on long words alone, or on a fair share of ordinary ones. With 35
    // confirmed words it needs 5 unambiguous ones of mean length 3.5, as 7 * 5 reaches 35 and 7 *
    // 4 does not. A mean above 8.5 will do with even a single word. Either way the block needs 7
    // confirmed words.
    const CLanguageIdSet strong = Select([this](const CLanguageCandidate& candidate) {
        const Tally& tally = candidate.unambiguousWords;
        const bool isFrequent = tally.words >= 3 && 7 * tally.words >= confirmedWordCount_;
        return confirmedWordCount_ >= MinConfirmedWords
               && (tally.MeanLength() > ConvincingLength || (isFrequent && tally.MeanLength() >= UsualLength));
    });
    if (!strong.IsEmpty())
        return { strong | FindByExclusiveLetters(strong), DetectionStatus::Confident };

    // Weaker evidence: two unambiguous words of more than 3.5 letters on average, whatever the
    // number of confirmed words. Hence the result is only Doubtful.
    const CLanguageIdSet likely = Select([](const CLanguageCandidate& candidate) {
        return candidate.unambiguousWords.words >= 2 && candidate.unambiguousWords.MeanLength() > UsualLength;
    });
    if (!likely.IsEmpty())
        return { likely | FindByExclusiveLetters(likely), DetectionStatus::Doubtful };
    return {};
}

void CPageLanguageRecognizer::CountWord(const CRecognizerTextWord& word)
{
    VSK_ASSERT(!word.variants.empty());
    const CRecognizerTextWordVariant& best = word.Best();
    // Every word is stored, even the shortest, so one-letter words count towards the size of the
    // block though they give no evidence.
    words_.push_back(&word);
    if (best.flags.Has(TextWordFlag::InDictionary) && best.language != 0 && best.coreLength >= MinConfirmedLength)
        ++confirmedWordCount_;
    if (best.coreLength < MinCountedLength)
        return;

    // The languages are split by whether they support the best reading or a competing one.
    CLanguageIdSet ofBestReading;
    CLanguageIdSet ofOtherReadings;
    for (const CRecognizerTextWordVariant& variant : word.variants)
        if (Languages::IsValidId(variant.language))
            (ReadsTheSame(variant, best) ? ofBestReading : ofOtherReadings).Add(variant.language);
    for (CLanguageCandidate& candidate : candidates_) {
        if (!candidate.dictionaryLanguages.Intersects(ofBestReading))
            continue;
        candidate.dictionaryWords.Add(best);
        // All competing readings must belong to this candidate's own dictionaries, which is also
        // true when there are none. A best reading shared by two languages thus counts as
        // unambiguous for both. The algorithm needs both sets in ascending order.
        if (std::ranges::includes(candidate.dictionaryLanguages, ofOtherReadings))
            candidate.unambiguousWords.Add(best);
    }
}

CBlockLanguages CPageLanguageRecognizer::EvaluateFewWords() const
{
    // At least half of the words must be confirmed: 5 of 9 are enough, 4 are not. A block without
    // words passes, but then no language is chosen and the status is FewWords with an empty set.
    if (2 * confirmedWordCount_ < std::ssize(words_))
        return {};
    const auto isChosen = [](const CLanguageCandidate& candidate) {
        return candidate.dictionaryWords.MeanLength() > UsualLength;
    };
    // A single chosen language without any unambiguous word makes the whole result Doubtful.
    const bool isAnyInDoubt = std::ranges::any_of(candidates_, [&](const CLanguageCandidate& candidate) {
        return isChosen(candidate) && candidate.unambiguousWords.words == 0;
    });
    return { Select(isChosen), isAnyInDoubt ? DetectionStatus::Doubtful : DetectionStatus::FewWords };
}

CLanguageIdSet CPageLanguageRecognizer::FindByExclusiveLetters(const CLanguageIdSet& selected) const
{
    Vsk::CUnicodeSet selectedLetters;
    for (const CLanguageCandidate& candidate : candidates_)
        if (selected.Has(candidate.language->id))
            selectedLetters |= candidate.language->letters;
    return Select([&](const CLanguageCandidate& candidate) {
        // For a language already selected this set is empty, so only further languages can be
        // returned.
        const Vsk::CUnicodeSet exclusiveLetters = candidate.language->letters - selectedLetters;
        const auto needsThem = [&](const CRecognizerTextWordVariant& variant) {
            return exclusiveLetters.HasOneOf(variant.Text());
        };
        Tally tally;
        // A word counts only if each of its variants contains an exclusive letter, so that one
        // misread character cannot bring in a language. Without such words the mean is 0 and the
        // language is rejected.
        for (const CRecognizerTextWord* word : words_)
            if (candidate.dictionaryLanguages.Has(word->Best().language) && word->Best().coreLength >= MinCountedLength
                && std::ranges::all_of(word->variants, needsThem))
                tally.Add(word->Best());
        return tally.MeanLength() >= ExclusiveLetterLength;
    });
}

CLanguageIdSet CPageLanguageRecognizer::FindByLetters(std::u16string text) const
{
    // Letters of ambiguous shape and characters that no candidate has, such as those outside every
    // alphabet here, would distort the share below.
    std::erase_if(
        text,
        [&](char16_t c) {
            return SharedShapes.find(c) != std::u16string_view::npos
                   || std::ranges::none_of(
                       candidates_,
                       [c](const CLanguageCandidate& candidate) { return candidate.language->letters.Has(c); });
        });
    return Select([&](const CLanguageCandidate& candidate) {
        const auto isOwn = [&](char16_t c) { return candidate.language->letters.Has(c); };
        // More than half of the remaining letters are required: 5 of 9, but not 4 of 8. If nothing
        // remains, no language is selected.
        return 2 * std::ranges::count_if(text, isOwn) > std::ssize(text);
    });
}

void DistributeLanguages(const CLanguageIdSet& confirmed, const CLanguageIdSet& found,
                         std::span<CBlockLanguages> blocks)
{
    for (CBlockLanguages& block : blocks) {
        // A confident block keeps its own findings; every other one also gets the languages
        // confirmed elsewhere.
        if (block.status != DetectionStatus::Confident)
            block.languages |= confirmed;
        // The less certain findings go to undecided blocks, or to all blocks when nothing was
        // confirmed. The status of a block is left as it was.
        if (confirmed.IsEmpty() || block.status == DetectionStatus::Undecided)
            block.languages |= found;
        // A name, or a language without a dictionary, in letters that no other line has.
        if (!block.languages.IsEmpty())
            for (const CLanguageIdSet& ofLine : block.byLetters)
                if (!block.languages.Intersects(ofLine))
                    block.languages |= ofLine;
    }
}

} // namespace Kestrel
