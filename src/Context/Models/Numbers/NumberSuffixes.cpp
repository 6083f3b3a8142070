/*
 * Turns tables of literal endings and units into flat lists with one entry for each text, ready to
 * be matched against what follows a number. A row ties a group of texts to the languages that use
 * them, to flags on how they are attached and to the digits they may follow. GetNumberSuffixes
 * walks the table for one language, GetComputerUnits takes a single row that belongs to no
 * language, and both hand their rows to Append, which splits and copies them. Nothing is cached,
 * so a call builds a new list, while the texts in it stay views of the literals here.
 */
#include "Context/Models/Numbers/NumberSuffixes.h"

#include "Platform/Vsk/Strings.h"

namespace Kestrel {

namespace {

using enum SuffixFlag;

// One group of texts that share languages, flags and permitted last digits. Texts that differ in
// any of these need rows of their own, which is why a language takes up several rows. A row that
// leaves out lastDigits sets no condition on the digit.
struct CSuffixRow {
    // One or more names with blanks between them, in the form that CLanguageIdSet reads, so that
    // languages with the same endings can share a row, as Croatian and SerbianLatin do.
    std::string_view languages;
    // With blanks between them.
    std::u16string_view suffixes;
    // Without flags the text is listed with no hyphen, full stop, apostrophe or raised position
    // noted for it. The flags hold for every text in the row.
    Vsk::CFlags<SuffixFlag> flags = {};
    std::u16string_view lastDigits = {};
};

// The order of rows is the order of the resulting list, and a search that stops at the first match
// depends on it. The same text may stand in two rows of one language with different conditions:
// the Russian "м" is an ending that needs a hyphen in one row and a plain unit in another. Last
// digits separate endings that would otherwise compete: in Polish "y" goes with 1, 2 and 3 but
// "ty" with the other digits, so 1-y and 5-ty fit while 5-y does not. The first Spanish row also
// lists a full stop, for an ending that comes after one.
constexpr CSuffixRow SuffixRows[] = {
    { "@English", u"st", { MayFollowHyphen, MayBeRaised }, u"1" },
    { "@English", u"nd", { MayFollowHyphen, MayBeRaised }, u"2" },
    { "@English", u"rd d", { MayFollowHyphen, MayBeRaised }, u"3" },
    { "@English", u"th", { MayFollowHyphen, MayBeRaised } },
    { "@English", u"s", MayBeRaised },
    { "@English", u"V ns k m mm sq.m mA bps kbps Kbps Mbps dpi am pm AM PM" },
    { "@English", u"a.m p.m A.M P.M", NeedsFullStop },
    { "@English", u"cm dm ft kg km ml ms msec yd yds" },
    { "@English", u"pp vol", NeedsFullStop },
    { "@English", u".x a b c" },
    { "@Russian", u"й я ю м х е го ой му ми", { NeedsHyphen, MayBeRaised } },
    { "@Russian", u"В нс м МГц Мб Кб Гб МБ КБ ГБ Мбайт мбайт Кбайт "
                  u"кбайт Гбайт кг мм Вт Гц МВт" },
    { "@Russian", u"г", NeedsFullStop },
    { "@Russian", u"га" },
    { "@Russian", u"гг", NeedsFullStop },
    { "@Russian", u"гц дм кВт кб кв.м км км/с куб.м л м/с м/сек мВт мб мг "
                  u"мл с см" },
    { "@Russian", u"стр", NeedsFullStop },
    { "@Russian", u"т ц ч" },
    { "@Russian", u"руб р коп", NeedsFullStop },
    { "@Russian", u"шт .x а" },
    { "@German", u"er", MayBeRaised },
    { "@German", u"V ns m mm mA bps dpi km/h m/s mW mV kW kWh cm dkl dkm dl dm fr g h ha hfl hg hl hm k "
                 u"kcal kg kl km lfm mg min ml ms p s t yd z" },
    { "@German", u"sek vol t", NeedsFullStop },
    { "@German", u"s.S DM jährige jährigen öS .x a b c mg/kg ml/kg" },
    { "@French", u"e", MayBeRaised },
    { "@French", u"er ers èr ères", MayBeRaised, u"1" },
    { "@French", u"V ns k m mm mA bps dpi F Fht FHT ht cm dm g kg kl km min ml s sec km/h t/mn" },
    { "@French", u"p pp t vol", NeedsFullStop },
    { "@French", u"ms .x a b c" },
    { "Ukrainian", u"я є ього ьої ьому ю іми ьою іх", { NeedsHyphen, MayBeRaised }, u"3" },
    { "Ukrainian", u"х му й го і ті м ім ми ій ий а е", { NeedsHyphen, MayBeRaised } },
    { "Ukrainian", u"ого", { NeedsHyphen, MayBeRaised }, u"3" },
    { "Ukrainian", u"ої их", { NeedsHyphen, MayBeRaised } },
    { "Ukrainian", u"ому", { NeedsHyphen, MayBeRaised }, u"3" },
    { "Ukrainian", u"ими им у ою ма ох ти", { NeedsHyphen, MayBeRaised } },
    { "Ukrainian", u"В нс м МГц Мб Кб Гб МБ КБ ГБ кг мм г га кбайт Кбайт "
                   u"кв.м км куб.м л мбайт Мбайт Гбайт с см т ц Вб Гц Тл "
                   u"Н мВт кВт коп крб млн млн.крб млрд млрд.крб "
                   u"тис.крб трлн дол" },
    { "Ukrainian", u"р рр ст", NeedsFullStop },
    { "Ukrainian", u"укр.крб грн тис.грн млн.грн млрд.грн" },
    { "Ukrainian", u"хв год чол", NeedsFullStop },
    { "Ukrainian", u"шт км/год км/с м/с м/сек .x а" },
    { "@Spanish", u"a", MayBeRaised, u"0123456789." },
    { "@Spanish", u"o", MayBeRaised },
    { "@Spanish", u"er ro ra", MayBeRaised, u"13" },
    { "@Spanish", u".x a b c" },
    { "@Armenian",
      u"ին րդ րդը րդն րդի րդին րդից րդով ից ով ը ի ում ն "
      u"ամյա ական ականների ականներ",
      NeedsHyphen },
    { "@Armenian", u"թ թթ.", NeedsFullStop },
    { "@Armenian", u"%" },
    { "@Dutch", u"e de ste" },
    { "@Dutch", u"tal jarige jarig urige urig", NeedsHyphen },
    { "@Dutch", u".x a b c" },
    { "Danish", u"den", {}, u"2" },
    { "Danish", u"ste stes", {}, u"1" },
    { "Danish", u"de" },
    { "Danish", u"te", {}, u"01256" },
    { "Danish", u"tal", NeedsHyphen },
    { "Danish", u"erne ernes", MayFollowHyphen },
    { "Danish", u"årig års årige tiden", NeedsHyphen },
    { "Danish", u"kr .x a b c" },
    { "@Swedish", u"m g st ig cm" },
    { "@Swedish", u"talet talets tal tals årig åriga årige års", NeedsHyphen },
    { "@Swedish", u"kr .x a b c" },
    { "Finnish",
      u"luvun luvulla luvuilla luvulta luvuilta vuotiaiden vuotiaista vuotiailla vuotiaita "
      u"vuotiaalla vuotias vuotiaan vuotiaat vuotiailta vuotiaana vuotiaiksi vuotiaalle "
      u"vuotiaalta",
      NeedsHyphen },
    { "Finnish", u"mk kg .x a b c" },
    { "@Norwegian", u"ste", {}, u"1" },
    { "@Norwegian", u"dje", {}, u"3" },
    { "@Norwegian", u"de" },
    { "@Norwegian", u"te", {}, u"156" },
    { "@Norwegian", u"tallet årene tall åra årige års", NeedsHyphen },
    { "@Norwegian", u"kr .x a b c" },
    { "@Portuguese", u"o a", MayBeRaised },
    { "@Portuguese", u"PTE .x a b c" },
    { "Slovak",
      u"ho m om ým mu i y ch mi ý í ého ému ých ými a och ková kovej kovú kovou kovom "
      u"kovým kového kový kovému kové ky",
      MayFollowHyphen },
    { "Slovak", u".x a b c" },
    { "Polish", u"y e ego emu ym a ej ą ych ym ymi", NeedsHyphen, u"123" },
    { "Polish", u"ty te tego temu tym ta tej tą tych tymi", NeedsHyphen, u"0456789" },
    { "Polish",
      u"leciem lecia laty latach lecie letni letnie letnio letniego letniemu letnim letnia "
      u"letniej letnią letnich letnimi latami latom",
      NeedsHyphen },
    { "Polish", u"zł .x a b c" },
    { "Czech", u"tý tého tému tém tým té tí tých tými tá tou týma ti", MayFollowHyphen },
    { "Czech", u"Kč .x a b c" },
    { "Hungarian",
      u"dik dike dika dikén dikán ös os ben ban vel val hoz hez höz ig n ból ből tól től "
      u"nel nal ről ról be ba t nek nak ozéhoz as ösök án én",
      NeedsHyphen },
    { "Hungarian", u".x a b c" },
    { "Latvian", u"i u iem us os ās as ām s m it t ais a ajam o ajā im ā", MayFollowHyphen },
    { "Latvian", u".x a b c" },
    { "Estonian", u"kr .a a" },
    { "Estonian",
      u"aastane aastase aastaste aastaseks aastased aastaselt aastast aastasena aastele kohalise "
      u"kohaline krooniste ndad ndate ndaks nda ndat ndail le lt ni st",
      NeedsHyphen },
    { "Estonian", u".x a b c" },
    { "Greek", u"δρχ η ης ες ων ο" },
    { "Greek", u"ου", MayBeRaised },
    { "Greek", u"α αωρα ος ε οι ους" },
    { "Greek", u"ή ής ές ών ό ού ά ός έ οί ούς", {}, u"0" },
    { "Greek", u"τμ τ.μ χιλ εκ εκατ .x" },
    { "Bulgarian", u"лв" },
    { "Bulgarian",
      u"то те о годишна годишен я годишно годишни "
      u"годишният годишния годишната годишното "
      u"годишните ма мата та ата а и ия ото ие",
      NeedsHyphen },
    { "Bulgarian", u".x а" },
    { "Turkish", u"TL", MayFollowHyphen },
    { "Turkish",
      u"in un ün ın nin nun nün nın a e i u ü ı ya ye yi yu yü yı ta te da de tan ten "
      u"dan den la le ar er si li lı lu lü lik lık luk lük lerin larun lerün ların lara "
      u"lere leri laru lerü ları larda lerde lardan lerden larla lerle",
      MayFollowApostrophe },
    { "Turkish", u".x a b c" },
    { "@Lithuanian",
      u"ą as ajai ąją ajame ąsias aisiais am bitų čią eia eri erius ius ieji iąji ios "
      u"iosios jų o ojo oji osios os oje ųjų rą sioms tą",
      NeedsHyphen },
    { "@Lithuanian", u"Lt h d .x a b c" },
    { "Croatian SerbianLatin", u"i ih og om im oj", NeedsHyphen },
    { "Croatian SerbianLatin", u".x a b c" },
    { "@Catalan", u"è .x a b c" },
    { "@Romanian", u"a lea", NeedsHyphen },
    { "@Romanian", u".x a b c" },
    { "@Bashkir", u"сы ләп һе се гә ҙан", NeedsHyphen },
    { "@Bashkir", u"сө", NeedsHyphen, u"3" },
};

// Kept out of SuffixRows because it is read without asking for a language. Spellings that differ
// only in case, such as Kbit and KBit, are separate entries, so a new unit has to be listed in
// each spelling that should be found.
constexpr CSuffixRow ComputerUnitRow = { {},
                                         u"Hz kHz MHz GHz Kb Mb Gb Tb KB MB GB TB Kbit Mbit Gbit Tbit KBit MBit GBit "
                                         u"TBit Kbyte Mbyte Gbyte Tbyte KByte MByte GByte TByte" };

// Adds to the end of the list and leaves what is already there, so that several rows can be
// gathered one after another. Duplicates are not looked for.
void Append(std::vector<CNumberSuffix>& suffixes, const CSuffixRow& row)
{
    // Replaces missing last digits by all ten, so that whoever uses the list can simply search for
    // the digit in lastDigits and needs no special case. For English, "st" keeps "1" and fits 21
    // but not 22, while "th" gets "0123456789" and passes this test after any digit.
    for (const std::u16string_view text : Vsk::Split(row.suffixes))
        suffixes.push_back({ text, row.flags, row.lastDigits.empty() ? u"0123456789" : row.lastDigits });
}

} // namespace

// Gathers the rows of one language in table order. A language that no row names gets an empty
// list, which is a valid answer. The texts are views of literals, so the list may be kept for as
// long as the caller likes.
std::vector<CNumberSuffix> GetNumberSuffixes(LanguageId language)
{
    std::vector<CNumberSuffix> suffixes;
    // There is no early exit after a match, since the rows of a language add up: English alone is
    // spread over ten of them. The set of languages is built anew for each row, so the call is
    // better made once and its result kept than repeated for every number.
    for (const CSuffixRow& row : SuffixRows)
        if (CLanguageIdSet(row.languages).Has(language))
            Append(suffixes, row);
    return suffixes;
}

// The units carry no flags and, by way of Append, may follow any digit. They are not part of what
// GetNumberSuffixes returns, so a caller who wants both has to join the two lists.
std::vector<CNumberSuffix> GetComputerUnits()
{
    std::vector<CNumberSuffix> suffixes;
    Append(suffixes, ComputerUnitRow);
    return suffixes;
}

} // namespace Kestrel
