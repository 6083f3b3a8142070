// A line in each of the European alphabets, read without a dictionary, so that every letter rests on its patterns.

#include "Support/Session/RenderedPage.h"

#include <Kestrel/RecognizerInfo.h>
#include <Kestrel/Utf8.h>

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

// The table below pairs a language with a line of text and a typeface. The first test renders each
// row to an image, reads it with parameters for that language and expects the same text back. The
// second reads italic Russian print with the exact alphabet switched on and keeps the
// dictionaries, which the first takes away. The rows share nothing but the list of languages, so
// one language may have several rows in different faces.
struct CLine {
    std::string language;
    std::u16string text;
    std::string font = "PTF55F.ttf";
};

// Only the Armenian face is one that the patterns were made from: Debian has too few to spare one.
const CLine Lines[] = {
    { "Polish", u"Zażółć gęślą jaźń, mówił młody Łukasz." },
    { "Czech", u"Příliš žluťoučký kůň úpěl ďábelské ódy." },
    { "Catalan", u"La meva novel·la il·lustrada és excel·lent." },
    { "Danish", u"Høj bly gom vandt fræk quiz på øen." },
    { "Romanian", u"Și țăranul își găsește câinele în pădure." },
    { "Latvian", u"Kaķis ļoti grib satikt četrus viņu ģimenes locekļus." },
    { "Lithuanian", u"Mergaitė grįžo į namų sodą, į šešėlį." },
    { "OldEnglish", u"The ſecond ſon of that houſe ſaw fire firſt." },
    { "Turkish", u"Yaşlı değil ama şoföre çabucak güvendi, kapıya geldi." },
    { "Turkish", u"Çıktı satırı sıkıştı ve dosyası aşıldı.", "Yrsa-Regular.ttf" },
    { "Vietnamese", u"Người Việt ở đây rất thích ăn phở vào buổi sáng.", "GentiumBookPlus-Regular.ttf" },
    { "Russian", u"Тихий ветер принёс запах дальних полей.", "PTF56F.ttf" },
    { "Ukrainian", u"Цей їжак знає, що ґава їсть пізніше." },
    { "SerbianCyrillic", u"Љубазни ђак чека њихов џеп и кућу." },
    { "Bashkir", u"Беҙҙең ҡала бөгөн бик ҙур, ағас күп һәм йәшел." },
    { "Bashkir", u"Шәһәр һәм һыуһылыу.", "Lato-Regular.ttf" },
    { "Greek", u"Ξεσκεπάζω την ψυχοφθόρα βδελυγμία όλης της ζωής.", "GentiumBookPlus-Regular.ttf" },
    { "Armenian", u"Բարեւ, այսօր եղանակը շատ լավ է։", "FreeSerif.otf" },
    { "Armenian", u"Այսօր՝ առավոտյան, եղանակը լավ է։", "DejaVuSans.ttf" },
};

TEST(Alphabets, EachIsListedAndRead)
{
    const std::vector<CLanguageInfo> listed = ListLanguages();
    for (const auto& [language, text, font] : Lines) {
        EXPECT_THAT(listed, testing::Contains(testing::Field(&CLanguageInfo::name, language)));
        CRecognizerParams params = ParamsFor(language);
        // Clearing the front language is enough because one name was asked for. With a list such
        // as "English,Russian" the second language would keep its dictionaries and the row could
        // pass without its patterns.
        params.textLanguage.languages.front().dictionaries.clear();
        // Each UTF-16 unit is widened to one UTF-32 character, so the texts must stay clear of
        // surrogate pairs. The added newline is the one that ends each line of recognized text.
        EXPECT_EQ(CRenderedPage(std::u32string(text.begin(), text.end()), font).Read(params), Vsk::ToUtf8(text) + '\n');
    }
}

TEST(Alphabets, AnExactOneHasTheItalicFormsOfItsLetters)
{
    CRecognizerParams params = ParamsFor("Russian");
    params.textLanguage.isAlphabetExact = true;
    EXPECT_EQ(CRenderedPage(U"сможет прийти", "PTF56F.ttf").Read(params), "сможет прийти\n");
}

} // namespace
} // namespace Kestrel
