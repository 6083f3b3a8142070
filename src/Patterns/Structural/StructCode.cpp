#include "Patterns/Structural/StructCode.h"

#include "Patterns/Stores/FileMaker.h"
#include "Patterns/Stores/StandardPatternsFile.h"
#include "Platform/Vsk/Strings.h"
#include "Script/Runtime/Assembly.h"
#include "Script/Runtime/NativeCode.h"

namespace Kestrel {

namespace {

constexpr std::uint32_t Magic = 0x50535651; // "QVSP"
constexpr int Version = 33;
constexpr std::uint32_t HasRecordsFlag = 1;
// Every record ends with the number of a module.
constexpr size_t MinRecordSize = sizeof(int32_t);

bool ReadFlag(Vsk::CArchive& archive)
{
    const auto flag = archive.Read<uint8_t>();
    archive.Require(flag <= 1);
    return flag != 0;
}

const Qel::CModule* ReadModule(Vsk::CArchive& archive, const Qel::CAssembly& assembly)
{
    const Qel::CModule* const module = assembly.GetModule(archive.Read<int32_t>());
    archive.Require(module != nullptr);
    return module;
}

void ReadRecords(Vsk::CArchive& archive, CStructCodeData& data)
{
    data.patterns.resize(archive.ReadCount(MinRecordSize));
    for (CStructPattern& pattern : data.patterns) {
        pattern = { CCompactPatId::Read(archive), ReadFlag(archive), ReadModule(archive, *data.assembly) };
        archive.Require(!pattern.module->IsDefined() || CStructPattern::CanRun(*pattern.module));
    }
    data.differenceCodes.resize(archive.ReadCount(MinRecordSize));
    for (CStructDiffPatternCode& code : data.differenceCodes) {
        code = { CCompactPatIdPair::Read(archive), ReadModule(archive, *data.assembly) };
        archive.Require(CStructDiffPatternCode::CanRun(*code.module));
    }
    data.modules.resize(archive.ReadCount(MinRecordSize));
    for (const Qel::CModule*& module : data.modules)
        module = ReadModule(archive, *data.assembly);
}

bool AreRecordsInOrder(const CStructCodeData& data)
{
    const auto& codes = data.differenceCodes;
    return std::ranges::is_sorted(data.patterns, {}, [](const CStructPattern& pattern) { return pattern.id.grid; })
           && std::ranges::adjacent_find(codes, std::greater_equal(), &CStructDiffPatternCode::pair) == codes.end();
}

} // namespace

CStructCode::CStructCode(std::string name)
    : CStructCode(std::move(name), { .assembly = Qel::CAssembly::Create(Qel::GetGeneralFunctionSet(), {}) })
{
}

CStructCode::CStructCode(std::string name, CStructCodeData data) : CPatterns(std::move(name)), data_(std::move(data))
{
    VSK_ASSERT(AreRecordsInOrder(data_));
    data_.assembly->SetName(Name());
    for (const CStructPattern& pattern : data_.patterns)
        index_.Append(pattern.id.grid);
}

const CStructPattern* CStructCode::FindPattern(const CPatId& id) const
{
    VSK_ASSERT(IsValidGrid(id.grid));
    const auto [first, end] = index_[id.grid];
    for (const CStructPattern& pattern : std::span(data_.patterns).subspan(first, end - first))
        if (pattern.id.ToPatId() == id)
            return &pattern;
    return nullptr;
}

const CStructDiffPatternCode* CStructCode::FindDiffPatternCode(const CCompactPatIdPair& pair) const
{
    const auto found = std::ranges::lower_bound(data_.differenceCodes, pair, {}, &CStructDiffPatternCode::pair);
    return found != data_.differenceCodes.end() && found->pair == pair ? &*found : nullptr;
}

void CStructCode::Load(Vsk::CArchive& archive, const CPatList*)
{
    archive.Require(archive.Read<std::uint32_t>() == Magic);
    RequireVersion(archive, archive.ReadSmallValue() == Version);
    archive.ReadString();
    const Qel::CFunctionSet& functions =
        ReadFlag(archive) ? Qel::GetAlternativeFunctionSet() : Qel::GetGeneralFunctionSet();

    CStructCodeData data{ .assembly = Qel::CAssembly::Load(archive, functions) };
    if ((archive.Read<std::uint32_t>() & HasRecordsFlag) != 0) {
        data.assembly->SetNativeCode(Qel::FindAssemblyNativeCode(data.assembly->GetId()));
        RequireVersion(archive, archive.Read<std::uint32_t>() == functions.GetId());
        ReadRecords(archive, data);
        archive.Require(AreRecordsInOrder(data));
    }
    *this = CStructCode(Name(), std::move(data));
}

void CStructCode::Save(Vsk::CArchive& archive) const
{
    const std::uint32_t functionSetId = GetAssembly().GetFunctionSet().GetId();
    archive.Write<std::uint32_t>(Magic);
    archive.WriteSmallValue(Version);
    archive.WriteString(Vsk::Format("\r\n\r\nStandard patterns file. Do not edit!\r\n%s build version %s\r\n\r\n",
                                    FileMaker.product, FileMaker.version));
    archive.Write<uint8_t>(functionSetId != Qel::CFunctionSet::GeneralId);
    GetAssembly().Save(archive);
    archive.Write<std::uint32_t>(HasRecordsFlag);
    archive.Write<std::uint32_t>(functionSetId);

    archive.Write<int32_t>(data_.patterns.size());
    for (const CStructPattern& pattern : data_.patterns) {
        pattern.id.Write(archive);
        archive.Write<uint8_t>(pattern.mayReject);
        archive.Write<int32_t>(pattern.module->GetNumber());
    }
    archive.Write<int32_t>(data_.differenceCodes.size());
    for (const CStructDiffPatternCode& code : data_.differenceCodes) {
        code.pair.Write(archive);
        archive.Write<int32_t>(code.module->GetNumber());
    }
    archive.Write<int32_t>(data_.modules.size());
    for (const Qel::CModule* module : data_.modules)
        archive.Write<int32_t>(module->GetNumber());
}

std::unique_ptr<CPatterns> CStructCode::CreateSubset(const CPatList*) const
{
    VSK_FAIL();
}

} // namespace Kestrel
