// The rules that tell two close omnifont patterns apart. A positive value speaks for the first of the pair.
#pragma once

#include "Patterns/DFeatures/DiffPattern.h"
#include "Patterns/Stores/PatList.h"

#include <map>

namespace Kestrel {

class COmnifontDifPatterns {
public:
    int GetCount() const { return static_cast<int>(patterns_.size()); }
    // The rule for two patterns. A rule that was filed under CPatId::NoNumber serves every pattern of its grapheme.
    const CDiffPattern* Find(const CCompactPatIdPair& pair) const;
    // The rule that is filed under exactly this pair. Insert files an untrained one when there was none.
    const CDiffPattern* FindExact(const CCompactPatIdPair& pair) const;
    CDiffPattern& Insert(const CCompactPatIdPair& pair);
    // The source must have a rule under exactly this pair.
    void CopyPattern(const COmnifontDifPatterns& source, const CCompactPatIdPair& pair);
    void Keep(const CPatList* filter);

    static COmnifontDifPatterns Read(Vsk::CArchive& archive, int count, TermForm form, const CPatList* filter);
    void Write(Vsk::CArchive& archive) const;

private:
    struct CGraphemesFirst {
        bool operator()(const CCompactPatIdPair& a, const CCompactPatIdPair& b) const
        {
            return std::tie(a.first.grid, a.second.grid, a.first.number, a.second.number)
                   < std::tie(b.first.grid, b.second.grid, b.first.number, b.second.number);
        }
    };

    std::map<CCompactPatIdPair, CDiffPattern, CGraphemesFirst> patterns_;
};

} // namespace Kestrel
