// Which letters are another letter with something added: "h" is "n" with a stem, "é" is "e" with an accent.
#pragma once

#include "Graphemes/Containers/GridSet.h"
#include <Kestrel/Flags.h>

#include <span>
#include <vector>

namespace Kestrel {

// Where the added part lies.
enum class Placement : std::uint8_t {
    Above = 0x1,
    Below = 0x2,
    Left = 0x4,
    Right = 0x8,
    OnlyItalic = 0x10,
    AnyDistance = 0x20,
    Touching = 0x40,
    OnlyStrong = 0x80, // the composite must be well read
};
using Placements = Vsk::CFlags<Placement>;

class CCompositeTable {
public:
    struct CRow {
        GridId composite = 0;
        GridId component = 0;
        Placements placement;
    };

    static const CCompositeTable& Get();

    std::span<const CRow> RowsOf(GridId composite) const;
    // All plain vertical bars count as one component. Null when the one is not part of the other.
    const CRow* Find(GridId composite, GridId component) const;

private:
    CCompositeTable();
    void AddAccentedLetters();

    std::vector<CRow> rows_;
};

} // namespace Kestrel
