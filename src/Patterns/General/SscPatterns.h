// The general stores of small alphabets: the kana and the punctuation of CJK text, the roots of ideographs (under the
// data name "Part"), and Arabic.
#pragma once

#include "Patterns/General/GeneralPatterns.h"

namespace Kestrel {

class CSscPatterns : public CGeneralPatterns {
public:
    static constexpr PatternsKind Kind = PatternsKind::Ssc;

    explicit CSscPatterns(const std::string& name);

    PatternsKind GetKind() const override { return Kind; }
    void Load(Vsk::CArchive& archive, const CPatList* filter) final;
    void Save(Vsk::CArchive& archive) const final;
    std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const override;
    using CGeneralPatterns::Keep;
};

class CArabicPatterns final : public CSscPatterns {
public:
    static constexpr PatternsKind Kind = PatternsKind::Arabic;

    using CSscPatterns::CSscPatterns;

    PatternsKind GetKind() const override { return Kind; }
    std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const override;
};

} // namespace Kestrel
