// The pair patterns of a store, filed under the graphemes and the drawing manners that each tells apart.
#pragma once

#include "Patterns/SecondLevel/CommonDifPattern.h"
#include "Patterns/Stores/PatList.h"

#include <map>

namespace Kestrel {

// The two in the order under which a pair pattern is filed.
CPatIdPair OrderPatIds(const CPatId& first, const CPatId& second);

// Lists of D-features by grapheme and drawing manner. Nothing reads them; a store only writes back what it has loaded.
class CScalarPatterns {
public:
    bool IsKeyAcceptable(const CPatId& id) const;
    void Add(const CPatId& id, std::vector<CDFeature> features);

    static CScalarPatterns Read(Vsk::CArchive& archive, const CPatList* filter);
    void Write(Vsk::CArchive& archive) const;

private:
    std::map<CPatId, std::vector<CDFeature>> patterns_;
};

// The numbers of the ids in a pair do not count, and the manner 0 stands for any.
class CCommonDifPatterns {
public:
    static constexpr int Version = 4;
    static bool IsKnownVersion(int version) { return version >= 1 && version <= Version; }

    // Tries the parents of the second manner, and those for each parent of the first. Null when there is none.
    const CCommonDifPattern* Find(const CPatIdPair& pair) const;
    // With these very manners.
    bool Has(const CPatIdPair& pair) const;
    const CCommonDifPattern& GetPattern(const CPatIdPair& pair) const;
    std::vector<CPatIdPair> GetPairs() const;
    // The stored pairs that this one stands for.
    std::vector<CPatIdPair> ExpandPair(const CPatIdPair& pair) const;

    // A new pair must be neither more general nor more special than a stored one.
    bool CanAdd(const CPatIdPair& pair) const;
    void Insert(const CPatIdPair& pair, CCommonDifPattern pattern);
    void Keep(const CPatList* filter);

    // Version 1 has no header to say in which form its patterns are.
    static CCommonDifPatterns Read(Vsk::CArchive& archive, int version, const CPatList* filter,
                                   bool isVersionOneExpanded = false);
    void Write(Vsk::CArchive& archive, CCommonDifPattern::Form form = CCommonDifPattern::Form::Packed) const;

private:
    std::map<CPatIdPair, CCommonDifPattern> patterns_;
    CScalarPatterns scalarPatterns_;
};

} // namespace Kestrel
