// The structural difference patterns of one kind of print, bound to the code that they were trained for.
#pragma once

#include "Patterns/Structural/StructCode.h"

namespace Kestrel {

class CStructPatternSet {
public:
    explicit CStructPatternSet(std::shared_ptr<const CStructCode> code) : code_(std::move(code)) {}

    const CStructCode& GetCode() const { return *code_; }
    int GetCount() const { return static_cast<int>(patterns_.size()); }
    // The first grapheme must be the smaller. Null when the pair has no pattern.
    const CStructDiffPattern* Find(GridId first, GridId second) const;
    // The pair must have a code, and come after all that the set has.
    void Add(const CCompactPatIdPair& pair, CStructDiffWeights weights);

    // A file loads only beside the code that it was trained for. A damaged one throws and leaves the set as it was.
    void Load(Vsk::CArchive& archive);
    void Save(Vsk::CArchive& archive) const;

private:
    std::shared_ptr<const CStructCode> code_;
    std::vector<CStructDiffPattern> patterns_; // by pair

    bool CanAdd(const CCompactPatIdPair& pair) const;
};

} // namespace Kestrel
