// The words that the host does not want to see in the result, as lists and as regular expressions.
#pragma once

#include "Context/Dictionaries/DictionaryRequestProcessor.h"

namespace Kestrel {

class CProhibitedWords {
public:
    explicit CProhibitedWords(const CTextLanguages& text);

    // Moves the prohibited readings to `removed`, those that match a pattern first. One that may still become something
    // else stays, with a mark.
    void RemoveMatches(CVariantList& variants, CVariantList& removed) const;

private:
    bool MatchesPattern(const CContextVariant& variant) const;
    bool IsListed(const CContextVariant& variant) const;

    std::vector<Machines::MachinePtr> patterns_;
    // For words that run to the right, and for those that run to the left.
    std::array<Machines::CStateSet, 2> patternStarts_;
    std::unique_ptr<CDictionaryRequestProcessor> lists_;
};

} // namespace Kestrel
