#include "Context/Models/Numbers/AffixedNumberModels.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/LanguageTables.h"
#include "Context/Models/LetterMatching.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Platform/Vsk/Strings.h"

namespace Kestrel {

namespace {

struct CCurrencyRow {
    std::string_view languages;
    std::u16string_view prefixes;
};

constexpr CCurrencyRow Currencies[] = {
    { "Czech", u"US$ C$ AU$ NZ$ FFr DM Kč" },
    { "@Dutch", u"US$ C$ AU$ NZ$ FFr DM dfl. f ƒ" },
    { "@English @German @French @Spanish @Italian Danish @Swedish Finnish @Norwegian Slovak Polish Hungarian Latvian "
      "Estonian Turkish Croatian SerbianLatin @Catalan @Romanian",
      u"US$ C$ AU$ NZ$ FFr DM" },
    { "Greek", u"ΣΔ Σ.Δ." },
    { "@Portuguese", u"US$ C$ AU$ NZ$ FFr DM R$" },
    { "@Lithuanian", u"US$ C$ AU$ NZ$ FFr DM pr. g." },
};

const Vsk::CUnicodeSet& DigitSeparators()
{
    return ". , : x"_symbols;
}

const Vsk::CUnicodeSet& NumberCharacters()
{
    static const Vsk::CUnicodeSet characters = DigitCharacters() | DigitSeparators();
    return characters;
}

bool OffersInOrder(const CContextVariant& variant, const Vsk::CUnicodeSet& first, const Vsk::CUnicodeSet& second)
{
    const int end = variant.LetterCount();
    return FindOffering(variant, FindOffering(variant, 0, end, first) + 1, end, second) < end;
}

void AddWithPrefix(const CContextVariant& variant, std::u16string_view prefix, CVariantList& result)
{
    if (!CanStartWith(variant.Word(), prefix))
        return;
    const std::span<const CLetter> number = variant.Word().subspan(prefix.size());
    if (!AllOffer(number, NumberCharacters()) || !AnyOffers(number, DigitCharacters()))
        return;
    CContextVariant& copy = result.emplace_back(variant);
    Write(copy, copy.wordStart, prefix);
    Keep(copy.Word().subspan(prefix.size()), NumberCharacters());
}

bool StandsAsAllowed(std::span<const CLetter> letters, Vsk::CFlags<SuffixFlag> flags, bool followsHyphen)
{
    if (AllStandAt(letters, ScriptPosition::Superscript))
        return flags.Has(SuffixFlag::MayBeRaised) && !followsHyphen;
    return AllStandAt(letters, ScriptPosition::Normal) && (followsHyphen || !flags.Has(SuffixFlag::NeedsHyphen));
}

// The index of the last letter of the number, if the suffix may follow it from `start` on in the way it does.
std::optional<int> FindLastDigit(const CContextVariant& variant, int start, Vsk::CFlags<SuffixFlag> flags)
{
    const CLetter& joint = variant.letters[start - 1];
    const bool hasHyphen = joint.Offers(u'-');
    const bool hasApostrophe = joint.Offers(u'\'');
    if ((hasHyphen && !flags.HasAny({ SuffixFlag::MayFollowHyphen, SuffixFlag::NeedsHyphen }))
        || (hasApostrophe && !flags.Has(SuffixFlag::MayFollowApostrophe))
        || !StandsAsAllowed(variant.Letters(start, variant.wordEnd), flags, hasHyphen))
        return std::nullopt;
    int last = hasHyphen || hasApostrophe ? start - 2 : start - 1;
    if (hasHyphen && last >= variant.wordStart && variant.letters[last].Offers(u'.'))
        --last;
    return last >= variant.wordStart ? std::optional(last) : std::nullopt;
}

void AddWithSuffix(const CContextVariant& variant, const CNumberSuffix& suffix, CVariantList& result)
{
    const int first = variant.wordStart;
    const int start = variant.wordEnd - static_cast<int>(suffix.text.size());
    if (start <= first || !CanStartWith(variant.Letters(start, variant.wordEnd), suffix.text))
        return;
    if (suffix.flags.Has(SuffixFlag::NeedsFullStop) && !CanStartWith(variant.Trailing(), u"."))
        return;
    const std::optional<int> last = FindLastDigit(variant, start, suffix.flags);
    if (!last || !AnyOffers(variant.Letters(first, *last + 1), DigitCharacters()) || variant.letters[first].Offers(u'x')
        || !AllStandAt(variant.Letters(first, start), ScriptPosition::Normal))
        return;

    CContextVariant copy = variant;
    if (!Keep(copy.Letters(first, *last), NumberCharacters())
        || !Keep(copy.letters[*last], Vsk::CUnicodeSet(suffix.lastDigits)))
        return;
    Write(copy, start, suffix.text);
    copy.builtLetterCount = *last - first;
    result.push_back(std::move(copy));
}

} // namespace

CAffixedNumberModel::CAffixedNumberModel(CContextAnalyzer& analyzer, ModelClass modelClass,
                                         const CBaseLanguage& language)
    : CModel(analyzer, modelClass, { &language })
{
    VSK_ASSERT(!language.isRightToLeft);
}

std::optional<CTokenForm> CAffixedNumberModel::DescribeWithAffixes() const
{
    if (!Analyzer().HasActiveNaturalLanguage() || affixCharacters_.IsEmpty())
        return std::nullopt;
    CTokenForm form{ .innerCharacters = DigitSeparators(),
                     .keepsInnerCharactersAtEdges = true,
                     .takesLanguagePunctuation = true,
                     .speaksForLanguage = true };
    form.alphabets.Body() = DigitCharacters() | affixCharacters_;
    return form;
}

std::optional<CTokenForm> CPrefixPlusNumberModel::Describe()
{
    if (const CCurrencyRow* row = FindLanguageRow(Currencies, GetLanguageId()))
        prefixes_ = Vsk::Split(row->prefixes);
    for (const std::u16string_view prefix : prefixes_)
        affixCharacters_.Add(prefix);
    return DescribeWithAffixes();
}

bool CPrefixPlusNumberModel::AcceptsFragment(const CContextVariant& variant) const
{
    return CModel::AcceptsFragment(variant) && OffersInOrder(variant, affixCharacters_, DigitCharacters());
}

void CPrefixPlusNumberModel::FinishVariants(CVariantList& variants) const
{
    CModel::FinishVariants(variants);
    ReplaceEach(variants, [this](const CContextVariant& variant, CVariantList& result) {
        for (const std::u16string_view prefix : prefixes_)
            AddWithPrefix(variant, prefix, result);
    });
}

std::optional<CTokenForm> CNumberPlusSuffixModel::Describe()
{
    suffixes_ = GetNumberSuffixes(GetLanguageId());
    if (SingleLanguage()->writingSystem == WritingSystem::Latin)
        std::ranges::copy(GetComputerUnits(), std::back_inserter(suffixes_));
    Vsk::CFlags<SuffixFlag> allFlags;
    for (const CNumberSuffix& suffix : suffixes_) {
        affixCharacters_.Add(suffix.text);
        allFlags |= suffix.flags;
    }
    std::optional<CTokenForm> form = DescribeWithAffixes();
    if (!form)
        return std::nullopt;
    form->alphabets.Body().Add(u'-');
    if (allFlags.Has(SuffixFlag::MayFollowApostrophe))
        form->alphabets.Body().Add(u'\'');
    if (allFlags.Has(SuffixFlag::MayBeRaised))
        form->alphabets.Body(ScriptPosition::Superscript) = DigitCharacters() | affixCharacters_;
    return form;
}

bool CNumberPlusSuffixModel::AcceptsFragment(const CContextVariant& variant) const
{
    return CModel::AcceptsFragment(variant) && OffersInOrder(variant, DigitCharacters(), affixCharacters_);
}

void CNumberPlusSuffixModel::FinishVariants(CVariantList& variants) const
{
    CModel::FinishVariants(variants);
    ReplaceEach(variants, [this](const CContextVariant& variant, CVariantList& result) {
        for (const CNumberSuffix& suffix : suffixes_)
            AddWithSuffix(variant, suffix, result);
    });
}

} // namespace Kestrel
