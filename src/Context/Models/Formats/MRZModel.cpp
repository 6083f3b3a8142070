/*
 * Reads a 44-letter word as either line of a passport's machine-readable zone and settles its
 * letters by fixed fields. The upper line is checked by its alphabet and country code. The lower
 * line goes through cheap tests of dates and sex, then is split by country and by the check digit
 * of each field, and last is tested by the composite digit over those fields. Each step passes on
 * a list of readings, and an empty list means that the word is not such a line.
 */
#include "Context/Models/Formats/MRZModel.h"

#include "Context/Models/LetterMatching.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Platform/Vsk/Strings.h"

namespace Kestrel {

namespace {

constexpr int LineLength = 44;
constexpr char16_t Filler = u'<';
// Bounds on the work for a line of noise: for one field, and for the readings made of one.
constexpr int MaxCombinations = 1 << 14;
// Once a list is full, further codes or combinations are passed over.
constexpr size_t MaxReadings = 256;

// The letters [start, end); the check digit of a field that has one follows it.
struct CField {
    int start;
    int end;

    std::span<CLetter> In(CContextVariant& variant) const { return variant.Letters(start, end); }
};

constexpr CField DocumentType{ 0, 1 };
constexpr CField IssuingState{ 2, 5 };
constexpr CField HolderName{ 5, 44 };

// Fields of the lower line. The gaps at 9, 19, 27 and 42 hold the check digits of the fields
// before them, and 43 holds the composite one.
constexpr CField DocumentNumber{ 0, 9 };
constexpr CField Nationality{ 10, 13 };
constexpr CField DateOfBirth{ 13, 19 };
constexpr CField Sex{ 20, 21 };
constexpr CField DateOfExpiry{ 21, 27 };
constexpr CField PersonalNumber{ 28, 42 };
constexpr CField CheckedFields[] = { DocumentNumber, DateOfBirth, DateOfExpiry, PersonalNumber };

constexpr std::u16string_view CountryCodes =
    u"AFG ALB DZA ASM AND AGO AIA ATA ATG ARG ARM ABW AUS AUT AZE BHS BHR BGD BRB BLR BEL BLZ BEN BMU BTN BOL BIH "
    u"BWA BVT BRA IOT BRN BGR BFA BDI KHM CMR CAN CPV CYM CAF TCD CHL CHN CXR CCK COL COM COG COK CRI CIV HRV CUB "
    u"CYP CZE PRK COD DNK DJI DMA DOM TMP ECU EGY SLV GNQ ERI EST ETH FLK FRO FJI FIN FRA FXX GUF PYF GAB GMB GEO "
    u"D<< GHA GIB GRC GRL GRD GLP GUM GTM GIN GNB GUY HTI HMD VAT HND HKG HUN ISL IND IDN IRN IRQ IRL ISR ITA JAM "
    u"JPN JOR KAZ KEN KIR KWT KGZ LAO LVA LBN LSA LBR LBY LIE LTU LUX MDG MWI MYS MDV MLI MLT MHL MTQ MRT MUS MYT "
    u"MEX FSM MCO MNG MSR MAR MOZ MMR NAM NRU NPL NLD ANT NTZ NCL NZL NIC NER NGA NIU NFK MNP NOR OMN PAK PLW PAN "
    u"PNG PRY PER PHL PCN POL PRT PRI QAT KOR MDA REU ROM RUS RWA SHN KNA LCA SPM VCT WSM SMR STP SAU SEN SYC SLE "
    u"SGP SVK SVN SLB SOM ZAF SGS ESP LKA SDN SUR SJM SWZ SWE CHE SYR TWN TJK THA MKD TGO TKL TON TTO TUN TUR TKM "
    u"TCA TUV UGA UKR ARE GBR GBD GBN GBO GBP GBS TZA USA UMI URY UZB VUT VEN VNM VGB VIR WLF ESH YEM ZAR ZMB ZWE "
    u"UNO UNA XXA XXB XXC XXX";

const Vsk::CUnicodeSet& NameCharacters()
{
    static const Vsk::CUnicodeSet characters = BasicLatinCapitals() | "<"_symbols;
    return characters;
}

char16_t GetCheckDigit(std::u16string_view text)
{
    // The weights repeat along the text; a filler counts 0, a digit its own value, and letters run
    // from A = 10. For AB2 the sum is 10*7 + 11*3 + 2*1 = 105, so the digit is 5.
    constexpr int Weights[] = { 7, 3, 1 };
    int sum = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        const char16_t c = text[i];
        sum += Weights[i % 3] * (c == Filler ? 0 : IsDigit(c) ? c - u'0' : c - u'A' + 10);
    }
    return GetDigitCharacter(sum % 10);
}

// Each of these replaces a reading by those in which a part of it is settled.
void SplitByCountry(CVariantList& readings, CField field)
{
    static const auto codes = Vsk::Split(CountryCodes);
    ReplaceEach(readings, [=](const CContextVariant& reading, CVariantList& result) {
        // A reading that fits several codes becomes several readings, and one that fits none
        // disappears.
        for (const std::u16string_view code : codes)
            if (result.size() < MaxReadings && CanStartWith(reading.Letters(field.start, field.end), code))
                Write(result.emplace_back(reading), field.start, code);
    });
}

void SplitByCheckDigit(const CContextVariant& reading, CField field, CVariantList& result)
{
    const CLetter& check = reading.letters[field.end];
    // A filler in place of the check digit leaves the field unchecked, with its alternatives as
    // they are.
    if (check.IsOnly(Filler)) {
        result.push_back(reading);
        return;
    }
    for (int combination = 0; combination < MaxCombinations && result.size() < MaxReadings; ++combination) {
        std::u16string text;
        size_t rest = combination;
        // The combination number is read as a number with mixed bases, the first letter changing
        // fastest. With 2 and 3 alternatives, 5 picks 5 % 2 = 1 and then 2 % 3 = 2.
        for (const CLetter& letter : reading.Letters(field.start, field.end)) {
            text += letter.alternatives[rest % letter.alternatives.size()];
            rest /= letter.alternatives.size();
        }
        // What is left over shows that all combinations have been tried. In the example above, 6
        // leaves 1, so the loop stops after 0 to 5.
        if (rest > 0)
            return;
        // The digit joins the text, so Write settles the check letter together with the field.
        text += GetCheckDigit(text);
        if (check.Offers(text.back()))
            Write(result.emplace_back(reading), field.start, text);
    }
}

bool ReadCompositeCheckDigit(CContextVariant& reading)
{
    std::u16string text;
    // The end + 1 takes in each field's own check digit: 10 + 7 + 7 + 15 = 39 characters, with the
    // weights running on across the fields. Nationality and sex are left out. In a field whose
    // check letter is a filler, the first alternative of each letter counts.
    for (const CField field : CheckedFields)
        for (const CLetter& letter : reading.Letters(field.start, field.end + 1))
            text += letter.alternatives.front();
    const char16_t digit = GetCheckDigit(text);
    if (!reading.letters.back().Offers(digit))
        return false;
    reading.letters.back().alternatives = digit;
    return true;
}

CVariantList ReadUpperLine(CContextVariant variant)
{
    if (!Keep(DocumentType.In(variant), NameCharacters()) || !Keep(HolderName.In(variant), NameCharacters()))
        return {};
    CVariantList readings{ std::move(variant) };
    SplitByCountry(readings, IssuingState);
    return readings;
}

CVariantList ReadLowerLine(CContextVariant variant)
{
    if (!variant.letters.back().Offers(DigitCharacters()) || !Keep(DateOfBirth.In(variant), DigitCharacters())
        || !Keep(Sex.In(variant), "F M <"_symbols) || !Keep(DateOfExpiry.In(variant), DigitCharacters()))
        return {};
    CVariantList readings{ std::move(variant) };
    SplitByCountry(readings, Nationality);
    for (const CField field : CheckedFields) {
        ReplaceEach(
            readings,
            [=](const CContextVariant& reading, CVariantList& result) { SplitByCheckDigit(reading, field, result); });
    }
    // This must come after the splits, because it reads one character from each letter and relies
    // on the fields being settled.
    KeepIf(readings, ReadCompositeCheckDigit);
    return readings;
}

} // namespace

std::optional<CTokenForm> CMRZModel::Describe()
{
    CTokenForm form{ .isFixedToMainLanguage = true, .language = GetDefaultEnglishLanguage() };
    form.alphabets.Body() = NameCharacters() | DigitCharacters();
    return form;
}

bool CMRZModel::AcceptsFragment(const CContextVariant& variant) const
{
    return variant.LetterCount() == LineLength && CModel::AcceptsFragment(variant);
}

void CMRZModel::FinishVariants(CVariantList& variants) const
{
    CModel::FinishVariants(variants);
    ReplaceEach(variants, [](const CContextVariant& variant, CVariantList& result) {
        // The field offsets count from the first letter, so the word must fill the whole line.
        // Both lines are tried, and a reading that fits neither is dropped.
        if (variant.WordLength() == LineLength) {
            result.splice(result.end(), ReadUpperLine(variant));
            result.splice(result.end(), ReadLowerLine(variant));
        }
    });
}

} // namespace Kestrel
