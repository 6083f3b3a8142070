// How a model chooses the readings to put before its dictionaries.
#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Dictionaries/DictionaryRequestProcessor.h"
#include "Context/Dictionaries/Speller.h"
#include "Context/Models/CharacterSets.h"
#include "Context/Models/LetterMatching.h"
#include "Context/Models/Model.h"
#include "Graphemes/Shapes/NamedGridSets.h"

namespace Kestrel {

namespace {

// A word needs more than so many letters for each wildcard, or a match would prove nothing.
constexpr int LettersPerWildcard = 5;
// One wildcard thus needs a word of at least four letters here, against six under the ordinary
// limit.
constexpr int LettersPerWildcardInStrictLanguage = 3;
constexpr int MinDottedIQuality = 30;
constexpr int MaxDottedIs = 2;

// Whether enough is known of each part of a compound.
bool ArePartsLegible(std::span<const CLetter> word, int lettersPerWildcard)
{
    // A hyphen that may be a carry symbol does not end a part, so a word divided at a line end is
    // judged as a whole.
    const auto isSeparator = [](const CLetter& letter) {
        return letter.Offers(CharacterSets::Separators()) && !letter.Offers(Unicode::CarrySymbol);
    };
    while (!word.empty()) {
        const std::span<const CLetter> part(word.begin(), std::ranges::find_if(word, isSeparator));
        int letters = 0;
        int wildcards = 0;
        int stemRuns = 0;
        for (const CLetter& letter : part) {
            letters += !letter.Offers(Unicode::CarrySymbol) && !letter.Offers(Unicode::NewLineSymbol);
            wildcards += letter.grapheme == UnknownGrid;
            stemRuns += StemRunGrids().Has(letter.grapheme);
        }
        // A long compound cannot make up for one poor part: with the ordinary limit, a part of
        // four letters with one wildcard fails (4 <= 5). So does a part of five letters with three
        // stem runs (5 < 6). Empty parts between adjacent separators pass.
        if (letters > 0 && (letters <= lettersPerWildcard * wildcards || letters < 2 * stemRuns))
            return false;
        // Skips the part and its separator. After the last part there is no separator, and the
        // minimum keeps the offset within the word.
        word = word.subspan(std::min(part.size() + 1, word.size()));
    }
    return true;
}

// An open letter may be different letters, not just the two cases of one.
bool IsOpenLetter(const CContextVariant& variant, int index)
{
    const CLetter& letter = variant.letters[index];
    const std::u16string& choices = letter.alternatives;
    return letter.IsAmbiguous() && !letter.Offers(Unicode::CarrySymbol)
           && !(choices.size() == 2
                && Unicode::AreCaseInsensitiveEqual(choices[0], choices[1], letter.language,
                                                    variant.PositionInWord(index)));
}

bool HasOpenLetter(const CContextVariant& variant, const CGridSet* amongGraphemes = nullptr)
{
    for (int i = variant.wordStart; i < variant.wordEnd; ++i)
        if ((!amongGraphemes || amongGraphemes->Has(variant.letters[i].grapheme)) && IsOpenLetter(variant, i))
            return true;
    return false;
}

size_t CountAlternatives(const CContextVariant& variant)
{
    // Alternatives are only compared in number: PrepareForWordCheck uses the total to see whether
    // the trigrams narrowed anything.
    size_t count = 0;
    for (const CLetter& letter : variant.letters)
        count += letter.alternatives.size();
    return count;
}

bool MayBeSmallL(const CLetter& letter)
{
    // A letter already settled as l does not count, since there is nothing left to decide.
    return letter.IsAmbiguous() && letter.Offers(u'l');
}

// A letter that may be an l.
struct CStick {
    // Counted from the start of the reading, not of the word.
    int index;
    // How well its cell reads as an i.
    int dottedQuality;
    bool isL = true;
};

std::vector<CStick> FindSticks(const CContextVariant& variant)
{
    std::vector<CStick> sticks;
    for (int i = variant.wordStart; i < variant.wordEnd; ++i) {
        const CLetter& letter = variant.letters[i];
        if (MayBeSmallL(letter) && !IsUserGrid(letter.grapheme)) {
            const CRecVariant* dotted = letter.cell->result.FindGrapheme("i"_grid);
            // A cell without an i among its results gets 0, which is below MinDottedIQuality, so
            // AddDottedReadings will not pick it.
            sticks.push_back({ i, dotted ? dotted->quality : 0 });
        }
    }
    return sticks;
}

template <class IsL>
CContextVariant SettleSticks(CContextVariant variant, std::span<const CStick> sticks, IsL isL)
{
    // Works on its own copy of the reading. Sticks are ambiguous, so those that lose the l still
    // have another alternative.
    for (const CStick& stick : sticks)
        if (isL(stick))
            variant.letters[stick.index].alternatives = u'l';
        else
            Drop(variant.letters[stick.index], u'l');
    return variant;
}

// The readings in which the one or two sticks that look most like an i are not an l.
void AddDottedReadings(const CContextVariant& variant, std::vector<CStick> sticks, CVariantList& readings)
{
    // At least one stick stays an l: two sticks allow one pick, three or more allow two.
    const int count = std::min(static_cast<int>(sticks.size()) - 1, MaxDottedIs);
    for (int picked = 0; picked < count; ++picked) {
        // Picks add up. With qualities 80, 40 and 20, the first reading turns the 80 and the
        // second turns both the 80 and the 40. Sticks already turned count as 0.
        CStick& pick = *std::ranges::max_element(
            sticks, {}, [](const CStick& stick) { return stick.isL ? stick.dottedQuality : 0; });
        if (!pick.isL || pick.dottedQuality < MinDottedIQuality)
            return;
        pick.isL = false;
        // When only the first letter of the word is turned, ExpandSmallL has already added that
        // reading if the model reads a natural language.
        if (picked > 0 || pick.index != variant.wordStart)
            readings.push_back(SettleSticks(variant, sticks, [](const CStick& stick) { return stick.isL; }));
    }
}

} // namespace

std::unique_ptr<CDictionaryRequestProcessor> CModel::CreateDictionaryRequestProcessor() const
{
    using enum CTokenForm::Dictionary;
    // Without a processor, CollectVariants skips the dictionary check altogether.
    if (form_.dictionary == None)
        return nullptr;
    const auto& cache = analyzer_.CacheDictionary();
    if (form_.dictionary == MixedWords)
        return CDictionaryRequestProcessor::ForMixedWords(analyzer_.TextLanguage(), cache);
    // The calls below index one or two languages. Mixed words have returned by now, as they go by
    // the language of the text instead.
    VSK_ASSERT(languages_.size() == 1 || languages_.size() == 2);
    const bool allowsNumbersInCompounds = form_.dictionary == WordsAndNumbers;
    return SingleLanguage()
               ? CDictionaryRequestProcessor::ForLanguage(*SingleLanguage(), cache, allowsNumbersInCompounds)
               : CDictionaryRequestProcessor::ForLanguagePair(*languages_[0], *languages_[1], cache,
                                                              allowsNumbersInCompounds);
}

bool CModel::IsDictionaryCandidate(const CContextVariant& variant) const
{
    if (variant.Has(ReadingFlag::DictionaryDisabled) || !AllStandAt(variant.Word(), ScriptPosition::Normal))
        return false;
    const bool isStrict = requiresDictionary_ && !analyzer_.HasOption(ContextOption::NoMachineGuidance);
    // In strict mode a single wildcard is accepted from two letters on, without looking at the
    // parts of the word.
    if (isStrict && variant.unknownCount == 1 && variant.WordLength() >= 2)
        return true;
    const int lettersPerWildcard = isStrict ? LettersPerWildcardInStrictLanguage : LettersPerWildcard;
    // With the ordinary limit, one wildcard needs six letters, since 5 > 5 fails. An empty word is
    // never a candidate, because 0 > 0 fails too.
    return variant.WordLength() > lettersPerWildcard * variant.unknownCount
           && ArePartsLegible(variant.Word(), lettersPerWildcard);
}

// The best path is first tried as what it most plainly spells; the others are searched with all their alternatives.
void CModel::CheckInDictionary()
{
    CVariantList toCheck;
    CVariantList toSearch;
    for (auto next = variants_.begin(); next != variants_.end();) {
        // The iterator moves on before the splice, which takes the node into another list.
        // Readings that are no candidates stay in variants_, where KeepUnconfirmed decides on
        // them.
        const auto variant = next++;
        if (!IsDictionaryCandidate(*variant))
            continue;
        // If search is not allowed, every candidate is checked instead, even one with wildcards or
        // from a lesser path.
        const bool isChecked =
            !dictionary_->AllowsSearch()
            || (dictionary_->AllowsExactCheck() && variant->unknownCount == 0 && variant->ordinal == 0);
        CVariantList& list = isChecked ? toCheck : toSearch;
        list.splice(list.end(), variants_, variant);
    }
    // Only the readings to be checked are narrowed; those to be searched go in with all their
    // alternatives.
    PrepareForWordCheck(toCheck);
    Spell(toCheck, false);
    Spell(toSearch, true);
}

void CModel::Spell(CVariantList& variants, bool search)
{
    if (variants.empty())
        return;
    CVariantList words = CheckWords(*this, variants, search);
    // What the dictionary gives back has to meet the same conditions as what was put to it.
    KeepIf(words, [this](const CContextVariant& word) { return IsDictionaryCandidate(word); });
    // The words found go ahead of the readings they came from. Those are put back as well, so a
    // reading that can do without a dictionary survives a failed lookup.
    variants_.splice(variants_.end(), words);
    variants_.splice(variants_.end(), variants);
}

void CModel::PrepareForWordCheck(CVariantList& variants) const
{
    for (auto variant = variants.begin(); variant != variants.end(); ++variant) {
        // A reading with an open letter among the stem runs is not expanded, and the loop at the
        // end bars it from the dictionary.
        if (!HasOpenLetter(*variant) || HasOpenLetter(*variant, &StemRunGrids()))
            continue;
        if (const std::optional<CContextVariant> second = CreateTrigramCandidate(*variant, true)) {
            // New readings go in before the current one, so this loop does not expand them again.
            variants.splice(variant, ExpandSmallL(*second));
            variants.insert(variant, *second);
        }
        // CreateTrigramCandidate may change the reading it is given, so the question is asked
        // anew.
        if (!HasOpenLetter(*variant))
            continue;
        // The sticks are expanded before the trigrams narrow the letters, and again afterwards
        // only if something was narrowed; otherwise the same readings would come twice.
        variants.splice(variant, ExpandSmallL(*variant));
        const size_t choicesBefore = CountAlternatives(*variant);
        CheckTrigrams(*variant, true);
        if (CountAlternatives(*variant) != choicesBefore)
            variants.splice(variant, ExpandSmallL(*variant));
    }
    // A reading that still leaves a letter open has no single spelling to look up. It stays in the
    // list, but IsDictionaryCandidate refuses it from now on.
    for (CContextVariant& variant : variants)
        if (HasOpenLetter(variant))
            variant.flags.Set(ReadingFlag::DictionaryDisabled);
}

// The likely ways to read the sticks of a word, each of use only if a dictionary confirms it.
CVariantList CModel::ExpandSmallL(const CContextVariant& variant) const
{
    if (std::ranges::none_of(variant.Word(), MayBeSmallL))
        return {};
    CVariantList narrowed{ variant };
    // The flag is set on the copy and passes to all readings made from it, so KeepUnconfirmed
    // discards those that find no match. The caller's reading is unaffected.
    narrowed.front().flags.Set(ReadingFlag::NeedsDictionary);
    ProcessDictionaryCandidates(narrowed);
    const CContextVariant& word = narrowed.front();
    const std::vector<CStick> sticks = FindSticks(word);
    // The spelling habits may have settled all the sticks, and FindSticks leaves out user
    // graphemes. The narrowed reading is then the only result.
    if (sticks.empty())
        return narrowed;

    CVariantList readings;
    if (HasIdentifierLanguage() && word.WordLength() > 1)
        readings.push_back(SettleSticks(word, sticks, [](const CStick&) { return false; }));
    // With a single stick at the start of a longer word, this would repeat the reading above. For
    // a one-letter word that reading was not made, so it is added here.
    if (HasIdentifierLanguage() && sticks.front().index == word.wordStart && (sticks.size() > 1 || readings.empty()))
        readings.push_back(
            SettleSticks(word, sticks, [&](const CStick& stick) { return stick.index != word.wordStart; }));
    AddDottedReadings(word, sticks, readings);
    readings.push_back(SettleSticks(word, sticks, [](const CStick&) { return true; }));
    return readings;
}

} // namespace Kestrel
