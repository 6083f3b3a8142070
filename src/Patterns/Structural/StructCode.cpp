#include "Patterns/Structural/StructCode.h"

#include "Patterns/Stores/StandardPatternsFile.h"

namespace Kestrel {

namespace {

constexpr std::uint32_t Magic = 0x50535651; // "QVSP"
constexpr int Version = 33;
constexpr std::string_view Banner =
    "\r\n\r\nStandard patterns file. Do not edit!\r\nCorvane Lumora build version 9.0.5.67\r\n\r\n";
constexpr std::uint32_t HasRecordsFlag = 1;
// Patterns, difference patterns and modules.
constexpr int RecordListCount = 3;

constexpr std::uint32_t GetFunctionSetId(ScriptFunctionSet set)
{
    return set == ScriptFunctionSet::General ? 0xB3A985CD : 0x78FF2838;
}

} // namespace

void CStructCode::Load(Vsk::CArchive& archive, const CPatList*)
{
    archive.Require(archive.Read<std::uint32_t>() == Magic);
    RequireVersion(archive, archive.ReadSmallValue() == Version);
    archive.ReadString();
    const auto functionSet = archive.Read<ScriptFunctionSet>();
    archive.Require(functionSet <= ScriptFunctionSet::Alternative);

    const auto assemblyId = archive.Read<std::uint32_t>();
    const int procedureCount = archive.ReadCount(1);
    Vsk::Check(procedureCount == 0, ERR_KS_STRUCTURAL_SCRIPTS, archive.Name());

    if ((archive.Read<std::uint32_t>() & HasRecordsFlag) != 0) {
        RequireVersion(archive, archive.Read<std::uint32_t>() == GetFunctionSetId(functionSet));
        // Any record would name a procedure that is not there.
        for (int list = 0; list < RecordListCount; ++list)
            archive.Require(archive.Read<std::int32_t>() == 0);
    }
    functionSet_ = functionSet;
    assemblyId_ = assemblyId;
}

void CStructCode::Save(Vsk::CArchive& archive) const
{
    archive.Write<std::uint32_t>(Magic);
    archive.WriteSmallValue(Version);
    archive.WriteString(Banner);
    archive.Write<ScriptFunctionSet>(functionSet_);
    archive.Write<std::uint32_t>(assemblyId_);
    archive.Write<std::int32_t>(0);
    archive.Write<std::uint32_t>(HasRecordsFlag);
    archive.Write<std::uint32_t>(GetFunctionSetId(functionSet_));
    for (int list = 0; list < RecordListCount; ++list)
        archive.Write<std::int32_t>(0);
}

std::unique_ptr<CPatterns> CStructCode::CreateSubset(const CPatList*) const
{
    VSK_FAIL();
}

} // namespace Kestrel
