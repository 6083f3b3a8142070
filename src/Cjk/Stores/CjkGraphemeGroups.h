// The groups of graphemes that travel with a collection's file. Recognition does not read them.
#pragma once

#include "Patterns/Stores/PatList.h"

#include <vector>

namespace Kestrel {

class CCjkGraphemeGroups {
public:
    // Three groups that start empty.
    static CCjkGraphemeGroups CreateGapInfo();
    // Three of flat graphemes, three of narrow ones and one of small ones.
    static CCjkGraphemeGroups CreateGeometry();

    const std::vector<CGridSet>& Groups() const { return groups_; }
    // The members that a group starts with always stay.
    void Keep(const CPatList* filter);

    void Read(Vsk::CArchive& archive, const CPatList* filter);
    void Write(Vsk::CArchive& archive) const;

private:
    std::vector<CGridSet> defaults_;
    std::vector<CGridSet> groups_;

    explicit CCjkGraphemeGroups(const std::vector<CGridSet>& defaults) : defaults_(defaults), groups_(defaults) {}
};

} // namespace Kestrel
