// The kinds of accent, shared by the tables over graphemes and over characters. Pattern files store these numbers.
#pragma once

#include <cstdint>
#include <string_view>

namespace Kestrel {

enum class AccentKind : std::uint8_t {
    None = 0,
    Acute,
    Grave,
    Circumflex,
    Tilde,
    Macron,
    Breve,
    DotAbove,
    Diaeresis,
    Ring,
    DoubleAcute,
    Caron,
    CommaAbove,
    Tonos,
    DiaeresisTonos,
    RingAcute,
    GothicE, // the small e that black letter prints for a diaeresis
    DiaeresisMacron,
    DiaeresisAcute,
    DiaeresisCaron,
    DiaeresisGrave,
    FirstThaiAbove = 21,
    LastThaiAbove = 61,
    HookAbove,
    BreveAcute,
    BreveGrave,
    BreveHook,
    BreveTilde,
    CircumflexAcute,
    CircumflexGrave,
    CircumflexHook,
    CircumflexTilde,
    CommaBelow = 71,
    Cedilla,
    Ogonek,
    Descender,
    ThaiSaraU,
    ThaiSaraUu,
    ThaiPhinthu,
    DotBelow,
    Inseparable = 79, // derived by a stroke, a hook or a joined apostrophe: no mark can be cut off
};

inline constexpr int AccentKindCount = 80;

constexpr bool IsAccentAbove(AccentKind kind)
{
    return kind > AccentKind::None && kind < AccentKind::CommaBelow;
}

constexpr bool IsAccentBelow(AccentKind kind)
{
    return kind >= AccentKind::CommaBelow && kind < AccentKind::Inseparable;
}

constexpr bool IsSeparableAccent(AccentKind kind)
{
    return IsAccentAbove(kind) || IsAccentBelow(kind);
}

// Marks that hang from the letter with no gap.
constexpr bool IsTouchingAccent(AccentKind kind)
{
    return kind == AccentKind::Cedilla || kind == AccentKind::Ogonek || kind == AccentKind::Descender;
}

// The name of an enumerator, as the tables in data/ write it. An unknown name is an internal error.
AccentKind ParseAccentKind(std::string_view name);

} // namespace Kestrel
