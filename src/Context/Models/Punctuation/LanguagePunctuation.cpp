// Which punctuation each language puts before and after its words.
#include "Context/Analyzer/BaseLanguage.h"
#include "Context/Models/LanguageTables.h"
#include "Context/Models/Punctuation/PunctSet.h"

#include <algorithm>
#include <array>
#include <span>

namespace Kestrel {

namespace {

// Patterns with blanks between them.
using Patterns = std::u16string_view;

// Each string between blanks is a whole run of marks, so a combination such as (\" is listed
// besides its single marks. The Opening sets below are meant to be joined to this one in a table
// row.
constexpr Patterns CommonLeading = u"... ( \" (\" \"( © [ - — • \"...";
constexpr Patterns OpeningGuillemets = u"« (« «...";
constexpr Patterns OpeningLowQuotes = u"„ („ „( „...";
constexpr Patterns OpeningSingleQuotes = u"' (' '...";
constexpr Patterns OpeningInwardGuillemets = u"» (» »...";
constexpr Patterns SpanishLeading = u"«¡ ¡« ¡ ¡\" \"¡ (¡ —¡ ¡( «¿ ¿« ¿ ¿\" \"¿ (¿ —¿ ¿(";
// CommonLeading with the Armenian hyphen ֊ in place of the square bracket, the hyphen and the
// dash.
constexpr Patterns ArmenianLeading = u"... ( \" (\" \"( © ֊ • \"...";
// The same patterns as CommonLeading and OpeningGuillemets together, so the Greek row needs no
// second set.
constexpr Patterns GreekLeading = u"... ( © [ - — • « (« «... \" (\" \"( \"...";
// Holds its own low quotes and guillemets. Unlike the default set, it has no quotation mark
// followed by an ellipsis.
constexpr Patterns CyrillicLeading = u"... ( / © [ - — • \" (\" \"( „ („ „( « («";
// Full stops, commas, question and exclamation marks stand here among the leading marks, while
// HebrewTrailing has none of them. The two sets should be changed with an eye to each other.
constexpr Patterns HebrewLeading = u"- ! . , ? ( \" ; : \". [ — ... (\" \"( © • \"... (. .( (? (! ,( ;( :( .\" "
                                   u",\" ;\" :\" ?\" !\" \"? \"! )\" ™ ® * .* .™ .® ™. ®. ,™ ®, ™, ,® "
                                   u",[ ...\" ,(\" .(\" \u05BE ,' \"...! ' \u05F3";
// The escapes are the Arabic comma, semicolon and question mark. As with Hebrew, these marks are
// listed as leading, and ArabicTrailing does not repeat them.
constexpr Patterns ArabicLeading = u". ( [ - — ! : \u060C \u061B \u061F";
constexpr Patterns CjkLeading = u"( [ \" 〈 《 「 『 【 〖 〔 （ ” ……";
// Serves languages without a row, so it mixes the quotation styles: », « and „ can all open a word
// here.
constexpr Patterns DefaultLeading = u"... ( \" „ « (\" („ (« \"( „( / © [ - — • » (» \"... „... «... "
                                    u"»...";
// Spells out the combinations of bracket, currency, sign and decimal point, since a number may
// begin with its point: in ($-.5) the leading run is ($-. and the closing bracket is found in
// NumberTrailing. Hyphen and dash both appear as a minus.
constexpr Patterns NumberLeading = u"\" ( [ $ £ ¥ № § # © ($ (£ (¥ (№ (§ (# (. $. £. ¥. ($. (£. (¥. . "
                                   u", - (- -. (-. $- $-. ($- ($-. [- £- £-. (£- (£-. ¥- ¥-. (¥- (¥-. + (+ +. "
                                   u"(+. $+ $+. ($+ ($+. [+ £+ £+. (£+ (£+. ¥+ ¥+. (¥+ (¥+. — (— —. "
                                   u"(—. $— $—. ($— ($—. [— £— £—. (£— (£—. ¥— ¥—. "
                                   u"(¥— (¥—. = (= =$ =¥ =£ (=$ (=£ (=¥ [= ± (± € (€ €. (€. €- "
                                   u"€-. (€- (€-. €+ €+. (€+ (€+. €— €—. (€— (€—. =€ "
                                   u"(=€";

constexpr Patterns CommonTrailing = u"- ? ! . , \" ; : ) ... .\" ,\" .) ). ?) !) ), ); ): \". \", \"; \": \"? \"! ?\" "
                                    u"!\" \") ™ ® ] * *. — ™. ®. .™ .® ™, ®, ,™ ,® ], ...\" \"), \"). "
                                    u"©";
// Without it, the full stop of an abbreviation before a comma is dropped as a speck.
constexpr Patterns AfterAbbreviation = u".,";
// Patterns without a guillemet, such as -, and —, recur in the other two Closing sets. A row that
// joins two of them, as the German one does, therefore passes the same pattern to AddPatterns
// twice.
constexpr Patterns ClosingGuillemets = u"» -, .» ». ») »! »? »; », —, !» ?» !\" ?\" ...» »),";
constexpr Patterns ClosingSingleQuotes = u"' -, .' '. ') '! '? '; ', —, !' ?' !\" ?\" ...'";
constexpr Patterns ClosingInwardGuillemets = u"« -, .« «. «) «! «? «; «, —, !« ?« !\" ?\" ...« «), «:";
// Joined to sets that have some of these already. For Tatar and Bashkir, what is new beside
// CyrillicTrailing is ,» and !?.
constexpr Patterns DoubledMarks = u",» ?! !? .»";
// In Spanish a question or exclamation can end inside a sentence, so its mark may be followed by a
// comma or semicolon, as in ?, and !; which CommonTrailing lacks.
constexpr Patterns SpanishTrailing = u"!; !\", !\". !... !. !, ?; ?\", ?\". ?... ?. ?,";
// The Armenian question, exclamation and emphasis marks combine with closing brackets, guillemets
// and the full stop ։ that follow them, as in ՞»։ for a quoted question. Guillemets are included,
// so the row needs no closing set.
constexpr Patterns ArmenianTrailing = u"֊ . , \" ; ) ... .\" ,\" .) ). ), ); \". \", \"; \") ™ ® * *. – ™. ®. "
                                      u".™ .® ™, ®, ,™ ,® ...\" \"), \"). » ֊, .» ». ») »; », –, ...» "
                                      u"»), .)։ ՝, ՝. ՛.)։ ՛՝, ՛՝. ՜.)։ ՜՝, ՜՝. ՞.)։ ՞՝, ՞՝. "
                                      u"՝,– ՞՝,– ՞,– ՞։– ՜՝,– ՜,– ՜։– ՛՝,– ՛,– ՛։– "
                                      u"։ ՜ ՛ ՝ ՞ )։ »։ »)։ )՝ »՝ »)՝ ՛) ՛։ ՛)։ ՛»։ ՛»)։ ՛՝ "
                                      u"՛)՝ ՛»՝ ՛»)՝ ՜) ՜։ ՜)։ ՜»։ ՜»)։ ՜՝ ՜)՝ ՜»՝ ՜»)՝ ՞) "
                                      u"՞։ ՞)։ ՞»։ ՞»)։ ՞՝ ՞)՝ ՞»՝ ՞»)՝ ©";
// The Greek question mark looks like a semicolon, so ;) ;\" and ;» stand where other sets have ?)
// ?\" and ?» and the Latin question mark is absent.
constexpr Patterns GreekTrailing = u"- . , ; : ) ... .) ). ), ): ™ ® ] * *. — ™. ®. .™ .® ™, ®, ,™ "
                                   u",® ], —, -, » .» ». ») »! »; », ...» \" .\" ,\" \". \", \"; \": \") "
                                   u"...\" ;) ;\" ;» \"! !\" \"), \"). ! !) !» »), ©";
// Includes the two-dot runs !.. and ?.. and a comma joined to a following dash, as in »,— after
// quoted speech.
constexpr Patterns CyrillicTrailing = u"- ! ? ; ... . , : ) !.. !) ?! ?.. ?) .) )! )? ); ). ), !!! / /. /, ™ ® ] * *. "
                                      u"— ,- ,— ™. ®. .™ .® ™, ®, ,™ ,® ], ]. \" !\" ?\" \"! \"? \"; » "
                                      u"!» ?» »! »? »; \". \", .\" ,\" \": \") ». », .» ): »: ») )\" ...\" "
                                      u"\"» \",- \",— ...» »,- »,— »), \"), \"). ©";
constexpr Patterns HebrewTrailing = u"... ) \" \") © ] - — • ...\"";
constexpr Patterns ArabicTrailing = u"- ) ] * —";
// Marks occur in both half and full width, and pairs may mix the two, as in 」. beside 」。 so a new
// closing bracket needs its pairs in each width.
constexpr Patterns CjkTrailing = u"? ! … գ ) ] : ; \" 、 。 〃 〉 」 』 】 〗 〕 》 ！ ” ’ ） "
                                 u"， ． ： ； ？ .\" ,\" !\" ?\" .) ?) !) ). ), ); ): \". \", \"; …… .” "
                                 u",” !” ?” )、 )， )。 )： )； \"、 \"， \"。 \"： \"； .〉 .」 "
                                 u".』 .】 .〗 .〕 .》 .） !〉 !」 !』 !】 !〗 !〕 !》 !） ?〉 ?」 "
                                 u"?』 ?】 ?〗 ?〕 ?》 ?） ”. ”, ”; 。\" 、\" ，\" ！\" ？\" 。) "
                                 u"、) ，) ！) ？) 〉. 」. 』. 】. 〗. 〕. 》. ）. 〉, 」, 』, 】, "
                                 u"〗, 〕, 》, ）, 〉: 」: 』: 】: 〗: 〕: 》: ）: 〉; 」; 』; 】; "
                                 u"〗; 〕; 》; ）; 。” 、” ！” ？” ，” ”。 ”、 ”； "
                                 u"”， 。〉 。」 。』 。】 。〗 。〕 。》 。） ！〉 ！」 "
                                 u"！』 ！】 ！〗 ！〕 ！》 ！） ？〉 ？」 ？』 ？】 ？〗 "
                                 u"？〕 ？》 ？） 〉， 」， 』， 】， 〗， 〕， 》， ）， "
                                 u"〉。 」。 』。 】。 〗。 〕。 》。 ）。 〉、 」、 』、 "
                                 u"】、 〗、 〕、 》、 ）、 〉： 」： 』： 】： 〗： 〕： "
                                 u"》： ）： 〉； 」； 』； 】； 〗； 〕； 》； ）； ……\" "
                                 u"……”";
// The counterpart of DefaultLeading: both « and » can close a word, because the quotation style of
// the language is not known.
constexpr Patterns DefaultTrailing = u"- ! ? ; ... . , : \" » ) !.. !\" !» !) ?! ?.. ?\" ?» ?) .) \"! \"? \"; \". "
                                     u"\", .\" ,\" \": \"» \") »! »? »; ». », ») )! )? ); ). ), )\" !!! / /. /, "
                                     u"™ ® * *. — ...\" ...» ,- ,— \",— »,— \",- »,- « !« ?« «! «? "
                                     u"«; «. «, «) ...« »), \"), \"). «),";
// Units such as % and ° count as punctuation here, together with what may follow them: 50%), ends
// in the run %), as a whole.
constexpr Patterns NumberTrailing = u"\" . , ; : ) ] } % .) ). ), ); %. %, %; %: %) %). %), %); ° °. °, °; °: °) "
                                    u"°). °), °); - — $ $. $, $; $: $) $). $), $); = =) =] + +) +] /";

// Names of languages separated by blanks, and up to four pattern sets that are joined for them.
// Unused places are empty views, which AddPunctuation passes on like the others.
struct CLanguagePunctuation {
    std::string_view languages;
    std::array<Patterns, 4> patterns;
};

// A language should have a row in both tables, since a lookup that fails in one falls back to the
// defaults on that side only. The rows group languages differently: Estonian stands with English
// here but with Polish below.
constexpr CLanguagePunctuation LeadingByLanguage[] = {
    { "@Armenian", { ArmenianLeading, OpeningGuillemets } },
    { "@English Estonian", { CommonLeading } },
    { "@Dutch", { CommonLeading, OpeningSingleQuotes, OpeningGuillemets, OpeningLowQuotes } },
    { "@French @Norwegian @Portuguese @Italian Latvian @Catalan @Thai", { CommonLeading, OpeningGuillemets } },
    { "@Romanian", { CommonLeading, OpeningGuillemets, OpeningLowQuotes } },
    { "@German", { CommonLeading, OpeningGuillemets, OpeningLowQuotes, OpeningInwardGuillemets } },
    { "Finnish Turkish", { CommonLeading, OpeningGuillemets, OpeningInwardGuillemets } },
    { "@Spanish", { CommonLeading, OpeningGuillemets, SpanishLeading } },
    { "Polish Czech Slovak Hungarian @Lithuanian", { CommonLeading, OpeningLowQuotes } },
    { "Danish", { CommonLeading, OpeningLowQuotes, OpeningInwardGuillemets } },
    { "@Swedish Croatian SerbianLatin", { CommonLeading, OpeningInwardGuillemets } },
    { "Greek", { GreekLeading } },
    { "@Russian Ukrainian Bulgarian @Tatar @Bashkir", { CyrillicLeading } },
    { "@Hebrew", { HebrewLeading } },
    { "@Arabic", { ArabicLeading } },
    { "@Chinese @ChinesePRC @Japanese @Korean", { CjkLeading } },
};

// Opening and closing styles need not mirror each other: Swedish opens with » and also closes with
// », whereas Danish opens with » and closes with «.
constexpr CLanguagePunctuation TrailingByLanguage[] = {
    { "@Armenian", { ArmenianTrailing } },
    { "@English", { CommonTrailing, AfterAbbreviation } },
    { "Polish Czech Slovak Estonian Hungarian @Lithuanian", { CommonTrailing } },
    { "Latvian", { CommonTrailing, DoubledMarks, ClosingGuillemets } },
    { "@Dutch", { CommonTrailing, ClosingSingleQuotes, ClosingGuillemets } },
    { "@French @Italian @Swedish Finnish @Norwegian @Portuguese Turkish @Catalan @Romanian @Thai",
      { CommonTrailing, ClosingGuillemets } },
    { "@German", { CommonTrailing, ClosingGuillemets, ClosingInwardGuillemets } },
    { "@Spanish", { CommonTrailing, ClosingGuillemets, SpanishTrailing } },
    { "Danish Croatian SerbianLatin", { CommonTrailing, ClosingInwardGuillemets } },
    { "Greek", { GreekTrailing } },
    { "@Russian Ukrainian Bulgarian", { CyrillicTrailing } },
    { "@Tatar @Bashkir", { CyrillicTrailing, DoubledMarks } },
    { "@Hebrew", { HebrewTrailing } },
    { "@Arabic", { ArabicTrailing } },
    { "@Chinese @ChinesePRC @Japanese @Korean", { CjkTrailing } },
};

// All three conditions are needed. A language without any dictionaries passes the last one, since
// all_of is true for an empty list.
bool HasOnlyRegularExpressions(const CBaseLanguage& language)
{
    return !language.isNatural && language.dictionaryWordsOnly
           && std::ranges::all_of(
               language.dictionaries,
               [](const CDictionaryDescription& dictionary) {
                   return dictionary.type == DictionaryType::RegularExpression;
               });
}

// Adds to what the set already holds. A language made of regular expressions alone gets no
// punctuation at all, a natural language with a row gets that row, and the rest get the defaults.
// A row replaces the defaults rather than extending them, so it has to be complete.
void AddPunctuation(CPunctSet& set, const CBaseLanguage& language, std::span<const CLanguagePunctuation> table,
                    Patterns defaults)
{
    if (HasOnlyRegularExpressions(language))
        return;
    // The id is looked up only for natural languages, so an artificial one gets the defaults even
    // if its id would match a row.
    const CLanguagePunctuation* row = language.isNatural ? FindLanguageRow(table, language.id) : nullptr;
    if (!row) {
        set.AddPatterns(defaults);
        return;
    }
    for (const Patterns patterns : row->patterns)
        set.AddPatterns(patterns);
}

} // namespace

void AddLeadingPunctuation(CPunctSet& set, const CBaseLanguage& language)
{
    AddPunctuation(set, language, LeadingByLanguage, DefaultLeading);
}

void AddTrailingPunctuation(CPunctSet& set, const CBaseLanguage& language)
{
    AddPunctuation(set, language, TrailingByLanguage, DefaultTrailing);
}

// The set is built once, on the first call, and lives until the program ends, so callers may keep
// the reference. Initialization of a local static is thread-safe in C++.
const CPunctSet& NumberLeadingPunctuation()
{
    static const CPunctSet set(NumberLeading);
    return set;
}

const CPunctSet& NumberTrailingPunctuation()
{
    static const CPunctSet set(NumberTrailing);
    return set;
}

} // namespace Kestrel
