/*
 * Turns what the dictionaries know into new readings, and recognised words into dictionary
 * entries. A reading is sent as a request to the model's processor; each answer that fits the
 * marks, the joints and the alphabet yields a copy of the reading, which is then confirmed: flags
 * and weight are set, the letters are narrowed to the dictionary's spelling, and the parts of a
 * compound are measured. The acceptance test must come before confirming, because the writing step
 * relies on the neighbouring mark being there. Learned words go to the analyzer's cache
 * dictionary.
 */
#include "Context/Dictionaries/Speller.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Dictionaries/DictionaryRequestProcessor.h"
#include "Context/Dictionaries/OneLetterWords.h"
#include "Context/Fragments/ContextFragment.h"
#include "Context/Models/LetterMatching.h"
#include "Context/Models/Model.h"
#include "Context/Variants/LetterCaseSets.h"
#include "Lines/Graph/ImageSplitter.h"

#include <functional>

namespace Kestrel {

using Morphology::MatchKind;

namespace {

constexpr int MinSlashQuality = 30;
// The raster classifier alone readily takes an italic stem for a slash.
constexpr int MinRasterSlashQuality = 50;
// Listings are full of names and codes that only look like words.
constexpr int ListingTrustDivisor = 5;

// The mark next to the word that a dictionary entry includes.
struct CAdjacentMark {
    int index;
    char16_t character;
};

// The index can fall outside the reading: -1 before a word that starts at 0, or the letter count
// after a word that ends the reading. IsResultAcceptable turns such answers down. For a word from
// 2 up to 5, before is 1 and after is 5; right-to-left text swaps the two.
std::optional<CAdjacentMark> GetAdjacentMark(const CContextVariant& variant, MatchKind kind)
{
    int before = variant.wordStart - 1;
    int after = variant.wordEnd;
    if (variant.model->IsRightToLeft())
        std::swap(before, after);
    switch (kind) {
    case MatchKind::AfterHyphen:
        return CAdjacentMark{ before, u'-' };
    case MatchKind::BeforeHyphen:
        return CAdjacentMark{ after, u'-' };
    case MatchKind::BeforeFullStop:
        return CAdjacentMark{ after, u'.' };
    case MatchKind::Plain:
        break;
    }
    return std::nullopt;
}

// Almost any noise splits into words at a speck, so the joints of a compound must be well read.
bool IsDoubtfulJoint(const CLetter& letter)
{
    if (letter.Offers(u'-') && !letter.cell->HasReliableHyphen())
        return true;
    constexpr VariantFlags Classifiers{ VariantFlag::Cache, VariantFlag::Omnifont, VariantFlag::Raster,
                                        VariantFlag::Contour };
    // Raster must be the only one of the four classifiers that proposed the choice. A slash of
    // quality 40 is then doubtful, but passes if another classifier also found it.
    const bool isRasterOnly = (letter.Chosen().flags & Classifiers) == VariantFlag::Raster;
    return letter.Offers(u'/') && letter.Quality() < (isRasterOnly ? MinRasterSlashQuality : MinSlashQuality);
}

// Asks all languages of the text, not just the model's own, since the word may come from a list of
// another one.
bool IsIgnorable(const CContextVariant& variant, char16_t c)
{
    return std::ranges::any_of(
        variant.Analyzer().TextLanguage().languages,
        [=](const CBaseLanguage& language) { return language.ignorableLetters.Has(c); });
}

// Letters and dictionary text go in step, so the text needs a character for each letter of the
// word. Where the dictionary's character is ignorable, the reading's own evidence wins: a possible
// carry symbol first, then whichever ignorable alternatives it has. Elsewhere the letter becomes
// the dictionary's character.
void WriteWord(CContextVariant& variant, const CDictionaryResult& result)
{
    const auto isIgnorable = [&](char16_t c) { return IsIgnorable(variant, c); };
    for (int i = 0; i < variant.WordLength(); ++i) {
        CLetter& letter = variant.Word()[i];
        const char16_t c = result.text[i];
        // The dictionary has no opinion on which of the characters that it passes over is meant.
        if (isIgnorable(c) && letter.Offers(Unicode::CarrySymbol))
            letter.alternatives = Unicode::CarrySymbol;
        else if (isIgnorable(c) && std::ranges::any_of(letter.alternatives, isIgnorable))
            std::erase_if(letter.alternatives, std::not_fn(isIgnorable));
        else
            letter.alternatives = c;
        // Tested after the narrowing, so that a carry symbol which was just discarded leaves no
        // hyphenation mark.
        if (letter.Offers(Unicode::CarrySymbol))
            letter.flags.Set(LetterFlag::Hyphenation);
    }
    if (const std::optional<CAdjacentMark> mark = GetAdjacentMark(variant, result.kind))
        variant.letters[mark->index].alternatives = mark->character;
}

// A joint of length 0 has no character of its own, so only the cut before the next part can hold
// the space. Otherwise the joint must be a slash, a hyphen or a dash, and the space after it
// counts only if its grapheme has fewer than two translations.
bool IsAtSpace(const CLetter& letter, const Morphology::CJoint& joint)
{
    const auto isSpace = [](const CImageSplitter& cut) { return cut.space.isPossible || cut.space.isSure; };
    if (joint.length == 0)
        return isSpace(letter.cell->StartCut());
    const bool hasOneReading = GetGlobalTranslationTable().GetTranslations(letter.grapheme).size() < 2;
    return "\\ / - --"_grids.Has(letter.grapheme)
           && (isSpace(letter.cell->StartCut()) || (hasOneReading && isSpace(letter.cell->EndCut())));
}

// A compound is no better evidence than its shortest part.
void MarkJoints(CContextVariant& variant, std::span<const Morphology::CJoint> joints)
{
    variant.flags.Set(ReadingFlag::CompoundWord);
    int partStart = 0;
    for (const Morphology::CJoint& joint : joints) {
        CLetter& letter = variant.Word()[joint.start];
        // Joints must come in ascending order, or the difference would be negative. With joints at
        // 3 (length 0) and 7 (length 1), the parts before them have 3 - 0 = 3 and 7 - 3 = 4
        // letters, so the count falls to 3 at most.
        variant.builtLetterCount = std::min(variant.builtLetterCount, joint.start - partStart);
        partStart = joint.start + joint.length;
        // With no joint character to carry the mark, the first letter of the next part takes it.
        if (joint.length == 0)
            letter.flags.Set(LetterFlag::CompoundJointBefore);
        if (IsAtSpace(letter, joint)) {
            // One joint at a space settles the matter; later joints are neither marked nor
            // measured.
            variant.flags.Set(ReadingFlag::SplitAtSpace);
            break;
        }
    }
    variant.builtLetterCount = std::min(variant.builtLetterCount, variant.WordLength() + 1 - partStart);
}

void Confirm(CContextVariant& variant, const CDictionaryResult& result)
{
    variant.flags.Set(ReadingFlag::DictionaryWord);
    variant.flags.Set(ReadingFlag::IrregularWord, result.isIrregular);
    variant.flags.Set(ReadingFlag::MarkedDictionaryWord, result.isName);
    variant.flags.Set(ReadingFlag::Abbreviation, result.kind == MatchKind::BeforeFullStop);
    const bool isListing = variant.fragment->LineFlags().Has(TextType::NoSpacingRules);
    // In a listing a weight of 100 counts as 20. The division drops the remainder, so a weight
    // below 5 becomes 0.
    variant.lengthWeightPercent = isListing ? result.weight / ListingTrustDivisor : result.weight;
    variant.unknownTrigrams = 0;
    variant.sourceTag = result.language;
    WriteWord(variant, result);
    if (!result.joints.empty())
        MarkJoints(variant, result.joints);
}

} // namespace

bool IsResultAcceptable(const CContextVariant& variant, const CDictionaryResult& result)
{
    if (result.weight <= 0)
        return false;
    if (const std::optional<CAdjacentMark> mark = GetAdjacentMark(variant, result.kind)) {
        // The bounds are tested first, since the letter is looked up right after. An entry that
        // has its mark skips the one-letter test below: the mark itself bears it out.
        if (mark->index < 0 || mark->index == variant.LetterCount()
            || !variant.letters[mark->index].Offers(mark->character))
            return false;
    } else if (result.text.size() == 1 && !IsOneLetterWord(result.text.front(), variant.Word().front().language)) {
        return false;
    }
    // For a compound the whole word is tested, so one doubtful hyphen or slash anywhere in it is
    // enough to refuse the answer.
    return result.joints.empty() || std::ranges::none_of(variant.Word(), IsDoubtfulJoint);
}

// The model must have a dictionary processor, as the pointer is used without a test. One reading
// can yield several words, and each goes to the front, so the list runs in the reverse order of
// finding.
CVariantList CheckWords(const CModel& model, CVariantList& variants, bool search)
{
    // Nothing else is left of a word whose soft hyphen the host counts among the punctuation.
    const auto isLineBreak = [](const CLetter& letter) { return letter.Offers(Unicode::NewLineSymbol); };
    CVariantList words;
    for (CContextVariant& variant : variants) {
        // A reading whose word part is empty is skipped here too, because all_of is true of an
        // empty range.
        if (variant.Has(ReadingFlag::DictionaryDisabled) || std::ranges::all_of(variant.Word(), isLineBreak))
            continue;
        const CDictionaryRequest request(variant);
        for (const CDictionaryResult& result : model.DictionaryRequestProcessor()->ProcessRequest(request, search)) {
            if (IsResultAcceptable(variant, result) && model.Alphabets().Body().HasAllOf(result.text)) {
                // Set before the copy is taken, so the new reading carries the mark as well as the
                // one it came from.
                variant.flags.Set(ReadingFlag::HasDictionaryCorrection);
                Confirm(words.emplace_front(variant), result);
            }
        }
    }
    return words;
}

void LearnRecognizedWord(const CContextVariant& variant)
{
    const CModel& model = *variant.model;
    std::u16string word;
    for (const CLetter& letter : variant.Word()) {
        const char16_t c = letter.Character();
        if (c != Unicode::NewLineSymbol && c != Unicode::CarrySymbol && !model.ExtraBodyCharacters().Has(c))
            word += c;
    }
    // The steps below take the first character and the rest after it, so they need a word that is
    // not empty.
    if (word.empty())
        return;
    // The letters of a reading run in the order of print, while the cache takes the word in
    // reading order.
    if (model.IsRightToLeft())
        std::ranges::reverse(word);
    // The capital may be only that of a sentence; the word in small letters stands for both.
    if (LetterCaseSet(CaseMask::LowerOrCaseless).HasAllOf(std::u16string_view(word).substr(1)))
        word.front() = Unicode::ConvertToLowerCase(word.front(), model.GetLanguageId(), Unicode::SymbolPosition::First);
    model.Analyzer().CacheDictionary().AddWord(word, Morphology::LearnedWords, model.GetLanguageId());
}

} // namespace Kestrel
