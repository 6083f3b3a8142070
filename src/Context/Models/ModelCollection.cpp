// What a model does with a batch of readings before it hands them to its language processor.
#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Fragments/ContextFragment.h"
#include "Context/Models/CharacterSets.h"
#include "Context/Models/LetterMatching.h"
#include "Context/Models/Model.h"
#include "Context/Variants/LayerReadings.h"
#include "Lines/Graph/ImageSplitter.h"

namespace Kestrel {

namespace {

// So many equal fillers before or after a word are a leader.
constexpr int MinLeadingLeaderLength = 5;
constexpr int MinTrailingLeaderLength = 6;

bool OffersSmallLetter(const CContextVariant& variant)
{
    // Looks at the marks around the word too, since letters holds the whole reading.
    return AnyOffers(variant.letters, LettersSets::LowercaseLetters());
}

bool ServesCase(const CTranslationTable& table, GridId grapheme, char16_t c, bool isSmallCaps)
{
    // One translation must both serve the case and hold the character; two that each meet one
    // condition do not count.
    return std::ranges::any_of(
        table.GetTranslations(grapheme),
        [=](const CTranslation& translation) { return translation.ServesCase(isSmallCaps) && translation.Holds(c); });
}

bool CanBeReadInCase(const CContextVariant& variant, const CTranslationTable& table, bool isSmallCaps)
{
    return std::ranges::all_of(
        variant.letters,
        [&](const CLetter& letter) {
            // Only the first alternative is tested. ReadInCase relies on this: the tested
            // character survives its filter, so no letter is left without alternatives. Unknown
            // graphemes fit either case.
            return letter.grapheme == UnknownGrid
                   || ServesCase(table, letter.grapheme, letter.alternatives.front(), isSmallCaps);
        });
}

void ReadInCase(CContextVariant& variant, const CTranslationTable& table, bool isSmallCaps)
{
    variant.flags.Set(ReadingFlag::AlternateCase, isSmallCaps);
    for (CLetter& letter : variant.letters) {
        // Unknown graphemes passed CanBeReadInCase untested, so filtering them here could leave
        // them with no alternatives.
        if (letter.IsAmbiguous() && letter.grapheme != UnknownGrid) {
            std::erase_if(
                letter.alternatives, [&](char16_t c) { return !ServesCase(table, letter.grapheme, c, isSmallCaps); });
        }
    }
}

// Keeps the readings that a dictionary confirmed and those that can do without.
bool KeepUnconfirmed(CContextVariant& variant)
{
    if (variant.IsDictionaryWord())
        return true;
    // An unconfirmed reading loses the carry symbol from its letters and is discarded as soon as
    // Drop returns false for one of them. The predicate therefore changes the readings it keeps.
    return !variant.Has(ReadingFlag::NeedsDictionary)
           && std::ranges::all_of(variant.letters, [](CLetter& letter) { return Drop(letter, Unicode::CarrySymbol); });
}

bool IsKnownPunctuation(const CContextVariant& variant, int from, int to, const CPunctSet& patterns,
                        int minLeaderLength)
{
    // An inverted range counts as empty too. CheckPunctuation can pass one when it adds a full
    // stop to a word at the very edge of the reading.
    if (from >= to)
        return true;
    if (!AllStandAt(variant.Letters(from, to), ScriptPosition::Normal))
        return false;
    // Five equal fillers pass as a leader before a word; after it, five still need a matching
    // pattern and six do not.
    return patterns.FindPattern(variant, from, to, variant.fragment->LineFlags().Has(TextType::Typewriter))
           || (to - from >= minLeaderLength && variant.FindCommonCharacter(from, to, CharacterSets::Fillers()) != 0);
}

// An apostrophe that had to be cut off its neighbour is more likely a serif.
bool HasTouchingApostrophe(std::span<const CLetter> letters)
{
    return std::ranges::any_of(
        letters, [](const CLetter& letter) { return letter.Offers(u'\'') && letter.cell->HasInkCut(); });
}

} // namespace

void CModel::CollectVariants(CVariantList& result)
{
    if (variants_.empty())
        return;
    const bool makesCorrections = !analyzer_.HasOption(ContextOption::NoCorrections);
    // Readings are settled on one case first, so that the later steps choose only among letters of
    // that case.
    if (makesCorrections)
        AddSmallCapsReadings();
    KeepIf(variants_, NarrowByTextLayer);
    // Must come before KeepUnconfirmed, which discards readings flagged NeedsDictionary unless a
    // dictionary has confirmed them by then.
    if (dictionary_)
        CheckInDictionary();
    KeepIf(variants_, KeepUnconfirmed);
    if (trigrams_)
        CheckTrigramsOfAll();
    // Narrowing may have taken the last small letter from a small-caps reading, and then nothing
    // in it calls for small capitals any more.
    KeepIf(variants_,
           [](const CContextVariant& variant) { return !variant.IsSmallCaps() || OffersSmallLetter(variant); });
    if (makesCorrections) {
        // Punctuation is judged before the old-style digit copies are made, so that the copies
        // inherit the flags.
        for (CContextVariant& variant : variants_)
            CheckPunctuation(variant);
        AddOldStyleDigitReadings();
    }
    MarkSuspiciousVariants(variants_);
    ComputeLengthWeights();
    // Moves the readings out and leaves variants_ empty, so the next call deals only with what was
    // kept since.
    result.splice(result.end(), variants_);
}

// The shape of a capital may be a small capital. A word is set in these throughout or not at all.
void CModel::AddSmallCapsReadings()
{
    if (analyzer_.HasOption(ContextOption::NoHeightStatistics)
        || fragment_->LineFlags().HasAny(SpecialTextTypes | TextType::NoSpacingRules))
        return;
    const CTranslationTable& table = analyzer_.TranslationTable();
    // A reading that offers a small letter is replaced by up to two: a small-caps copy, then the
    // ordinary one. If it fits neither case, it disappears. Copies go in before the current
    // position and are not visited again.
    for (auto variant = variants_.begin(); variant != variants_.end();) {
        if (!OffersSmallLetter(*variant)) {
            ++variant;
            continue;
        }
        // The copy has to be taken before the original is narrowed below, because that removes the
        // alternatives the small-caps reading needs.
        if (CanBeReadInCase(*variant, table, true))
            ReadInCase(*variants_.insert(variant, *variant), table, true);
        if (CanBeReadInCase(*variant, table, false))
            ReadInCase(*variant++, table, false);
        else
            variant = variants_.erase(variant);
    }
}

void CModel::CheckPunctuation(CContextVariant& variant) const
{
    if (!form_.punctuation)
        return;
    const auto& [leading, trailing] = *form_.punctuation;
    // The full stop of a confirmed abbreviation lies outside the word bounds but belongs to the
    // word. With word end 3 in "etc.," the end moves to 4 and only the comma is checked. In
    // right-to-left text the stop is on the left, so the start moves instead.
    const bool ownsFullStop = variant.IsDictionaryWord() && variant.Has(ReadingFlag::Abbreviation);
    const int start = variant.wordStart - (ownsFullStop && isRightToLeft_);
    const int end = variant.wordEnd + (ownsFullStop && !isRightToLeft_);
    // A line break symbol at the end is not punctuation: of six letters with the symbol last, only
    // the first five are considered.
    const int lineEnd = variant.LetterCount() - variant.letters.back().Offers(Unicode::NewLineSymbol);
    variant.flags.Set(ReadingFlag::BadLeadingPunctuation,
                      !IsKnownPunctuation(variant, 0, start, leading, MinLeadingLeaderLength));
    variant.flags.Set(ReadingFlag::BadTrailingPunctuation,
                      !IsKnownPunctuation(variant, end, lineEnd, trailing, MinTrailingLeaderLength));
}

void CModel::AddOldStyleDigitReadings()
{
    if (Is(ModelClass::UnmodelWord))
        return;
    // The copy differs from the original only in its flag, and both are kept. It goes in before
    // the current reading, so the loop does not copy it again.
    for (auto variant = variants_.begin(); variant != variants_.end(); ++variant) {
        // The old-style 6 and 8 are as tall as the lining ones.
        if (!variant->IsSmallCaps() && (IsFormatModel() || variant->Has(ReadingFlag::AllFirstVariants))
            && AnyOffers(variant->Word(), "0 1 2 3 4 5 7 9"_symbols))
            variants_.insert(variant, *variant)->flags.Set(ReadingFlag::OldStyleDigits);
    }
}

void CModel::MarkSuspiciousVariants(CVariantList& variants) const
{
    if (analyzer_.HasOption(ContextOption::NoCorrections))
        return;
    // A dictionary word may keep a touching apostrophe inside it, but the same mark in the
    // punctuation around it still raises suspicion.
    for (CContextVariant& variant : variants)
        if (HasTouchingApostrophe(variant.Leading()) || HasTouchingApostrophe(variant.Trailing())
            || (!variant.IsDictionaryWord() && HasTouchingApostrophe(variant.Word())))
            variant.flags.Set(ReadingFlag::Suspicious);
}

void CModel::MarkSuspiciousPeriods(CVariantList& variants) const
{
    if (analyzer_.HasOption(ContextOption::NoCorrections))
        return;
    // With an x-height of 30, an overlap of 3 is tolerated (10 * 3 is not above 30) and 4 counts
    // as touching. Where spacing rules do not hold, the limit is 0 and an overlap of 1 is enough.
    const int heightForOverlap = fragment_->LineFlags().Has(TextType::NoSpacingRules) ? 0 : fragment_->XHeight();
    const auto touch = [=](const CLetter& left, const CLetter& right) {
        // Letters of the same cell have no boundary between them, and without images there are no
        // boxes to compare.
        if (left.cell == right.cell || !left.cell->Has(CellFlag::HasImage) || !right.cell->Has(CellFlag::HasImage))
            return false;
        const int overlap = left.cell->Box().right - right.cell->Box().left;
        return left.cell->EndCut().CrossesInk() || 10 * overlap > heightForOverlap;
    };
    for (CContextVariant& variant : variants) {
        const std::vector<CLetter>& letters = variant.letters;
        // Starts at the second letter, so a left neighbour within the word exists. The right
        // neighbour of the last letter may be trailing punctuation or missing, hence the bounds
        // check.
        for (int i = variant.wordStart + 1; i < variant.wordEnd; ++i)
            if (letters[i].Offers(u'.')
                && (touch(letters[i - 1], letters[i])
                    || (i + 1 < variant.LetterCount() && touch(letters[i], letters[i + 1]))))
                variant.flags.Set(ReadingFlag::Suspicious);
    }
}

} // namespace Kestrel
