// Picks the one text under which a grapheme is shown when no word decides for it.
#pragma once

#include "Graphemes/Graphemes.h"
#include "Graphemes/Translations/LetterGeometry.h"
#include "Platform/Languages/Unicode.h"

namespace Kestrel {

// How badly the image that is being named fits a place on the line; lower is better.
class IGeometryMismatch {
public:
    virtual int GetMismatch(const CGeometryRecord& geometry) const = 0;

protected:
    ~IGeometryMismatch() = default;
};

class CGridToNameConverter {
public:
    CGridToNameConverter();

    // The characters that a name may use; at first, all that can be printed.
    void SetCharacters(const Vsk::CUnicodeSet& characters);
    void SetPreferredCase(Unicode::SymbolCase letterCase) { preferredCase_ = letterCase; }

    // Empty when no proper reading lies within the characters.
    std::u16string GetName(GridId grid, const IGeometryMismatch* geometry = nullptr) const;

private:
    Vsk::CUnicodeSet characters_;
    Unicode::SymbolCase preferredCase_ = Unicode::SymbolCase::None;
};

} // namespace Kestrel
