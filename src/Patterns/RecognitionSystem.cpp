/*
 * Reads and writes recognition systems by name, and answers how they relate to each other. A range
 * is stored as the names of its first and last system, and a name that is not in the table is
 * refused. The sequence at the end pairs an encoding with a list of codes and translates them into
 * a set of graphemes.
 */
#include "Patterns/RecognitionSystem.h"

#include "Platform/Vsk/Archive.h"

#include <algorithm>

namespace Kestrel {
namespace {

// In the order of RecognitionSystem.
constexpr std::u16string_view Names[] = { u"AnySystem", u"CjkSystem", u"TypographicCjk", u"FontCjk", u"SimpleCjk",
                                          u"EuroInCjk", u"Euro" };

// Folds only A to Z; other characters compare as they are.
char16_t ToSmallLetter(char16_t character)
{
    return character >= u'A' && character <= u'Z' ? character - u'A' + u'a' : character;
}

RecognitionSystem ReadSystem(Vsk::CArchive& archive)
{
    const std::u16string name = archive.ReadUnicodeString();
    const auto found = std::ranges::find_if(Names, [&](std::u16string_view known) {
        return std::ranges::equal(known, name, {}, ToSmallLetter, ToSmallLetter);
    });
    archive.Require(found != std::end(Names));
    // The position in Names is the value of the enumerator, so the two orders must stay equal.
    return static_cast<RecognitionSystem>(found - Names);
}

} // namespace

// AnySystem is the root, CjkSystem and Euro are its children, and all the others, EuroInCjk
// included, come under CjkSystem.
std::optional<RecognitionSystem> GetParentSystem(RecognitionSystem system)
{
    using enum RecognitionSystem;
    VSK_ASSERT(system <= Euro);
    if (system == AnySystem)
        return std::nullopt;
    return system == CjkSystem || system == Euro ? AnySystem : CjkSystem;
}

// Only the two ends are looked at. SimpleCjk and EuroInCjk do not count, so a range made of these
// two gives false.
bool CRecognitionSystemRange::UsesCjkImage() const
{
    const auto isCjk = [](RecognitionSystem system) {
        return system >= RecognitionSystem::CjkSystem && system <= RecognitionSystem::FontCjk;
    };
    return isCjk(first) || isCjk(last);
}

CRecognitionSystemRange CRecognitionSystemRange::Read(Vsk::CArchive& archive)
{
    // The braces guarantee that the first name is read before the last.
    const CRecognitionSystemRange range{ ReadSystem(archive), ReadSystem(archive) };
    archive.Require(range.IsValid());
    return range;
}

void CRecognitionSystemRange::Write(Vsk::CArchive& archive) const
{
    VSK_ASSERT(IsValid());
    for (const RecognitionSystem system : { first, last })
        archive.WriteUnicodeString(Names[static_cast<int>(system)]);
}

// Copies share one immutable list, and an empty list is held as a null pointer.
CRecognitionSequence::CRecognitionSequence(CGraphemeEncoding encoding, std::vector<uint16_t> codes)
    : encoding_(std::move(encoding)),
      codes_(codes.empty() ? nullptr : std::make_shared<const std::vector<uint16_t>>(std::move(codes)))
{
}

CGridSet CRecognitionSequence::GetGraphemes() const
{
    CGridSet graphemes;
    // The encoding is touched only when there is a code, and codes of the same grapheme merge in
    // the set.
    for (const uint16_t code : Codes())
        graphemes.Add(encoding_->GetGrapheme(code));
    return graphemes;
}

} // namespace Kestrel
