// Makes the fragment of a piece, with the kind of cut that suits its text type and the pass.
#pragma once

#include "Lines/Graph/LineFragment.h"

namespace Kestrel {

// The fragment is not split yet. `reference`, an earlier fragment of the same piece, must last until it is.
std::unique_ptr<CLineFragment> CreateFragment(const CFragmentOwner& owner, CFragmentImageInfo piece,
                                              FragmentFlags flags, const CLineFragment* reference = nullptr);

} // namespace Kestrel
