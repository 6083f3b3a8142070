// Counts the trigrams of a reading that its language does not know, and may use them to settle ambiguous letters.
#pragma once

#include <Kestrel/UnicodeSet.h>

namespace Kestrel {

class CContextVariant;
class CTrigrammChecker;

struct CTrigrammCheckOptions {
    // Drop the alternatives that make no known trigram with their neighbours.
    bool resolves = false;
    // Do not ask for the trigrams that may start and end a word at its start and end.
    bool innerOnly = false;
};

// Sets the variant's `unknownTrigrams`; to nothing when letters are too ambiguous to tell.
void CheckVariantTrigrams(const CTrigrammChecker& checker, CContextVariant& variant, const Vsk::CUnicodeSet& ignored,
                          CTrigrammCheckOptions options);

} // namespace Kestrel
