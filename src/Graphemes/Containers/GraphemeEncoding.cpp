#include "Graphemes/Containers/GraphemeEncoding.h"

#include <Kestrel/Errors.h>

#include <algorithm>
#include <bit>
#include <limits>

namespace Kestrel {

CGraphemeEncodingData::CGraphemeEncodingData(const CGridSet& graphemes) : graphemes_(graphemes.begin(), graphemes.end())
{
    Renumber();
}

void CGraphemeEncodingData::AddGrapheme(GridId grid)
{
    VSK_ASSERT(grid >= 0 && grid < GridIdLimit);
    if (!Has(grid)) {
        graphemes_.insert(std::ranges::upper_bound(graphemes_, grid), grid);
        Renumber();
    }
}

void CGraphemeEncodingData::Renumber()
{
    VSK_ASSERT(GetCount() < std::numeric_limits<uint16_t>::max());
    codes_.assign(graphemes_.empty() ? 0 : graphemes_.back() + 1, static_cast<uint16_t>(GetCount()));
    hash_ = 0;
    for (int code = 0; code < GetCount(); ++code) {
        codes_[graphemes_[code]] = static_cast<uint16_t>(code);
        hash_ = std::rotl(hash_, 5) ^ graphemes_[code];
    }
}

CGraphemeEncoding CreateGraphemeEncoding(const CGridSet& graphemes)
{
    return std::make_shared<const CGraphemeEncodingData>(graphemes);
}

const CGraphemeEncoding& GetEmptyGraphemeEncoding()
{
    static const CGraphemeEncoding encoding = CreateGraphemeEncoding({});
    return encoding;
}

const CGraphemeEncoding& GetDefaultGraphemeEncoding()
{
    static const CGraphemeEncoding encoding = CreateGraphemeEncoding(CGridSet::AllValid());
    return encoding;
}

void AddGraphemeToEncoding(CGraphemeEncoding& encoding, GridId grid)
{
    VSK_ASSERT(encoding);
    if (!encoding->Has(grid)) {
        auto extended = std::make_shared<CGraphemeEncodingData>(*encoding);
        extended->AddGrapheme(grid);
        encoding = std::move(extended);
    }
}

} // namespace Kestrel
