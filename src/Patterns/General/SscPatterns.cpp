#include "Patterns/General/SscPatterns.h"

#include "Images/Cell/ImageInspectors.h"
#include "Patterns/Stores/StandardPatternsFile.h"

namespace Kestrel {
namespace {

constexpr int HeaderVersion = 1;
constexpr int HeaderWords = 8;
enum Format { OldestFormat = 1, RasterFirst, CurrentFormat };

} // namespace

CSscPatterns::CSscPatterns(const std::string& name)
    : CGeneralPatterns(name, PatternsLevel::Simple, std::string(GetPatternsKindName(Kind)) + name)
{
    SetComparator({ 1, CComparatorWithGeneralPatterns(PatternsLevel::Simple, OmnifontImageInspector()) });
}

void CSscPatterns::Load(Vsk::CArchive& archive, const CPatList* filter)
{
    RequireVersion(archive, archive.Read<int32_t>() == HeaderVersion);
    const std::vector<int32_t> header = archive.ReadArray<int32_t>(HeaderWords);
    const int format = header[1];
    RequireVersion(archive, header[0] == HeaderVersion && format >= OldestFormat && format <= CurrentFormat);

    CSscPatterns loaded = *this;
    if (format == RasterFirst) {
        constexpr size_t UnusedEntrySize = 36;
        loaded.Raster().Load(archive, filter);
        loaded.LoadBody(archive, filter);
        SkipCountedRecords(archive, UnusedEntrySize);
    } else {
        loaded.LoadBody(archive, filter);
        loaded.Raster().Load(archive, filter);
    }
    *this = std::move(loaded);
}

void CSscPatterns::Save(Vsk::CArchive& archive) const
{
    archive.Write<int32_t>(HeaderVersion);
    WriteHeader(archive, HeaderWords, { HeaderVersion, CurrentFormat });
    SaveBody(archive);
    Raster().Save(archive);
    WriteBanner(archive, "Simple script patterns file", "Do not edit! Go beyond!");
}

std::unique_ptr<CPatterns> CSscPatterns::CreateSubset(const CPatList* filter) const
{
    return CopyAndKeep(*this, filter);
}

std::unique_ptr<CPatterns> CArabicPatterns::CreateSubset(const CPatList* filter) const
{
    return CopyAndKeep(*this, filter);
}

} // namespace Kestrel
