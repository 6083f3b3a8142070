// What a model does with each reading that it is offered: it finds the word proper and narrows the letters.
#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Fragments/ContextFragment.h"
#include "Context/Models/LetterMatching.h"
#include "Context/Models/Model.h"
#include "Graphemes/Languages/CharacterTools.h"

namespace Kestrel {

using Unicode::CarrySymbol;
using Unicode::NewLineSymbol;

namespace {

constexpr char16_t MiddleDot = u'·';
// These fonts have no vertical bar.
constexpr TextTypes BarlessTextTypes{ TextType::Italic, TextType::Typewriter, TextType::Index };

bool IsRaised(const CLetter& letter, char16_t c)
{
    return letter.Offers(c) && letter.Position() == ScriptPosition::Superscript;
}

bool KeepRaisedDigits(CLetter& letter)
{
    return letter.Position() == ScriptPosition::Superscript && Keep(letter, DigitCharacters());
}

// A raised comma after a word can only separate the numbers of footnotes.
bool CheckFootnoteMarks(CContextVariant& variant)
{
    const int last = variant.LetterCount() - 1;
    for (int i = variant.wordEnd; i <= last; ++i) {
        const CLetter& letter = variant.letters[i];
        if (IsRaised(letter, u'_'))
            return false;
        if (!IsRaised(letter, u','))
            continue;
        if (i == variant.wordEnd || !KeepRaisedDigits(variant.letters[i - 1]))
            return false;
        const bool fits = i < last ? KeepRaisedDigits(variant.letters[i + 1])
                                   : variant.letters[i - 1].cell->Box().Height() >= 2 * letter.cell->Box().Height();
        if (!fits)
            return false;
    }
    return true;
}

// Drops `unwanted` if the letter may be something else, and distrusts the reading if it may not.
void Avoid(CContextVariant& variant, CLetter& letter, const Vsk::CUnicodeSet& unwanted)
{
    if (letter.IsConfinedTo(unwanted))
        variant.flags.Set(ReadingFlag::Suspicious);
    else
        letter.Remove(unwanted);
}

// Catalan writes a middle dot only in "l·l".
void NarrowMiddleDots(CContextVariant& variant)
{
    for (int i = variant.wordStart; i < variant.wordEnd; ++i) {
        if (!variant.letters[i].Offers(MiddleDot))
            continue;
        const auto isBetween = [&](char16_t before, char16_t after) {
            return i > variant.wordStart && i + 1 < variant.wordEnd && variant.letters[i - 1].Offers(before)
                   && variant.letters[i + 1].Offers(after);
        };
        if (!isBetween(u'l', u'l') && !isBetween(u'L', u'L') && !isBetween(u'L', u'l'))
            Avoid(variant, variant.letters[i], "blt1"_symbols);
    }
}

bool CheckDropCapital(CContextVariant& variant, bool isNaturalLanguage)
{
    const auto isDropCapital = [](const CLetter& letter) { return letter.cell->Has(CellFlag::DropCapital); };
    CLetter& first = variant.letters.front();
    if (isDropCapital(first) && isNaturalLanguage && !first.IsConfinedTo(LettersSets::LowercaseLetters()))
        first.Remove(LettersSets::LowercaseLetters());
    return std::ranges::none_of(variant.Letters(1, variant.LetterCount()), isDropCapital);
}

struct CFontRule {
    TextType font;
    GridId grapheme;
    std::u16string_view characters;
    // The characters are all that the grapheme can be in this font; otherwise they are what it cannot be.
    bool isExhaustive;
};

// Fonts made for machines draw apart what others draw alike.
bool ApplyFontRules(CContextVariant& variant, TextTypes textType)
{
    if (!textType.HasAny({ TextType::OcrA, TextType::OcrB }))
        return true;
    static const CFontRule rules[] = {
        { TextType::OcrA, "1"_grid, u"1", true },       { TextType::OcrA, "|"_grid, u"|", true },
        { TextType::OcrA, "ocra_0"_grid, u"0", true },  { TextType::OcrA, "O"_grid, u"0", false },
        { TextType::OcrA, "O1"_grid, u"0", false },     { TextType::OcrA, "I"_grid, u"1l|", false },
        { TextType::OcrA, "l"_grid, u"1I|", false },    { TextType::OcrB, "ocra_0"_grid, u"0", true },
        { TextType::OcrB, "ocrb_OU"_grid, u"O", true },
    };
    for (CLetter& letter : variant.letters) {
        for (const CFontRule& rule : rules) {
            if (rule.grapheme == letter.grapheme && textType.Has(rule.font)) {
                std::erase_if(
                    letter.alternatives,
                    [&](char16_t c) { return (rule.characters.find(c) != rule.characters.npos) != rule.isExhaustive; });
            }
        }
        if (letter.alternatives.empty())
            return false;
    }
    return true;
}

bool KeepPhase(std::span<CLetter> letters, const CAlphabets& alphabets, WordPhase phase)
{
    return std::ranges::all_of(
        letters, [&](CLetter& letter) { return Keep(letter, alphabets(phase, letter.Position())); });
}

} // namespace

void CModel::FinishVariants(CVariantList& variants) const
{
    SplitLeading(variants);
    SplitTrailing(variants);
    KeepIf(variants, [this](CContextVariant& variant) { return NarrowLetters(variant); });
}

bool CModel::AllowsSplitCopies(const CContextVariant& variant) const
{
    return !variant.Has(ReadingFlag::DictionaryDisabled);
}

void CModel::SplitLeading(CVariantList& variants) const
{
    for (auto variant = variants.begin(); variant != variants.end(); ++variant) {
        int start = 0;
        while (start < variant->wordEnd - 1 && MayStandIn(WordPhase::Leading, variant->letters[start]))
            ++start;
        variant->wordStart = start;
        if (start > 0 && MayJoinWord(*variant, start - 1, WordPhase::Leading))
            --AddSplitCopy(variants, variant).wordStart;
    }
    for (CContextVariant& variant : variants)
        KeepPhase(variant.Letters(0, variant.wordStart), form_.alphabets, WordPhase::Leading);
}

void CModel::SplitTrailing(CVariantList& variants) const
{
    for (auto variant = variants.begin(); variant != variants.end(); ++variant) {
        int end = variant->LetterCount();
        while (end > variant->wordStart + 1 && MayStandIn(WordPhase::Trailing, variant->letters[end - 1]))
            --end;
        variant->wordEnd = end;
        if (end < variant->LetterCount() && !variant->letters[end].Offers(NewLineSymbol)
            && MayJoinWord(*variant, end, WordPhase::Trailing))
            ++AddSplitCopy(variants, variant).wordEnd;
    }
    for (CContextVariant& variant : variants)
        KeepPhase(variant.Letters(variant.wordEnd, variant.LetterCount()), form_.alphabets, WordPhase::Trailing);
}

bool CModel::MayStandIn(WordPhase phase, const CLetter& letter) const
{
    return letter.Offers(form_.alphabets(phase, letter.Position()));
}

// Whether the mark next to the word is also worth trying as a part of it.
bool CModel::MayJoinWord(const CContextVariant& variant, int index, WordPhase phase) const
{
    const CLetter& letter = variant.letters[index];
    return MayStandIn(WordPhase::Body, letter)
           && (!letter.IsConfinedTo(form_.alphabets(phase, letter.Position())) || AllowsSplitCopies(variant));
}

CContextVariant& CModel::AddSplitCopy(CVariantList& variants, CVariantList::iterator original) const
{
    CContextVariant& copy = *variants.insert(original, *original);
    if (dictionary_)
        copy.flags.Set(ReadingFlag::NeedsDictionary);
    return copy;
}

bool CModel::NarrowLetters(CContextVariant& variant) const
{
    if (!KeepPhase(variant.Word(), form_.alphabets, WordPhase::Body) || !CheckFootnoteMarks(variant)
        || !CheckLineBreaks(variant))
        return false;
    if (!form_.allowsAdjacentInnerCharacters && HasAdjacentInnerCharacters(variant))
        return false;
    if (!form_.keepsInnerCharactersAtEdges
        && !(Drop(variant.Word().front(), form_.innerCharacters) && Drop(variant.Word().back(), form_.innerCharacters)))
        return false;

    const bool isNaturalLanguage = HasIdentifierLanguage();
    if (isNaturalLanguage && !form_.isFixedToMainLanguage
        && Languages::GetPrimaryLanguage(languageId_) == Languages::GetPrimaryLanguage("Catalan"_language))
        NarrowMiddleDots(variant);
    if (!fragment_->flags.Has(WordFlag::StartsLine))
        for (CLetter& letter : variant.Letters(0, variant.wordStart))
            Avoid(variant, letter, listMarkers_);
    if (!CheckDropCapital(variant, isNaturalLanguage))
        return false;

    const TextTypes textType = fragment_->LineFlags();
    if (isNaturalLanguage && textType.HasAny(BarlessTextTypes)
        && !std::ranges::all_of(variant.letters, [](CLetter& letter) { return Drop(letter, u'|'); }))
        return false;
    return ApplyFontRules(variant, textType);
}

// A line may break inside a word only after a hyphen, and with enough letters on both sides.
bool CModel::CheckLineBreaks(CContextVariant& variant) const
{
    std::vector<CLetter>& letters = variant.letters;
    const int last = variant.LetterCount() - 1;
    for (int i = 0; isRightToLeft_ && i < last; ++i)
        if (letters[i].Offers(NewLineSymbol) && letters[i + 1].Offers(CarrySymbol))
            return true;

    const bool maySplitOffOneLetter = SingleLanguage() && SingleLanguage()->writingSystem == WritingSystem::Greek;
    const int margin = maySplitOffOneLetter ? 1 : 2;
    for (int i = last; i >= 0; --i) {
        if (!letters[i].Offers(NewLineSymbol)) {
            if (!Drop(letters[i], CarrySymbol))
                return false;
        } else if (i < last || i < variant.wordEnd) {
            if (i <= variant.wordStart + margin || i >= variant.wordEnd - margin
                || !letters[i - 1].Offers("CARRY -"_symbols) || !Drop(letters[i + 1], form_.innerCharacters)
                || !Drop(letters[i - 2], form_.innerCharacters))
                return false;
            --i;
        }
    }
    return true;
}

bool CModel::HasAdjacentInnerCharacters(const CContextVariant& variant) const
{
    bool followsInnerCharacter = false;
    for (const CLetter& letter : variant.Letters(variant.wordStart, variant.wordEnd - 1)) {
        if (letter.Offers(form_.extraBodyCharacters)) {
            followsInnerCharacter = followsInnerCharacter && letter.IsConfinedTo(form_.extraBodyCharacters);
            continue;
        }
        const bool isInner = letter.IsConfinedTo(form_.innerCharacters);
        if (isInner && followsInnerCharacter)
            return true;
        followsInnerCharacter = isInner;
    }
    return false;
}

} // namespace Kestrel
