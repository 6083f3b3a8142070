#include "Cjk/Stores/CjkPatterns.h"

#include "Images/Cell/ImageInspectors.h"
#include "Patterns/Stores/PatternsManager.h"
#include "Patterns/Stores/StandardPatternsFile.h"

namespace Kestrel {
namespace {

constexpr int Magic = -12345;
// The two between the last ones had zero levels of a form that is no longer known.
enum Layout { OldestLayout = 5, WithoutZeroLevels, CurrentLayout = 9 };
constexpr int OldestHeaderWords = 24;
constexpr int HeaderWords = 11;
enum Format { OldestFormat = 8, CurrentFormat = 10 };
constexpr int FontFileVersion = 1;

struct CHeader {
    int layout;
    int format;
};

CHeader ReadHeader(Vsk::CArchive& archive)
{
    RequireVersion(archive, archive.Read<int32_t>() == Magic);
    const int layout = archive.Read<int32_t>();
    RequireVersion(archive, layout == OldestLayout || layout == WithoutZeroLevels || layout == CurrentLayout);
    const std::vector<int32_t> words =
        archive.ReadArray<int32_t>(layout == OldestLayout ? OldestHeaderWords : HeaderWords);
    RequireVersion(archive, words[0] == layout && words[1] >= OldestFormat && words[1] <= CurrentFormat);
    RequireVersion(archive, layout == OldestLayout
                                || (CCommonDifPatterns::IsKnownVersion(words[2])
                                    && CCommonDefaultDifPattern::IsKnownVersion(words[3])));
    return { layout, words[1] };
}

// Older formats have limits of size and place for each grapheme, in pages of 256.
void SkipGeometryRanges(Vsk::CArchive& archive)
{
    constexpr size_t RangesSize = 8 * sizeof(int32_t);
    constexpr int PageMaskWords = 8;
    const auto countBits = [&](int wordCount) {
        size_t count = 0;
        for (const uint32_t word : archive.ReadArray<uint32_t>(wordCount))
            count += std::popcount(word);
        return count;
    };
    archive.ReadBytes(RangesSize + sizeof(uint32_t));
    for (size_t pages = countBits(archive.Read<int32_t>()); pages > 0; --pages)
        archive.ReadBytes(countBits(PageMaskWords) * RangesSize);
}

} // namespace

CCjkFastRasterOptions CCjkFastRasterOptions::Read(Vsk::CArchive& archive)
{
    const CCjkFastRasterOptions options{ archive.Read<int32_t>(), archive.Read<int32_t>(), archive.Read<int32_t>() };
    archive.Require(
        std::ranges::is_sorted(std::array{ 0, options.refineLimit, options.acceptLimit, options.markLimit }));
    return options;
}

void CCjkFastRasterOptions::Write(Vsk::CArchive& archive) const
{
    archive.WriteArray<int32_t>({ { acceptLimit, refineLimit, markLimit } });
}

CCjkPatterns::CCjkPatterns(const std::string& name, PatternsLevel level)
    : CGeneralPatterns(name, level, name + ".Cjk"),
      zeroLevels_(ZeroLevelCount, name + ".Cjk"),
      rasterNeighbours_(name + ".RasterToCjk"),
      ownNeighbours_(name + ".Self")
{
    VSK_ASSERT(level == PatternsLevel::Cjk || level == PatternsLevel::Font);
    SetComparator({ 1, CComparatorWithGeneralPatterns(level, CjkImageInspector()) });
}

void CCjkPatterns::Load(Vsk::CArchive& archive, const CPatList* filter)
{
    CCjkPatterns loaded = *this;
    loaded.Read(archive, filter);
    *this = std::move(loaded);
}

void CCjkPatterns::Read(Vsk::CArchive& archive, const CPatList* filter)
{
    const auto [layout, format] = ReadHeader(archive);
    LoadBody(archive, filter);
    Raster().Load(archive, filter);
    rasterNeighbours_.Load(archive, filter);
    options_ = CCjkFastRasterOptions::Read(archive);
    archive.Require(DoOptionsFit());
    if (format < CurrentFormat)
        SkipGeometryRanges(archive);
    if (layout == CurrentLayout) {
        zeroLevels_.Read(archive);
        ownNeighbours_.Load(archive, nullptr);
    }
    BuildVoteTables();
}

void CCjkPatterns::Save(Vsk::CArchive& archive) const
{
    Write(archive);
    WriteStandardBanner(archive);
}

void CCjkPatterns::Write(Vsk::CArchive& archive) const
{
    archive.WriteArray<int32_t>({ { Magic, CurrentLayout } });
    WriteHeader(archive, HeaderWords,
                { CurrentLayout, CurrentFormat, CCommonDifPatterns::Version, CCommonDefaultDifPattern::Version });
    SaveBody(archive);
    Raster().Save(archive);
    rasterNeighbours_.Write(archive);
    options_.Write(archive);
    zeroLevels_.Write(archive);
    ownNeighbours_.Write(archive);
}

std::unique_ptr<CPatterns> CCjkPatterns::CreateSubset(const CPatList* filter) const
{
    return CopyAndKeep(*this, filter);
}

void CCjkPatterns::Keep(const CPatList* filter)
{
    CGeneralPatterns::Keep(filter);
    rasterNeighbours_.Keep(filter);
    ownNeighbours_.Keep(filter);
    BuildVoteTables();
}

void CCjkPatterns::SetSearchAids(CZeroLevelArray zeroLevels, CPatternsNeighbours rasterNeighbours,
                                 const CCjkFastRasterOptions& options)
{
    zeroLevels_ = std::move(zeroLevels);
    rasterNeighbours_ = std::move(rasterNeighbours);
    options_ = options;
    VSK_ASSERT(zeroLevels_.size() == ZeroLevelCount && DoOptionsFit());
    BuildVoteTables();
}

bool CCjkPatterns::DoOptionsFit() const
{
    return std::ranges::is_sorted(std::array{ 1, options_.refineLimit, options_.acceptLimit, options_.markLimit,
                                              Raster().Shape().distanceLimit });
}

void CCjkPatterns::BuildVoteTables()
{
    for (CZeroLevel& level : zeroLevels_)
        level.BuildVoteTable(*Universal().holder.Patterns().Encoding());
}

void CCjkFontPatterns::Initialize(CPatternsManager& manager, const CPatList* filter)
{
    // The font levels of all collections share one.
    inner_.SetSecondLevel(manager.Share<CSecondLevelPatterns>("Normal", filter));
}

void CCjkFontPatterns::Load(Vsk::CArchive& archive, const CPatList* filter)
{
    archive.Read<int32_t>(); // the inner store checks its own version
    inner_.Load(archive, filter);
}

void CCjkFontPatterns::Save(Vsk::CArchive& archive) const
{
    archive.Write<int32_t>(FontFileVersion);
    inner_.Write(archive);
    WriteBanner(archive, "Cjk font patterns file", "Do not edit, do not despair, just believe!");
}

std::unique_ptr<CPatterns> CCjkFontPatterns::CreateSubset(const CPatList* filter) const
{
    return CopyAndKeep(*this, filter);
}

} // namespace Kestrel
