/*
 * Keeps a fixed number of grapheme sets, each with default members that narrowing cannot remove.
 */
#include "Cjk/Stores/CjkGraphemeGroups.h"

#include "Graphemes/Cjk/CjkSets.h"

namespace Kestrel {

CCjkGraphemeGroups CCjkGraphemeGroups::CreateGapInfo()
{
    return CCjkGraphemeGroups(std::vector<CGridSet>(3));
}

CCjkGraphemeGroups CCjkGraphemeGroups::CreateGeometry()
{
    const CGridSet& flat = FlatGlyphGraphemes();
    const CGridSet& narrow = NarrowGlyphGraphemes();
    return CCjkGraphemeGroups({ flat, flat, flat, narrow, narrow, narrow, SmallGlyphGraphemes() });
}

void CCjkGraphemeGroups::Keep(const CPatList* filter)
{
    // With defaults {a}, a group {a, b, c} and a filter of {b}, the result is {a, b}. A null
    // filter drops nothing but still puts missing defaults back.
    for (size_t i = 0; i < groups_.size(); ++i)
        groups_[i] = (filter != nullptr ? groups_[i] & filter->GetGraphemes(true) : groups_[i]) | defaults_[i];
}

void CCjkGraphemeGroups::Read(Vsk::CArchive& archive, const CPatList* filter)
{
    // The file has no count, so the number of groups must stay as created.
    for (CGridSet& group : groups_)
        group.Read(archive);
    if (filter != nullptr)
        Keep(filter);
}

void CCjkGraphemeGroups::Write(Vsk::CArchive& archive) const
{
    for (const CGridSet& group : groups_)
        group.Write(archive);
}

} // namespace Kestrel
