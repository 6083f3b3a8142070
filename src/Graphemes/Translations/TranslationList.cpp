#include "Graphemes/Translations/TranslationList.h"

#include "Graphemes/Accents/AccentMarks.h"
#include "Graphemes/Accents/GridAccentTable.h"
#include "Graphemes/Accents/LetterAccentTable.h"
#include "Graphemes/Accents/ThaiStacks.h"
#include "Graphemes/Translations/TranslationPool.h"
#include "Platform/Languages/Unicode.h"

#include <Kestrel/Errors.h>
#include <Kestrel/Utf8.h>

#include <algorithm>

namespace Kestrel {
namespace {

using namespace Geometry;
using enum TranslationFlag;
using Unicode::SymbolCase;
using Unicode::SymbolPosition;

constexpr size_t MaxTextLength = 3;
constexpr size_t ExpectedRecordCount = 8192;
constexpr TranslationFlags BothCases{ NormalCase, AlternateCase };

constexpr CGeometryDescription DashTop{ { 100, 100 }, { 50, 300 }, { 0, 0 } };
constexpr CGeometryDescription DashBottom{ { -100, -100 }, { -50, 300 }, { 0, 0 } };
constexpr CGeometryDescription DotBottom{ { -100, -100 }, { 0, 15 }, { 0, 0 } };
constexpr CGeometryDescription BulletTop{ { 100, 100 }, { 50, 0 }, { 0, 100 } };
constexpr CGeometryDescription BulletBottom{ { -100, -100 }, { -50, 0 }, { 0, 0 } };
constexpr CGeometryDescription YodBottom{ { -100, -100 }, { -60, 300 }, { 0, 0 } };
constexpr CGeometryDescription VavTop{ { 100, 100 }, { 85, 300 }, { 0, 0 } };

struct Place {
    std::string_view name;
    CGeometryRecord geometry;
};

constexpr Place Places[] = {
    { "small", { SmallTop, AnyTop, BaseLineBottom, AnyBottom } },
    { "capital", { CapitalTop, AnyTop, BaseLineBottom, AnyBottom } },
    { "dotted", { DottedTop, AnyTop, BaseLineBottom, AnyBottom } },
    { "sitting", { AnyTop, AnyTop, BaseLineBottom, AnyBottom } },
    { "descender", { SmallTop, AnyTop, DescendingBottom, AnyBottom } },
    { "tailed", { DottedTop, AnyTop, DescendingBottom, AnyBottom } },
    { "footed", { SmallTop, AnyTop, BaseLineOrLowerBottom, BaseLineBottom } },
    { "footedCapital", { CapitalTop, AnyTop, BaseLineOrLowerBottom, BaseLineBottom } },
    { "hanging", { CapitalTop, AnyTop, BaseLineOrLowerBottom, AnyBottom } },
    { "hangingTail", { CapitalTop, AnyTop, DescendingBottom, BaseLineBottom } },
    { "bracket", { DottedTop, AnyTop, BaseLineOrLowerBottom, AnyBottom } },
    { "high", { DottedTop, AnyTop, AnyBottom, AnyBottom } },
    { "low", { AnyTop, AnyTop, BaseLineOrLowerBottom, AnyBottom } },
    { "dot", { AnyTop, AnyTop, DotBottom, AnyBottom } },
    { "comma", { AnyTop, AnyTop, DescendingBottom, AnyBottom } },
    { "dash", { DashTop, AnyTop, DashBottom, AnyBottom } },
    { "bullet", { BulletTop, AnyTop, BulletBottom, AnyBottom } },
    { "yod", { AnyTop, AnyTop, YodBottom, AnyBottom } },
    { "vav", { VavTop, AnyTop, AnyBottom, AnyBottom } },
    { "any", Unconstrained },
};

struct Rank {
    std::string_view name;
    TranslationFlags flags;
};

constexpr Rank Ranks[] = {
    { "proper", {} },
    { "main", Common },
    { "common", { Weak, Common } },
    { "cursive", { Weak, Usable, Common } },
    { "likely", { Weak, Likely } },
    { "sought", { Weak, Usable, Likely } },
    { "possible", { Weak, Usable, Possible } },
    { "weak", Weak },
    { "layer", TextLayerOnly },
};

// Which of the readings with a wrong accent a row derives.
enum class AccentDoubt { Any, NoneGained, NoneLost };

struct Caution {
    std::string_view name;
    AccentDoubt doubt;
};

constexpr Caution Cautions[] = {
    { "", AccentDoubt::Any },
    { "+bare", AccentDoubt::NoneGained },
    { "+marked", AccentDoubt::NoneLost },
};

template <class Row, size_t Count>
const Row& FindRow(const Row (&table)[Count], std::string_view what, std::string_view name)
{
    const auto found = std::ranges::find(table, name, &Row::name);
    if (found == std::end(table))
        Languages::FailOnUnknownName(what, name);
    return *found;
}

const CLanguageIdSet* ParseLanguages(std::string_view names)
{
    std::string groups = '@' + std::string(names);
    for (size_t comma; (comma = groups.find(',')) != groups.npos;)
        groups.replace(comma, 1, " @");
    return TranslationPool::InternLanguageSet(CLanguageIdSet(groups));
}

std::u16string ParseReading(std::string_view cell)
{
    if (cell.size() > 2 && cell.front() == '<' && cell.back() == '>')
        return std::u16string(1, Unicode::GetSymbol(cell.substr(1, cell.size() - 2)));
    return Vsk::FromUtf8(cell);
}

// An accent moves the edge of a letter outwards; the edge of the bare letter becomes the alternative one.
CGeometryRecord AdjustGeometryForAccent(CGeometryRecord geometry, AccentKind accent)
{
    VSK_ASSERT(IsSeparableAccent(accent));
    if (IsAccentAbove(accent)) {
        const CGeometryDescription top = geometry.top;
        geometry.alternativeTop = top == SmallTop || top == CapitalTop ? top : AnyTop;
        if (top == SmallTop || top == DottedTop)
            geometry.top = AccentedSmallTop;
        else if (top == CapitalTop || top == TallTop)
            geometry.top = AccentedCapitalTop;
    } else {
        const bool keepsBaseLine = geometry.bottom == BaseLineBottom && accent != AccentKind::Descender;
        geometry.alternativeBottom = keepsBaseLine ? BaseLineBottom : AnyBottom;
        if (geometry.bottom != AnyBottom)
            geometry.bottom = DescendingBottom;
    }
    return geometry;
}

// A small capital has the shape of a capital and the height of a small letter.
CGeometryRecord ShrinkToSmallCapital(CGeometryRecord geometry)
{
    for (CGeometryDescription* top : { &geometry.top, &geometry.alternativeTop })
        if (*top == CapitalTop)
            *top = SmallTop;
        else if (*top == AccentedCapitalTop)
            *top = AccentedSmallTop;
    return geometry;
}

// One text may come twice only if one record serves capitals and the other ordinary words. When nothing else tells
// the two apart, the first takes on both duties.
bool Absorb(CGridTranslation& first, const CGridTranslation& second)
{
    CTranslation& kept = first.translation;
    const CTranslation& other = second.translation;
    if (first.grid != second.grid || kept.text != other.text)
        return false;
    if (kept.flags.HasAny(other.flags & BothCases)) {
        throw Vsk::CInternalError("internal error: the grapheme \"" + GetGridNameUtf8(first.grid)
                                  + "\" is twice read as \"" + Vsk::ToUtf8(kept.text) + '"');
    }
    const bool isSame = kept.geometry == other.geometry && kept.languages == other.languages
                        && kept.flags.Without(BothCases) == other.flags.Without(BothCases);
    kept.flags |= isSame ? BothCases : TranslationFlags();
    return isSame;
}

class CTranslationListBuilder {
public:
    // Room that is never touched costs nothing; growing would copy.
    CTranslationListBuilder() { records_.reserve(ExpectedRecordCount); }

    void AddRow(const std::vector<std::string_view>& cells);
    void ExpandCase();
    std::vector<CGridTranslation> SortAndMerge();

private:
    const CGridAccentTable& gridAccents_ = GetGridAccentTable();
    const CLetterAccentTable& letterAccents_ = GetLetterAccentTable();
    const LanguageId english_ = "English"_language;
    std::vector<CGridTranslation> records_;

    void Add(CGridTranslation record, std::u16string_view text);
    void AddAccented(const CGridTranslation& plain, AccentDoubt doubt);
    void AddConfusableAccents(const CGridTranslation& record, AccentDoubt doubt);
    void AddComposed(CGridTranslation record, AccentKind accent, bool isWeak);
    void AddLowercase(CGridTranslation record);
};

void CTranslationListBuilder::AddRow(const std::vector<std::string_view>& cells)
{
    CGridTranslation record{ GetGridByName(cells[0]), {} };
    record.translation.geometry = TranslationPool::InternGeometry(FindRow(Places, "place", cells.at(1)).geometry);
    const std::string_view rank = cells.at(2).substr(0, cells[2].find('@'));
    const size_t cautionStart = std::min(rank.find('+'), rank.size());
    record.translation.flags = FindRow(Ranks, "rank", rank.substr(0, cautionStart)).flags | BothCases;
    const AccentDoubt doubt = FindRow(Cautions, "caution", rank.substr(cautionStart)).doubt;
    if (rank.size() < cells[2].size())
        record.translation.languages = ParseLanguages(cells[2].substr(rank.size() + 1));

    for (const std::string_view cell : std::span(cells).subspan(3)) {
        const std::u16string text = ParseReading(cell);
        Add(record, text);
        if (!record.translation.flags.Has(Weak) && gridAccents_[record.grid].kind == AccentKind::None
            && !letterAccents_.IsAccented(text.back()))
            AddAccented(CGridTranslation(records_.back()), doubt);
    }
}

void CTranslationListBuilder::Add(CGridTranslation record, std::u16string_view text)
{
    VSK_ASSERT(text.size() <= MaxTextLength);
    record.translation.text = TranslationPool::InternText(text);
    records_.push_back(record);
}

void CTranslationListBuilder::AddAccented(const CGridTranslation& plain, AccentDoubt doubt)
{
    if (doubt != AccentDoubt::NoneGained)
        AddConfusableAccents(plain, doubt);
    for (GridId grid = gridAccents_[plain.grid].firstVariant; grid != NoGrid; grid = gridAccents_[grid].nextVariant) {
        const AccentKind accent = gridAccents_[grid].kind;
        if (accent == AccentKind::Inseparable || IsThaiStack(grid))
            continue;
        CGridTranslation accented{ grid, plain.translation };
        accented.translation.geometry =
            TranslationPool::InternGeometry(AdjustGeometryForAccent(*plain.translation.geometry, accent));
        if (accent == AccentKind::GothicE) {
            AddComposed(accented, AccentKind::Diaeresis, false);
        } else {
            AddComposed(accented, accent, false);
            AddConfusableAccents(accented, doubt);
        }
    }
}

void CTranslationListBuilder::AddConfusableAccents(const CGridTranslation& record, AccentDoubt doubt)
{
    if (record.translation.text.size() != 1)
        return;
    for (const CAccentConfusion& confusion : GetAccentConfusions(gridAccents_[record.grid].kind))
        if (confusion.meant != AccentKind::None || doubt != AccentDoubt::NoneLost)
            AddComposed(record, confusion.meant, confusion.isWeak);
}

void CTranslationListBuilder::AddComposed(CGridTranslation record, AccentKind accent, bool isWeak)
{
    const char16_t letter = letterAccents_.Compose(record.translation.text.back(), accent);
    if (letter == 0)
        return;
    if (isWeak)
        record.translation.flags.Clear(LookAlikeTranslationFlags).Set(Weak);
    std::u16string text(record.translation.text);
    text.back() = letter;
    Add(record, text);
}

// In a word of small capitals a capital's shape reads as its small letter, and a small
// letter's shape cannot occur.
void CTranslationListBuilder::ExpandCase()
{
    for (size_t i = 0, count = records_.size(); i < count; ++i) {
        bool hasSmall = false;
        bool hasUncased = false;
        for (const char16_t symbol : records_[i].translation.text) {
            const SymbolCase symbolCase = Unicode::GetSymbolCase(symbol);
            hasSmall |= symbolCase == SymbolCase::Lower || symbolCase == SymbolCase::Title;
            hasUncased |= symbolCase == SymbolCase::None;
        }
        if (hasSmall)
            records_[i].translation.flags.Clear(AlternateCase);
        else if (!hasUncased)
            AddLowercase(records_[i]);
    }
}

void CTranslationListBuilder::AddLowercase(CGridTranslation record)
{
    const std::u16string_view capitals = record.translation.text;
    const std::u16string inner = Unicode::MakeLower(capitals, english_, SymbolPosition::Inner);
    if (inner == capitals
        || (inner.size() == 1 && Unicode::MakeUpper(inner, english_, SymbolPosition::Inner) != capitals))
        return;
    record.translation.flags.Clear(NormalCase);
    record.translation.geometry = TranslationPool::InternGeometry(ShrinkToSmallCapital(*record.translation.geometry));
    std::vector<std::u16string> forms;
    for (const SymbolPosition position : Unicode::AllSymbolPositions) {
        std::u16string form = Unicode::MakeLower(capitals, english_, position);
        if (form != capitals && std::ranges::find(forms, form) == forms.end())
            Add(record, forms.emplace_back(std::move(form)));
    }
}

std::vector<CGridTranslation> CTranslationListBuilder::SortAndMerge()
{
    std::ranges::sort(records_, [](const CGridTranslation& x, const CGridTranslation& y) {
        if (x.grid != y.grid)
            return x.grid < y.grid;
        if (x.translation.text != y.translation.text)
            return x.translation.text < y.translation.text;
        return x.translation.flags.ToWord() < y.translation.flags.ToWord();
    });

    auto keptEnd = records_.begin();
    for (const CGridTranslation& record : records_)
        if (keptEnd == records_.begin() || !Absorb(keptEnd[-1], record))
            *keptEnd++ = record;
    records_.erase(keptEnd, records_.end());
    return std::move(records_);
}

} // namespace

std::vector<CGridTranslation> BuildTranslationList(std::string_view rows)
{
    CTranslationListBuilder builder;
    for (Languages::CTableReader reader(rows); reader.NextRow();)
        builder.AddRow(reader.Cells());
    builder.ExpandCase();
    return builder.SortAndMerge();
}

} // namespace Kestrel
