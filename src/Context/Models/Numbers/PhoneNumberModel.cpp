/*
 * Reads a word as a telephone number if a plus sign, an area code in parentheses or a known label
 * introduces it. Describe picks the labels of the language and builds the alphabets from them, so
 * it has to run before FinishVariants, which tries every label on every variant. AddReadings finds
 * where the number starts, and AddNumber checks the rest and writes the reading. A variant that
 * fits no pattern yields no reading, and one that fits several yields one for each.
 */
#include "Context/Models/Numbers/PhoneNumberModel.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/LanguageTables.h"
#include "Context/Models/LetterMatching.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Platform/Vsk/Strings.h"

namespace Kestrel {

namespace {

// Counts separators as well as digits, so "12-34" is just long enough.
constexpr int MinNumberLength = 5;
// Counts the digits between the parentheses only: "(495)" passes and "(49)" does not.
constexpr int MinAreaCodeLength = 3;

// The labels of a group of languages, with blanks between them. moreLabels lets a row take the
// shared English list and add its own to it.
struct CLabelRow {
    std::string_view languages;
    std::u16string_view labels;
    std::u16string_view moreLabels = {};
};

constexpr std::u16string_view EnglishLabels = u"ph. ph.: Ph. Ph.: phone: Phone: fax: Fax:";

constexpr CLabelRow Labels[] = {
    { "@Armenian", u"հ. հԵռ. հԵռ.՝ ֆաքս ֆաքս՝" },
    { "@English", EnglishLabels },
    { "Finnish", EnglishLabels, u"Puh. Puh.: puh. puh.:" },
    { "@French", EnglishLabels, u"Tél. Tél.: tél. tél.:" },
    { "@German", u"Ph. Ph.: Phone: Fax: Tel. Tel.:" },
    { "Greek", u"ΤΗΛ. Τηλ. τηλ. ΤΗΛ Τηλ τηλ" },
    { "@Norwegian", EnglishLabels, u"Tel. Tel.: tel. tel.: Tlf. Tlf.: tlf. tlf.:" },
    { "@Russian Ukrainian Bulgarian @Tatar @Bashkir",
      u"т. Т. т.: Т.: тел. Тел. ТЕЛ. тел.: Тел.: ТЕЛ.: факс: Факс: ФАКС:" },
    { "@Spanish @Italian @Dutch Danish @Swedish @Portuguese Polish Czech Estonian Hungarian Latvian Slovak @Catalan "
      "@Romanian",
      EnglishLabels, u"Tel. Tel.: tel. tel.:" },
    { "Turkish Croatian SerbianLatin", EnglishLabels, u"Tel. Tel.: tel. tel.: faks: Faks:" },
    { "@Lithuanian", EnglishLabels, u"Tel. Tel.: tel. tel.: faks: Faks: faks.: Faks.: faksas: Faksas:" },
};

// What may stand in the number after its introduction. Parentheses and the plus sign are missing
// because AddReadings deals with them before the number begins.
const Vsk::CUnicodeSet& PhoneCharacters()
{
    return "0 1 2 3 4 5 6 7 8 9 - ."_symbols;
}

// Appends the reading in which the word is the label, then anything, and a plain number from `start` on.
CContextVariant* AddNumber(const CContextVariant& variant, std::u16string_view label, int start, CVariantList& result)
{
    // The length is tested first, so front and back are never asked of an empty span.
    const std::span<const CLetter> number = variant.Letters(start, variant.wordEnd);
    if (number.size() < MinNumberLength || !number.front().Offers(DigitCharacters())
        || !number.back().Offers(DigitCharacters()) || !AllOffer(number, PhoneCharacters()))
        return nullptr;
    // The variant itself stays untouched, since the same one is tried with other labels. The
    // returned pointer lets the caller narrow the area code in the copy too.
    CContextVariant& copy = result.emplace_back(variant);
    Write(copy, copy.wordStart, label);
    Keep(copy.Letters(start, copy.wordEnd), PhoneCharacters());
    return &copy;
}

// The label may be empty. A label that is only the beginning of a longer one does no harm: in
// "Tel.:12345" the label "Tel." leaves a number that starts with the colon, which is no digit, and
// only "Tel.:" gives a reading.
void AddReadings(const CContextVariant& variant, std::u16string_view label, CVariantList& result)
{
    const int start = variant.wordStart + static_cast<int>(label.size());
    if (start >= variant.wordEnd || !CanStartWith(variant.Word(), label))
        return;
    if (variant.letters[start].Offers(u'+'))
        AddNumber(variant, label, start + 1, result);
    if (variant.letters[start].Offers(u'(')) {
        // In "(495)1234567" without a label, close is 4, the code covers letters 1 to 3 and the
        // number starts at 5. If nothing offers the parenthesis, close equals wordEnd and the
        // branch is given up.
        const int close = FindOffering(variant, start + 1, variant.wordEnd, u')');
        const std::span<const CLetter> code = variant.Letters(start + 1, close);
        if (close < variant.wordEnd && code.size() >= MinAreaCodeLength && AllOffer(code, DigitCharacters())) {
            if (CContextVariant* reading = AddNumber(variant, label, close + 1, result))
                Keep(reading->Letters(start + 1, close), DigitCharacters());
        }
    }
    // Without a label, a plus sign or an area code, any long number would pass for a telephone
    // number.
    if (!label.empty())
        AddNumber(variant, label, start, result);
}

} // namespace

std::optional<CTokenForm> CPhoneNumberModel::Describe()
{
    if (!Analyzer().HasActiveNaturalLanguage())
        return std::nullopt;
    // A language without a row has no labels, but its numbers can still be read after a plus sign
    // or an area code.
    if (const CLabelRow* row = FindLanguageRow(Labels, GetLanguageId())) {
        labels_ = Vsk::Split(row->labels);
        std::ranges::copy(Vsk::Split(row->moreLabels), std::back_inserter(labels_));
    }
    CTokenForm form{ .innerCharacters = Vsk::CUnicodeSet(u"-()"),
                     .needsInnerCharacter = true,
                     .keepsInnerCharactersAtEdges = true };
    form.alphabets.Leading().Add(u"\"([.,-");
    form.alphabets.Trailing().Add(u".,:;)]-");
    // The characters of the labels have to join the digits here, or a word that starts with a
    // label would not fit the alphabet of the body.
    form.alphabets.Body().Add(u"0123456789+");
    for (const std::u16string_view label : labels_)
        form.alphabets.Body().Add(label);
    return form;
}

void CPhoneNumberModel::FinishVariants(CVariantList& variants) const
{
    CModel::FinishVariants(variants);
    ReplaceEach(variants, [this](const CContextVariant& variant, CVariantList& result) {
        AddReadings(variant, {}, result);
        for (const std::u16string_view label : labels_)
            AddReadings(variant, label, result);
    });
}

} // namespace Kestrel
