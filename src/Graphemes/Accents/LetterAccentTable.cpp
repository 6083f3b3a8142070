/*
 * Groups characters into families: an accented letter names its base, and the base starts a chain
 * of its accented forms. ReadTable feeds Add once from the rows, and GetFamily and Compose walk
 * the chain, newest member first.
 */
#include "Graphemes/Accents/LetterAccentTable.h"

#include <Kestrel/Errors.h>
#include <Kestrel/Utf8.h>

#include <span>

namespace Kestrel {
namespace {

constexpr std::string_view Rows =
#include "Tables/LetterAccents.inc"
    ;

CLetterAccentTable ReadTable()
{
    CLetterAccentTable table;
    for (Languages::CTableReader reader(Rows); reader.NextRow();) {
        const AccentKind kind = ParseAccentKind(reader.Cells()[0]);
        for (const std::string_view cell : std::span(reader.Cells()).subspan(1)) {
            const std::u16string pair = Vsk::FromUtf8(cell);
            VSK_ASSERT(pair.size() == 2);
            // A cell is the base followed by the accented letter, each a single UTF-16 unit.
            table.Add(pair[1], pair[0], kind);
        }
    }
    return table;
}

} // namespace

void CLetterAccentTable::Add(char16_t letter, char16_t base, AccentKind kind)
{
    // An accented letter cannot serve as a base, nor can a base become accented later, which keeps
    // the families one level deep.
    VSK_ASSERT(letter != base && kind != AccentKind::None && !entries_.Has(letter) && !IsAccented(base));
    CLetterAccentEntry& baseEntry = entries_.GetOrCreate(base);
    entries_.GetOrCreate(letter) = { .base = base, .nextMember = baseEntry.firstMember, .kind = kind };
    baseEntry.firstMember = letter;
}

std::u16string CLetterAccentTable::GetFamily(char16_t letter) const
{
    std::u16string family(1, GetBase(letter));
    for (char16_t member = entries_[family[0]].firstMember; member != 0; member = entries_[member].nextMember)
        family += member;
    return family;
}

char16_t CLetterAccentTable::Compose(char16_t letter, AccentKind kind) const
{
    VSK_ASSERT(kind != AccentKind::Inseparable);
    char16_t member = entries_[letter].firstMember;
    if (member == 0)
        return kind == AccentKind::None ? letter : 0;
    // None matches no member, because Add refuses that kind, so a letter with a family gives 0 for
    // it.
    while (member != 0 && entries_[member].kind != kind)
        member = entries_[member].nextMember;
    return member;
}

const CLetterAccentTable& GetLetterAccentTable()
{
    static const CLetterAccentTable table = ReadTable();
    return table;
}

} // namespace Kestrel
