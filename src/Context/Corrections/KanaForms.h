// Some kana have a small form of the same shape, and some share their shape with an ideograph or with a kana of the
// other syllabary. The size of the cell and the neighbours decide.
#pragma once

#include "Context/Fragments/ContextFragment.h"

#include <span>

namespace Kestrel {

void SettleKanaForms(std::span<CContextFragment* const> words);

} // namespace Kestrel
