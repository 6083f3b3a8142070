/*
 * Asks ICU which characters a charset can encode and decode again without loss, and collects those
 * up to U+FFFF.
 */
#include "Platform/Languages/Charsets.h"

#include <Kestrel/Errors.h>

#include <unicode/ucnv.h>
#include <unicode/uset.h>

namespace Languages {

Vsk::CUnicodeSet GetRepertoire(const char* charset)
{
    UErrorCode status = U_ZERO_ERROR;
    const icu::LocalUConverterPointer converter(ucnv_open(charset, &status));
    const icu::LocalUSetPointer characters(uset_openEmpty());
    ucnv_getUnicodeSet(converter.getAlias(), characters.getAlias(), UCNV_ROUNDTRIP_SET, &status);
    // ICU calls do nothing once the status holds a failure, so this one check covers the steps
    // above.
    VSK_ASSERT(U_SUCCESS(status));

    Vsk::CUnicodeSet repertoire;
    for (int range = 0; range < uset_getItemCount(characters.getAlias()); ++range) {
        UChar32 first = 0;
        UChar32 last = -1;
        uset_getItem(characters.getAlias(), range, &first, &last, nullptr, 0, &status);
        // Without the upper limit the cast would wrap, turning U+20000 into U+0000.
        for (UChar32 character = first; character <= last && character <= 0xFFFF; ++character)
            repertoire.Add(static_cast<char16_t>(character));
    }
    return repertoire;
}

} // namespace Languages
