/*
 * Chooses between two variants by the rules of a patterns store. A compound comparator maps each
 * grapheme to a group and hands the pair to the comparator for those two groups. That one either
 * applies its own default rule or, as a proxy, forwards to the comparator of another level for a
 * fixed pair of groups. Reading fills a structure that already exists: levels and groups in the
 * archive are checked against it, not taken from it.
 */
#include "Patterns/SecondLevel/Comparators.h"

#include "Patterns/SecondLevel/PatternsWithSecondLevel.h"
#include "Platform/Vsk/Archive.h"

namespace Kestrel {

CPairDecision CComparatorWithPatterns::Compare(const IPatternsSourse&, const CRecVariant& first,
                                               const CRecVariant& second, const CRecognizerImage&) const
{
    return { VariantsComparison::DefaultDifPattern, default_.Compare(first, second) };
}

// Without a pattern, or with one whose state is neither Trained nor Tuned, the default rule
// decides, and the result says so.
CPairDecision CComparatorWithPatterns::Decide(const CCommonDifPattern* pattern, const CRecVariant& first,
                                              const CRecVariant& second, const CInspectedCell& cell) const
{
    if (pattern == nullptr || !pattern->CanDecide())
        return { VariantsComparison::DefaultDifPattern, default_.Compare(first, second) };
    // A pair pattern's view of the cell speaks for the lower grapheme, whichever the caller names first.
    return { VariantsComparison::DifPattern, first.grid <= second.grid ? pattern->Compare(first, second, cell)
                                                                       : -pattern->Compare(second, first, cell) };
}

std::unique_ptr<IRecVariantsComparator> CComparatorWithPatterns::Clone() const
{
    return std::make_unique<CComparatorWithPatterns>(*this);
}

void CComparatorWithPatterns::Read(Vsk::CArchive& archive, int version)
{
    archive.Require(archive.Read<PatternsLevel>() == level_);
    default_ = CCommonDefaultDifPattern::Read(archive, version);
}

void CComparatorWithPatterns::Write(Vsk::CArchive& archive) const
{
    archive.Write<PatternsLevel>(level_);
    default_.Write(archive);
}

const IRecVariantsComparator& CProxyComparator::GetTarget(const IPatternsSourse& source) const
{
    return source.GetPatterns(level_).Comparator().GetPairComparator(groups_.first, groups_.second);
}

CPairDecision CProxyComparator::Compare(const IPatternsSourse& source, const CRecVariant& first,
                                        const CRecVariant& second, const CRecognizerImage& cell) const
{
    // The target gets the patterns of its own level instead of the caller's source, so anything it
    // looks up comes from the store it belongs to.
    return GetTarget(source).Compare(source.GetPatterns(level_), first, second, cell);
}

const CCommonDefaultDifPattern* CProxyComparator::FindDefaultDiffPattern(const IPatternsSourse& source) const
{
    return GetTarget(source).FindDefaultDiffPattern(source.GetPatterns(level_));
}

std::unique_ptr<IRecVariantsComparator> CProxyComparator::Clone() const
{
    return std::make_unique<CProxyComparator>(*this);
}

void CProxyComparator::Read(Vsk::CArchive& archive, int)
{
    archive.Require(archive.Read<PatternsLevel>() == level_);
    const int first = archive.Read<int32_t>();
    const int second = archive.Read<int32_t>();
    // The groups are held with the smaller first, so the file may name them in either order.
    // Nothing is assigned; a different pair is refused.
    archive.Require(std::pair<int, int>(std::minmax(first, second)) == groups_);
}

void CProxyComparator::Write(Vsk::CArchive& archive) const
{
    archive.Write<PatternsLevel>(level_);
    archive.Write<int32_t>(groups_.first);
    archive.Write<int32_t>(groups_.second);
}

const IRecVariantsComparator& CCompoundComparatorOld::GetPairComparator(int firstGroup, int secondGroup) const
{
    // The order of the groups does not matter, because each unordered pair has one comparator.
    const auto [row, column] = std::minmax(firstGroup, secondGroup);
    VSK_ASSERT(row >= 0 && column < groupCount_);
    // The table is a triangle stored row by row, with the diagonal. For 4 groups, row 0 takes
    // places 0 to 3 and row 1 starts at 4, so groups 3 and 1 give 1 * 4 - 1 + 3 = 6.
    return *comparators_[row * groupCount_ - row * (row + 1) / 2 + column];
}

CPairDecision CCompoundComparatorOld::Compare(const IPatternsSourse& source, const CRecVariant& first,
                                              const CRecVariant& second, const CRecognizerImage& cell) const
{
    const std::optional<int> firstGroup = source.FindGrapheme(first.grid);
    const std::optional<int> secondGroup = source.FindGrapheme(second.grid);
    // A grapheme outside the source has no group and so no place in the table.
    if (!firstGroup || !secondGroup)
        return { VariantsComparison::NoPattern };
    return GetPairComparator(*firstGroup, *secondGroup).Compare(source, first, second, cell);
}

std::unique_ptr<IRecVariantsComparator> CCompoundComparatorOld::Clone() const
{
    return std::make_unique<CCompoundComparatorOld>(*this);
}

void CCompoundComparatorOld::Read(Vsk::CArchive& archive, int)
{
    const int version = archive.Read<int32_t>();
    archive.Require(CCommonDefaultDifPattern::IsKnownVersion(version));
    for (std::shared_ptr<const IRecVariantsComparator>& comparator : comparators_) {
        // The comparators are const and may be shared with other holders. Each is therefore
        // cloned, the clone is filled, and only then does it take the old one's place here.
        std::unique_ptr<IRecVariantsComparator> loaded = comparator->Clone();
        loaded->Read(archive, version);
        comparator = std::move(loaded);
    }
}

// One version serves all comparators, and they follow in table order without a count. The reader
// must therefore already have the same number of groups.
void CCompoundComparatorOld::Write(Vsk::CArchive& archive) const
{
    archive.Write<int32_t>(CCommonDefaultDifPattern::Version);
    for (const std::shared_ptr<const IRecVariantsComparator>& comparator : comparators_)
        comparator->Write(archive);
}

} // namespace Kestrel
