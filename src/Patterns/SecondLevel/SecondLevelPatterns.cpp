/*
 * Holds the trained rules that decide between two variants, and the curves that turn a
 * classifier's percent into a quality comparable across recognizers. A comparison first puts the
 * pair in the order of graphemes, then tries the special pairs if asked, the pattern of the very
 * pair, the default pattern for the two recognition systems, and last the frequency of syllables.
 * The system of a variant is derived from its flags, and both curves and default patterns fall
 * back on parent systems when they have nothing for it. Loading replaces all the trained data at
 * once, while the patterns of parts are shared from the manager separately.
 */
#include "Patterns/SecondLevel/SecondLevelPatterns.h"

#include "Graphemes/Cjk/SymbolFrequency.h"
#include "Images/Cell/ImageInspectors.h"
#include "Patterns/General/SscPatterns.h"
#include "Patterns/Stores/PatternsManager.h"
#include "Patterns/Stores/StandardPatternsFile.h"

namespace Kestrel {
namespace {

// Load compares these by order, so a new version goes at the end, and both the upper limit in Load
// and the number in Save must follow it.
enum FileVersion { OldestVersion = 1, WithCurves, WithTaggedDefaults, WithSpecialPairs };
constexpr int DefaultPatternsVersion = 2;
// The form in which the oldest files have their default patterns.
constexpr int UntaggedPatternVersion = 2;
constexpr int CurvesVersion = 1;

// Default patterns are stored under the ordered pair, so one entry serves both orders of the
// variants.
CRecognitionSystemRange Order(RecognitionSystem first, RecognitionSystem second)
{
    return { std::min(first, second), std::max(first, second) };
}

CPatId GetPatternKey(const CRecVariant& variant)
{
    // Without a flag that says the kind is meaningful, 0 is used, so that whatever the field holds
    // cannot pick a wrong pattern.
    return CPatId(variant.grid, CPatId::NoNumber, variant.flags.HasAny(KindCarryingFlags) ? variant.kind : 0);
}

bool IsSoundCurve(std::span<const CCurvePoint> curve)
{
    // Points may share an x but not go back. The y must fit int8_t because CalculateEstimates
    // narrows the interpolated quality to that type.
    return curve.size() >= 2 && std::ranges::is_sorted(curve, {}, &CCurvePoint::x)
           && std::ranges::all_of(
               curve,
               [](CCurvePoint point) { return std::in_range<int16_t>(point.x) && std::in_range<int8_t>(point.y); });
}

void ReadCurves(Vsk::CArchive& archive, CSecondLevelData& data)
{
    archive.SerializeVersion(CurvesVersion);
    // Drops the built-in curve, so the file has to bring its own for AnySystem. That one is
    // required below because the search in CalculateEstimates ends there.
    data.curves.clear();
    for (int count = archive.ReadCount(1); count > 0; --count) {
        const auto system = archive.Read<RecognitionSystem>();
        data.curves[system] = ReadCurvePoints(archive);
        archive.Require(system <= RecognitionSystem::Euro && IsSoundCurve(data.curves[system]));
    }
    archive.Require(data.curves.contains(RecognitionSystem::AnySystem));
}

} // namespace

RecognitionSystem GetRecognitionSystem(const CRecVariant& variant)
{
    using enum VariantFlag;
    // The order of the tests matters, as a variant may carry flags of several classifiers. One
    // with SimpleScript, CjkFont and Omnifont is SimpleCjk, but adding Cjk makes it
    // TypographicCjk.
    const bool isFont = variant.flags.HasAny({ CjkFont, CjkFontRaster });
    if (variant.flags.HasAny({ Cjk, GeneralRaster }))
        return RecognitionSystem::TypographicCjk;
    if (variant.flags.HasAny({ SimpleScript, SimpleScriptRaster }))
        return isFont ? RecognitionSystem::SimpleCjk : RecognitionSystem::EuroInCjk;
    if (isFont)
        return RecognitionSystem::FontCjk;
    return variant.flags.HasAny({ Omnifont, Raster, Contour }) ? RecognitionSystem::Euro : RecognitionSystem::AnySystem;
}

const CCommonDefaultDifPattern* CCompoundDefaultComparator::Find(CRecognitionSystemRange systems) const
{
    // An exact match wins. Otherwise one end at a time is replaced by its parent and the search
    // repeats, down to the end of both chains.
    if (const auto found = patterns_.find({ systems.first, systems.last }); found != patterns_.end())
        return &found->second;
    std::vector<std::pair<RecognitionSystem, RecognitionSystem>> wider;
    if (const auto parent = GetParentSystem(systems.first))
        wider.emplace_back(std::minmax(*parent, systems.last));
    if (const auto parent = GetParentSystem(systems.last))
        wider.emplace_back(std::minmax(systems.first, *parent));
    // Sorting makes the choice independent of which end was widened first. The search goes depth
    // first: everything above the lower pair is tried before the other pair, even if the latter
    // would match sooner.
    std::ranges::sort(wider);
    for (const auto& [first, last] : wider)
        if (const CCommonDefaultDifPattern* pattern = Find({ first, last }))
            return pattern;
    return nullptr;
}

void CCompoundDefaultComparator::Set(CRecognitionSystemRange systems, CCommonDefaultDifPattern pattern)
{
    VSK_ASSERT(systems.IsValid());
    // A second pattern for the same systems replaces the first, also when a file repeats them.
    patterns_[{ systems.first, systems.last }] = std::move(pattern);
}

CCompoundDefaultComparator CCompoundDefaultComparator::ReadPatterns(Vsk::CArchive& archive, int patternVersion)
{
    CCompoundDefaultComparator comparator;
    for (int count = archive.ReadCount(1); count > 0; --count) {
        const CRecognitionSystemRange systems = CRecognitionSystemRange::Read(archive);
        comparator.Set(systems, CCommonDefaultDifPattern::Read(archive, patternVersion));
    }
    return comparator;
}

CCompoundDefaultComparator CCompoundDefaultComparator::Read(Vsk::CArchive& archive)
{
    archive.SerializeVersion(DefaultPatternsVersion);
    return ReadPatterns(archive, CCommonDefaultDifPattern::Version);
}

CCompoundDefaultComparator CCompoundDefaultComparator::ReadOld(Vsk::CArchive& archive)
{
    // This form has no version of its own in front: the count comes at once, so the caller must
    // know from the file's version which reader to use.
    return ReadPatterns(archive, UntaggedPatternVersion);
}

void CCompoundDefaultComparator::Write(Vsk::CArchive& archive) const
{
    archive.SerializeVersion(DefaultPatternsVersion);
    archive.Write<int32_t>(static_cast<int>(patterns_.size()));
    for (const auto& [systems, pattern] : patterns_) {
        CRecognitionSystemRange{ systems.first, systems.second }.Write(archive);
        pattern.Write(archive);
    }
}

CGridSet CSecondLevelPatterns::GetGraphemes() const
{
    // Covers only graphemes with a pair pattern. Others can still be decided by the default
    // patterns or by frequency.
    CGridSet graphemes;
    for (const CPatIdPair& pair : data_.pairPatterns.GetPairs())
        graphemes |= { pair.first.grid, pair.second.grid };
    return graphemes;
}

void CSecondLevelPatterns::Initialize(CPatternsManager& manager, const CPatList*)
{
    // Where this is skipped the pointer stays null, and the D-features that compare parts then
    // give their default values.
    if (!IsPartPatternsData(PatternsKind::Ssc, Name()))
        partPatterns_ = manager.Share<CSscPatterns>(PartPatternsName);
}

void CSecondLevelPatterns::Load(Vsk::CArchive& archive, const CPatList* filter)
{
    const int version = archive.Read<int32_t>();
    archive.Require(version >= OldestVersion && version <= WithSpecialPairs);
    // Everything is read into a local object, so a read that throws midway leaves the present data
    // intact. It starts with the built-in curve, which files older than WithCurves keep. A file of
    // version 2 thus has untagged defaults and curves, but no special pairs.
    CSecondLevelData data;
    data.pairPatterns = CCommonDifPatterns::Read(archive, CCommonDifPatterns::Version, filter);
    data.defaultPatterns = version >= WithTaggedDefaults ? CCompoundDefaultComparator::Read(archive)
                                                         : CCompoundDefaultComparator::ReadOld(archive);
    if (version >= WithCurves)
        ReadCurves(archive, data);
    if (version >= WithSpecialPairs)
        data.specialPairs.Read(archive);
    data_ = std::move(data);
}

void CSecondLevelPatterns::Save(Vsk::CArchive& archive) const
{
    // Writes only the newest form, in the very order in which Load reads it. The banner comes
    // last, after all that Load consumes.
    archive.Write<int32_t>(WithSpecialPairs);
    data_.pairPatterns.Write(archive);
    data_.defaultPatterns.Write(archive);
    archive.SerializeVersion(CurvesVersion);
    archive.Write<int32_t>(static_cast<int>(data_.curves.size()));
    for (const auto& [system, curve] : data_.curves) {
        archive.Write<RecognitionSystem>(system);
        WriteCurvePoints(archive, curve);
    }
    data_.specialPairs.Write(archive);
    WriteBanner(archive, "Second level patterns file");
}

std::unique_ptr<CPatterns> CSecondLevelPatterns::CreateSubset(const CPatList* filter) const
{
    return CopyAndKeep(*this, filter);
}

void CSecondLevelPatterns::CalculateEstimates(std::span<CRecVariant> variants) const
{
    for (CRecVariant& variant : variants) {
        if (!variant.flags.HasAny(PercentCarryingFlags))
            continue;
        RecognitionSystem system = GetRecognitionSystem(variant);
        // Climbs to the nearest system that has a curve. The data must have one for AnySystem, or
        // value() throws once the parents run out.
        while (!data_.curves.contains(system))
            system = GetParentSystem(system).value();
        // The raw percent is kept beside the estimate. On the built-in curve, which falls from 55
        // at 0 to 0 at 100, a percent of 40 gives a quality of 33.
        variant.firstLevelPercent = static_cast<uint8_t>(variant.percent);
        variant.secondLevelQuality =
            static_cast<int8_t>(InterpolatePiecewiseLinear(variant.percent, data_.curves.at(system)));
    }
}

CPairDecision CSecondLevelPatterns::ComparePair(const CRecVariant& first, const CRecVariant& second,
                                                const CRecognizerImage& cell, SpecialPairs specialPairs) const
{
    // Rules are applied with the lower grapheme first, and the margin is negated for a caller who
    // asked the other way round. A margin of 0 stays 0, so a tie goes to whichever variant the
    // caller named first.
    if (first.grid > second.grid) {
        const auto [code, margin] = ComparePair(second, first, cell, specialPairs);
        return { code, -margin };
    }
    if (specialPairs == SpecialPairs::Consult) {
        // The margin is the bare sign here, not a measure of how clear the decision is. Any other
        // strength falls through to the patterns.
        const auto [strength, sign] = data_.specialPairs.Compare(first, second);
        if (strength == SpecialPairVerdict::ByGeometry)
            return { VariantsComparison::SpecialPair, sign };
        if (strength == SpecialPairVerdict::Fixed)
            return { VariantsComparison::Preference, sign };
    }
    return CompareOrderedPair(first, second, cell);
}

CPairDecision CSecondLevelPatterns::CompareOrderedPair(const CRecVariant& first, const CRecVariant& second,
                                                       const CRecognizerImage& cell) const
{
    const CRecognitionSystemRange systems = Order(GetRecognitionSystem(first), GetRecognitionSystem(second));
    const CPatIdPair keys = OrderPatIds(GetPatternKey(first), GetPatternKey(second));
    // Equal keys leave nothing for a pair pattern to tell apart, and if either variant is rotated
    // the pair goes straight to the default pattern.
    if (keys.first != keys.second && !(first.flags | second.flags).Has(VariantFlag::Rotated)) {
        if (const CCommonDifPattern* pattern = data_.pairPatterns.Find(keys); pattern && pattern->CanDecide()) {
            // The features must be measured on the kind of image that suits the two systems, hence
            // the choice of inspector by their range.
            const IImageInspector& inspector = systems.UsesCjkImage() ? CjkImageInspector() : OmnifontImageInspector();
            return { VariantsComparison::DifPattern,
                     pattern->Compare(first, second, { cell, inspector, GetPartPatterns() }) };
        }
    }
    if (const CCommonDefaultDifPattern* pattern = data_.defaultPatterns.Find(systems))
        return { VariantsComparison::DefaultDifPattern, pattern->Compare(first, second) };

    // The commoner of two syllables is granted some percents.
    const int lead = PenaltyForKoreanPair(second.grid, first.grid);
    if (lead == 0)
        return { VariantsComparison::NoPattern };
    // Lower percents are better, so a positive margin favours the first. With 80 against 74 and a
    // lead of 4 it is 74 - 80 + 8 = 2, and the first wins in spite of its worse percent. If either
    // lacks a percent, the 0 still counts as decided and keeps the order.
    const bool havePercents = first.flags.HasAny(PercentCarryingFlags) && second.flags.HasAny(PercentCarryingFlags);
    return { VariantsComparison::Preference, havePercents ? second.percent - first.percent + 2 * lead : 0 };
}

} // namespace Kestrel
