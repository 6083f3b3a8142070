#include "Graphemes/Translations/GlobalTranslationTable.h"

#include "Graphemes/Accents/ThaiStacks.h"
#include "Graphemes/Translations/TranslationList.h"
#include "Graphemes/Translations/TranslationPool.h"

#include <Kestrel/Errors.h>

#include <exception>
#include <utility>

namespace Kestrel {
namespace {

constexpr std::string_view Rows =
#include "Tables/Translations.inc"
    ;

constexpr uint16_t NormalTextStyle = 1 << 0;
constexpr uint16_t TypewriterTextStyle = 1 << 1;

// Hebrew has no capitals, so its marks are about as high as its letters.
constexpr CGeometryRecord HebrewMarkGeometry{ { { 100, 100 }, { 60, 110 }, { 0, 0 } },
                                              Geometry::AnyTop,
                                              { { -100, -100 }, { -10, 30 }, { 0, 0 } },
                                              Geometry::AnyBottom };

// Gives the target grapheme a changed copy of each reading of the source that is one of the characters.
template <class Change>
void Borrow(CTranslationTable& table, GridId source, std::u16string_view characters, GridId target, Change change)
{
    const auto readings = table.GetTranslations(source);
    for (CTranslation translation : std::vector(readings.begin(), readings.end())) {
        if (characters.find(translation.text[0]) != characters.npos) {
            change(translation);
            table.AddTranslation(target, translation);
        }
    }
}

void AddLanguageHabits(CTranslationTable& table)
{
    // Ukrainian typewriters had no apostrophe, and Estonian ones a breve for the tilde.
    Borrow(table, "'"_grid, u"'", "\""_grid, [](CTranslation& translation) {
        translation.textStyles = TypewriterTextStyle;
        translation.languages = &"Ukrainian"_languages;
    });
    Borrow(table, "O("_grid, u"Õõ", "O("_grid, [](CTranslation& translation) {
        translation.flags |= TranslationFlag::Usable;
        translation.textStyles = TypewriterTextStyle;
        translation.languages = &"Estonian"_languages;
    });
    for (const GridId mark : { "!"_grid, ":"_grid }) {
        Borrow(
            table, mark, u"!:", mark,
            [](CTranslation& translation) {
                translation.geometry = &HebrewMarkGeometry;
                translation.textStyles = NormalTextStyle;
                translation.languages = &"Hebrew"_languages;
            });
    }
}

// The vowels over and under a consonant, the tones and the other signs.
constexpr std::u16string_view ThaiMarks =
    u"\u0E31\u0E34\u0E35\u0E36\u0E37\u0E38\u0E39\u0E3A\u0E47\u0E48\u0E49\u0E4A\u0E4B\u0E4C\u0E4D\u0E4E";

void AddThaiStacks(CTranslationTable& table)
{
    for (GridId stack = FirstThaiStack; stack <= LastThaiStack; ++stack)
        table.AddTranslation(
            stack, { GetThaiStackText(stack), { TranslationFlag::NormalCase, TranslationFlag::AlternateCase } });
}

CTranslationTable BuildTable()
{
    const std::vector<CGridTranslation> list = BuildTranslationList(Rows);
    CTranslationTable table;
    table.Reserve(2 * list.size());
    for (const CGridTranslation& record : list)
        table.AddPooledTranslation(record.grid, record.translation);
    AddLanguageHabits(table);
    return table;
}

CTranslationTable& Table()
{
    // Never destroyed: a session that a host keeps in a static variable needs it while it closes.
    static CTranslationTable& table = *new CTranslationTable(BuildTable());
    return table;
}

struct UserGraphemeWatchers {
    std::vector<CUserGraphemesCallback*> callbacks;
    int openUpdates = 0;
    bool hasNews = false;

    void Notify()
    {
        if (openUpdates == 0 && std::exchange(hasNews, false))
            for (size_t i = 0; i < callbacks.size(); ++i)
                callbacks[i]->OnUserGraphemesChanged();
    }
};

UserGraphemeWatchers& Watchers()
{
    // Never destroyed, since callbacks with static lifetime unregister at exit.
    static UserGraphemeWatchers& watchers = *new UserGraphemeWatchers;
    return watchers;
}

} // namespace

const CTranslationTable& GetGlobalTranslationTable()
{
    return Table();
}

void AddCharacterGraphemes(const Vsk::CUnicodeSet& characters)
{
    for (const char16_t character : characters)
        if (const GridId grid = FirstCharacterGrid + character; IsValidGrid(grid))
            Table().AddTranslation(grid, { { &character, 1 }, TranslationFlag::NormalCase });
    if (!Table().Graphemes().Has(FirstThaiStack) && characters.Intersects(Vsk::CUnicodeSet(ThaiMarks)))
        AddThaiStacks(Table());
}

std::span<const CTranslation> GetAllReadings(GridId grid)
{
    if (grid >= FirstCharacterGrid)
        AddCharacterGraphemes(Vsk::CUnicodeSet(std::u16string(1, static_cast<char16_t>(grid - FirstCharacterGrid))));
    else if (IsThaiStack(grid))
        AddCharacterGraphemes(Vsk::CUnicodeSet(GetThaiStackText(grid)));
    return Table().GetTranslations(grid);
}

GridId AddUserGrapheme(std::u16string_view text)
{
    VSK_ASSERT(!text.empty());
    for (GridId grid = FirstUserGrid; grid <= LastUserGrid; ++grid) {
        if (!Table().Graphemes().Has(grid)) {
            Table().AddTranslation(grid, { text, TranslationFlag::NormalCase });
            Watchers().hasNews = true;
            Watchers().Notify();
            return grid;
        }
    }
    return NoGrid;
}

void RemoveUnusedUserGraphemes()
{
    CGridSet unused;
    unused.AddRange(FirstUserGrid, LastUserGrid);
    unused &= Table().Graphemes();
    for (const CUserGraphemesCallback* callback : Watchers().callbacks)
        unused -= callback->GetUsedUserGraphemes();
    for (const GridId grid : unused) {
        Table().RemoveGrapheme(grid);
        Watchers().hasNews = true;
    }
    Watchers().Notify();
}

CUserGraphemesCallback::CUserGraphemesCallback()
{
    Watchers().callbacks.push_back(this);
}

CUserGraphemesCallback::~CUserGraphemesCallback()
{
    std::erase(Watchers().callbacks, this);
}

CUserGraphemesUpdate::CUserGraphemesUpdate() : exceptionsAtStart_(std::uncaught_exceptions())
{
    ++Watchers().openUpdates;
}

CUserGraphemesUpdate::~CUserGraphemesUpdate() noexcept(false)
{
    --Watchers().openUpdates;
    if (std::uncaught_exceptions() == exceptionsAtStart_)
        Watchers().Notify();
}

} // namespace Kestrel
