// The dialog in which a character that is hard to type is picked from a table.
#pragma once

#include <Kestrel/UnicodeSet.h>

class QLineEdit;

namespace Kestrel {

// The character that the person picks replaces what is selected in the field.
void InsertSymbol(const Vsk::CUnicodeSet& allowed, QLineEdit& field);

} // namespace Kestrel
