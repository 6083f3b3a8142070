#include "Patterns/Cache/UserPatternsFormat.h"

#include "Patterns/Cache/Cache.h"

#include <Kestrel/Version.h>

#include <algorithm>
#include <cstdlib>

namespace Kestrel {

namespace {

constexpr std::uint32_t Magic = 0x43414348;
constexpr int MajorVersion = 7;
constexpr int LabelVersion = 0;
constexpr int PatternVersion = 0;

// The minor versions, each named for what came with it.
enum MinorVersion : std::uint32_t {
    SticksByCase = 1,
    ItalicBits,
    TextAlways,
    BannerAndLabelWords,
    Resolutions,
    WideGraphemes,
    UserFlag,
    SpareWord,
    ByteWeights,
    LabelArrays,
    Current = LabelArrays,
};

// Far more than a lifetime of reading gives, and little enough for the sums not to overflow.
constexpr int MaxConfirmations = 10'000'000;

struct CPatternHead {
    CCellMeasures cell;
    CCacheRasterLayout layout;
    int maxWeight = 0;

    template <class Visitor>
    void ForEachField(Visitor visit)
    {
        for (int* field : { &cell.width, &cell.height, &cell.baseLine, &layout.raster.width, &layout.raster.height,
                            &layout.raster.baseLine, &layout.borderX, &layout.borderY, &maxWeight })
            visit(*field);
    }
};

class CReader {
public:
    explicit CReader(Vsk::CArchive& archive) : archive_(archive) {}

    // Returns the number of patterns.
    int ReadHeader();
    CStoredPattern ReadRecord() { return version_ >= LabelArrays ? ReadCurrentRecord() : ReadOldRecord(); }
    std::optional<std::vector<int>> ReadResolutions();

private:
    Vsk::CArchive& archive_;
    std::uint32_t version_ = Current;

    int ReadWord() { return archive_.Read<std::int32_t>(); }
    bool ReadFlag() { return InRange<bool>(archive_.Read<std::uint8_t>(), false, true); }
    template <class T>
    T InRange(int value, T least, T greatest) const
    {
        archive_.Require(static_cast<int>(least) <= value && value <= static_cast<int>(greatest));
        return static_cast<T>(value);
    }
    ScriptPosition ToPosition(int value) const
    {
        return InRange(value, ScriptPosition::Normal, ScriptPosition::Superscript);
    }
    Unicode::SymbolCase ToCase(int value) const
    {
        return InRange(value, Unicode::SymbolCase::None, Unicode::SymbolCase::Title);
    }

    CStoredPattern ReadCurrentRecord();
    CCachePatternLabel ReadLabel();
    void ReadPercents(CCachePatternLabel& label);
    CStoredPattern ReadOldRecord();
    CCachePatternLabel ReadOldLabel();
    void CheckHead(const CPatternHead& head) const;
    CCachePattern ReadByteWeights(const CPatternHead& head);
    CCachePattern ReadRowSums(const CPatternHead& head);
};

int CReader::ReadHeader()
{
    archive_.Require(archive_.Read<std::uint32_t>() == Magic);
    const int majorVersion = ReadWord();
    archive_.ReadBytes(4);
    const int count = ReadWord();
    version_ = archive_.Read<std::uint32_t>();
    archive_.ReadBytes(12);
    archive_.Require(count >= 0);
    Vsk::Check(majorVersion == MajorVersion && version_ <= Current, Vsk::ERR_BAD_ARCHIVE_VERSION, archive_.Name());
    if (version_ >= BannerAndLabelWords)
        archive_.ReadString();
    return count;
}

CStoredPattern CReader::ReadCurrentRecord()
{
    CCachePatternLabels labels;
    for (int count = archive_.ReadCount(1); count > 0; --count)
        labels.push_back(ReadLabel());
    archive_.SerializeVersion(PatternVersion);
    CPatternHead head;
    head.ForEachField([this](int& field) { field = archive_.ReadSmallValue(); });
    CheckHead(head);
    return { std::move(labels), ReadByteWeights(head) };
}

CCachePatternLabel CReader::ReadLabel()
{
    Vsk::Check(archive_.ReadSmallValue() <= LabelVersion, Vsk::ERR_BAD_ARCHIVE_VERSION, archive_.Name());
    CCachePatternLabel label;
    label.grid = ReadWord();
    label.position = ToPosition(archive_.ReadSmallValue());
    label.text = archive_.ReadUnicodeString();
    label.isUser = ReadFlag();
    label.contextFlag = ReadFlag();
    label.contextCharacter = archive_.Read<char16_t>();
    label.style = LabelStyles::FromWord(static_cast<std::uint16_t>(archive_.ReadSmallValue()));
    label.weight = InRange(archive_.ReadSmallValue(), 1, MaxConfirmations);
    label.reliability = InRange(archive_.ReadSmallValue(), LabelReliability::Satisfactory, LabelReliability::Full);
    label.letterCase = ToCase(archive_.ReadSmallValue());
    ReadPercents(label);
    return label;
}

void CReader::ReadPercents(CCachePatternLabel& label)
{
    const int sum = ReadWord();
    label.percentCount = InRange(ReadWord(), 0, MaxConfirmations);
    label.percentSum = InRange(sum, 0, 100 * label.percentCount);
}

CStoredPattern CReader::ReadOldRecord()
{
    CCachePatternLabel label = ReadOldLabel();
    CPatternHead head;
    head.ForEachField([this](int& field) { field = ReadWord(); });
    const int reliabilityPercent = ReadWord();
    if (reliabilityPercent >= 90)
        label.reliability = reliabilityPercent >= 100 ? LabelReliability::Full : LabelReliability::Good;
    if (version_ >= WideGraphemes)
        ReadPercents(label);
    CheckHead(head);
    return { { label }, version_ >= ByteWeights ? ReadByteWeights(head) : ReadRowSums(head) };
}

CCachePatternLabel CReader::ReadOldLabel()
{
    CCachePatternLabel label;
    label.isUser = version_ < UserFlag || ReadFlag();
    label.grid = version_ >= WideGraphemes ? ReadWord() : archive_.Read<std::int16_t>();
    if (version_ >= TextAlways || label.grid != NoGrid)
        label.text = archive_.ReadUnicodeString();
    if (version_ >= SpareWord)
        ReadWord();
    if (version_ >= BannerAndLabelWords) {
        label.position = ToPosition(ReadWord());
        ReadWord();
        label.style = LabelStyles::FromWord(static_cast<std::uint16_t>(ReadWord()));
        label.letterCase = ToCase(ReadWord());
    } else {
        constexpr int NibbleMask = 0xF;
        constexpr int ItalicMask = 0x3000;
        const int packed = ReadWord();
        label.letterCase = ToCase(packed & NibbleMask);
        label.position = ToPosition(packed >> 4 & NibbleMask);
        label.style.Set(LabelStyle::Italic, version_ >= ItalicBits && (packed & ItalicMask) != 0);
    }
    if (version_ < SticksByCase && "l I"_grids.Has(label.grid)) {
        using enum Unicode::SymbolCase;
        label.grid = label.letterCase == Lower ? "l"_grid : label.letterCase == Upper ? "I"_grid : "|"_grid;
    }
    return label;
}

void CReader::CheckHead(const CPatternHead& head) const
{
    const auto& [cell, layout, maxWeight] = head;
    InRange(layout.raster.width, 1, InRange(cell.width, 1, MaxRLEImageSide));
    InRange(layout.raster.height, 1, InRange(cell.height, 1, MaxRLEImageSide));
    for (const int baseLine : { cell.baseLine, layout.raster.baseLine })
        InRange(baseLine, -MaxRLEImageSide, MaxRLEImageSide);
    for (const int positive : { layout.borderX, layout.borderY, maxWeight })
        InRange(positive, 1, MaxRLEImageSide);
    const CCacheRasterLayout fitted = layout.FitTo(cell);
    archive_.Require(std::max(fitted.GetWidth(), fitted.GetHeight()) <= CCachePattern::MaxSide);
}

CCachePattern CReader::ReadByteWeights(const CPatternHead& head)
{
    auto weights = archive_.ReadArray<std::int8_t>(std::int64_t{ head.layout.GetWidth() } * head.layout.GetHeight());
    archive_.Require(head.maxWeight <= CCachePattern::WeightLimit
                     && std::ranges::all_of(weights, [&](int weight) { return std::abs(weight) <= head.maxWeight; }));
    return { head.cell, head.layout, head.maxWeight, std::move(weights) };
}

CCachePattern CReader::ReadRowSums(const CPatternHead& head)
{
    int maxWeight = head.maxWeight;
    int divisor = 1;
    for (; maxWeight >= CCachePattern::WeightLimit; divisor *= 2)
        maxWeight = (maxWeight + 1) / 2;

    const int stride = head.layout.GetWidth() + 1;
    const auto sums = archive_.ReadArray<std::int16_t>(std::int64_t{ stride } * head.layout.GetHeight());
    std::vector<std::int8_t> weights;
    for (size_t entry = 0; entry < sums.size(); ++entry) {
        if (entry % stride != 0) {
            const int weight = InRange(sums[entry] - sums[entry - 1], -head.maxWeight, head.maxWeight);
            weights.push_back(static_cast<std::int8_t>(weight / divisor));
        }
    }
    return { head.cell, head.layout, maxWeight, std::move(weights) };
}

std::optional<std::vector<int>> CReader::ReadResolutions()
{
    if (version_ < Resolutions)
        return std::nullopt;
    std::vector<int> resolutions = archive_.ReadArray<std::int32_t>(ReadWord());
    archive_.Require(std::ranges::all_of(resolutions, [](int dpi) { return dpi > 0 || dpi == CCache::AnyResolution; }));
    return resolutions;
}

void WriteLabel(Vsk::CArchive& archive, const CCachePatternLabel& label)
{
    archive.WriteSmallValue(LabelVersion);
    // The id of a user grapheme holds only within one run, so its text must name it.
    const bool isUserGrid = IsUserGrid(label.grid);
    archive.Write<std::int32_t>(isUserGrid ? NoGrid : label.grid);
    archive.WriteSmallValue(static_cast<int>(label.position));
    const auto translations = isUserGrid && label.text.empty() ? GetGlobalTranslationTable().GetTranslations(label.grid)
                                                               : std::span<const CTranslation>();
    archive.WriteUnicodeString(translations.empty() ? label.text : translations.front().text);
    archive.Write<std::uint8_t>(label.isUser);
    archive.Write<std::uint8_t>(label.contextFlag);
    archive.Write<char16_t>(label.contextCharacter);
    archive.WriteSmallValue(label.style.ToWord());
    archive.WriteSmallValue(label.weight);
    archive.WriteSmallValue(static_cast<int>(label.reliability));
    archive.WriteSmallValue(static_cast<int>(label.letterCase));
    archive.Write<std::int32_t>(label.percentSum);
    archive.Write<std::int32_t>(label.percentCount);
}

void WriteRecord(Vsk::CArchive& archive, const CCacheEntry& entry)
{
    archive.Write<std::int32_t>(static_cast<int>(entry.labels.size()));
    for (const CCachePatternLabel& label : entry.labels)
        WriteLabel(archive, label);
    archive.SerializeVersion(PatternVersion);
    CPatternHead head{ entry.pattern.GetCell(), entry.pattern.GetLayout(), entry.pattern.GetMaxWeight() };
    head.ForEachField([&](int field) { archive.WriteSmallValue(field); });
    archive.WriteArray<std::int8_t>(entry.pattern.GetWeights());
}

} // namespace

CUserPatternsFile ReadUserPatterns(Vsk::CArchive& archive, bool keepsReadable)
{
    VSK_ASSERT(archive.IsLoading());
    CReader reader(archive);
    CUserPatternsFile file;
    try {
        for (int count = reader.ReadHeader(); count > 0; --count)
            file.patterns.push_back(reader.ReadRecord());
        file.resolutions = reader.ReadResolutions();
    } catch (const Vsk::CCheckException&) {
        if (!keepsReadable || file.patterns.empty())
            throw;
        file.isPartlyRead = true;
    }
    return file;
}

void WriteUserPatterns(Vsk::CArchive& archive, std::span<const CCacheEntry* const> entries,
                       std::span<const int> resolutions)
{
    VSK_ASSERT(archive.IsStoring());
    const std::uint32_t header[] = { Magic, MajorVersion, 0, static_cast<std::uint32_t>(entries.size()), Current, 0, 0,
                                     0 };
    archive.WriteArray<std::uint32_t>(header);
    archive.WriteString("\r\n\r\nUser patterns file. Do not edit!\r\n" + GetModuleProductName()
                        + " build version: " + FormatVersion(GetModuleProductVersion()) + ".\r\n");
    for (const CCacheEntry* entry : entries)
        WriteRecord(archive, *entry);
    archive.Write<std::int32_t>(static_cast<int>(resolutions.size()));
    archive.WriteArray<std::int32_t>(resolutions);
}

} // namespace Kestrel
