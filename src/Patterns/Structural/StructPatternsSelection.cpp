#include "Patterns/Structural/StructPatternsSelection.h"

#include "Patterns/Stores/PatternsManager.h"
#include "Patterns/Stores/StandardPatternsFile.h"

namespace Kestrel {

namespace {

constexpr std::uint32_t Magic = 0x745FD864;
constexpr std::uint16_t Version = 29;

} // namespace

CStructPatternsSelection::CStructPatternsSelection(std::string name)
    : CPatterns(std::move(name)), code_(std::make_shared<CStructCode>(Name()))
{
}

void CStructPatternsSelection::Initialize(CPatternsManager& manager, const CPatList*)
{
    code_ = manager.Share<CStructCode>(Name());
}

void CStructPatternsSelection::Load(Vsk::CArchive& archive, const CPatList*)
{
    archive.Require(archive.Read<std::uint32_t>() == Magic);
    RequireVersion(archive, archive.Read<std::uint16_t>() == Version);
    RequireVersion(archive, archive.Read<std::uint32_t>() == code_->GetAssemblyId());
    // Each difference pattern would need a procedure of the code.
    archive.Require(archive.Read<std::int32_t>() == 0);
}

void CStructPatternsSelection::Save(Vsk::CArchive& archive) const
{
    archive.Write<std::uint32_t>(Magic);
    archive.Write<std::uint16_t>(Version);
    archive.Write<std::uint32_t>(code_->GetAssemblyId());
    archive.Write<std::int32_t>(0);
}

std::unique_ptr<CPatterns> CStructPatternsSelection::CreateSubset(const CPatList*) const
{
    return std::make_unique<CStructPatternsSelection>(*this);
}

} // namespace Kestrel
