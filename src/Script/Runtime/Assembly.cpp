/*
 * Builds, stores and looks up assemblies of compiled script modules. Create and Load meet in one
 * path: the id is calculated from the code, the modules are moved in, and the verifier runs before
 * anyone gets the assembly. Native code is attached later, and only if its id and procedure types
 * match; otherwise GetNativeProcedure gives null. The writing and reading functions mirror each
 * other field by field, so a change to one side needs the same change to the other.
 */
#include "Script/Runtime/Assembly.h"

#include "Platform/Vsk/Archive.h"
#include "Script/Runtime/NativeCode.h"
#include "Script/Runtime/Verifier.h"

#include <Kestrel/Utf8.h>

namespace Kestrel::Qel {

namespace {

constexpr int FormatVersion = 1;

// A list is a 32-bit count and its items.
template <class Items, class WriteItem>
void WriteList(Vsk::CArchive& archive, const Items& items, WriteItem write)
{
    archive.Write<std::int32_t>(static_cast<int>(items.size()));
    for (const auto& item : items)
        write(item);
}

template <class ReadItem>
auto ReadList(Vsk::CArchive& archive, ReadItem read)
{
    std::vector<decltype(read())> items;
    for (int count = archive.ReadCount(1); count > 0; --count)
        items.push_back(read());
    return items;
}

// All of a procedure that decides what it does.
void WriteCode(Vsk::CArchive& archive, const CProcedure& procedure)
{
    // CalculateId hashes these bytes too, so changing what is written here changes the id of every
    // assembly and leaves existing native code unmatched.
    archive.Write<Type>(procedure.result);
    WriteList(archive, procedure.parameters, [&](Type type) { archive.Write<Type>(type); });
    archive.Write<std::int32_t>(static_cast<int>(procedure.code.size()));
    archive.WriteBytes(procedure.code);
}

void WriteProcedure(Vsk::CArchive& archive, const CProcedure& procedure)
{
    archive.WriteUnicodeString(procedure.name);
    WriteCode(archive, procedure);
    WriteList(archive, procedure.variableNames, [&](const String& name) { archive.WriteUnicodeString(name); });
    WriteList(archive, procedure.lines, [&](CSourceLine line) {
        archive.WriteSmallValue(line.position);
        archive.WriteSmallValue(line.line);
    });
}

CProcedure ReadProcedure(Vsk::CArchive& archive)
{
    // Braces evaluate their items from left to right, so the position is read before the line, as
    // it was written.
    const auto readLine = [&] { return CSourceLine{ archive.ReadSmallValue(), archive.ReadSmallValue() }; };
    // The reads run in the order of the initializers, which is fixed by the order of the members.
    // Reordering the members of CProcedure would therefore break the format.
    return { .name = archive.ReadUnicodeString(),
             .result = archive.Read<Type>(),
             .parameters = archive.ReadArray<Type>(archive.Read<std::int32_t>()),
             .code = archive.ReadArray<std::uint8_t>(archive.Read<std::int32_t>()),
             .variableNames = ReadList(archive, [&] { return archive.ReadUnicodeString(); }),
             .lines = ReadList(archive, readLine) };
}

CModuleCode ReadModule(Vsk::CArchive& archive)
{
    return { .name = archive.ReadUnicodeString(),
             .sourceFile = archive.ReadUnicodeString(),
             .procedures = ReadList(
                 archive, [&] { return ReadProcedure(archive); }) };
}

// FNV-1a.
std::uint32_t CalculateId(std::span<const CModuleCode> modules)
{
    // Only results, parameters and code go into the hash. Renaming a procedure or shifting its
    // source lines leaves the id as it was.
    Vsk::CArchive code;
    for (const CModuleCode& module : modules)
        WriteList(code, module.procedures, [&](const CProcedure& procedure) { WriteCode(code, procedure); });
    std::uint32_t hash = 2166136261;
    for (const std::uint8_t byte : code.Bytes())
        hash = (hash ^ byte) * 16777619;
    return hash;
}

} // namespace

// The module refers back to its assembly for native code, so the assembly must outlive it and stay
// at the same address.
CModule::CModule(const CAssembly& assembly, int number, CModuleCode code)
    : assembly_(assembly), number_(number), code_(std::move(code))
{
}

bool CModule::IsDefined() const
{
    // The test for an empty list comes first, so that the main procedure is not looked up in a
    // module without procedures.
    return !code_.procedures.empty() && !code_.procedures[MainProcedure].code.empty();
}

const CProcedure& CModule::GetProcedure(int index) const
{
    VSK_ASSERT(0 <= index && index < GetProcedureCount());
    return code_.procedures[index];
}

// With duplicate names, the first procedure is found.
std::optional<int> CModule::FindProcedure(std::u16string_view name) const
{
    const auto found = std::ranges::find(code_.procedures, name, &CProcedure::name);
    if (found == code_.procedures.end())
        return std::nullopt;
    return static_cast<int>(found - code_.procedures.begin());
}

const void* CModule::GetNativeProcedure(int index) const
{
    const CAssemblyNativeCode* code = assembly_.GetNativeCode();
    // An index out of range gives null here, unlike in GetProcedure. The lookup by number_ relies
    // on SetNativeCode having checked that the native modules match in count and order.
    return code && 0 <= index && index < GetProcedureCount() ? code->modules[number_][index].body : nullptr;
}

int CModule::GetSourcePosition(int procedure, int position) const
{
    const std::vector<CSourceLine>& lines = GetProcedure(procedure).lines;
    const auto next =
        std::ranges::find_if(lines, [&](CSourceLine line) { return line.position >= std::max(position, 1); });
    return next == lines.begin() ? 0 : std::prev(next)->line;
}

// The result has the form file:line: module::procedure.
std::string CModule::GetLocationText(int procedure, int line) const
{
    return Vsk::ToUtf8(code_.sourceFile) + ':' + std::to_string(line) + ": "
           + Vsk::ToUtf8(code_.name + u"::" + GetProcedure(procedure).name);
}

std::shared_ptr<CAssembly> CAssembly::Create(const CFunctionSet& functions, std::vector<CModuleCode> modules)
{
    std::shared_ptr<CAssembly> assembly(new CAssembly(functions));
    // This must come before the loop, which moves the modules' contents away.
    assembly->id_ = CalculateId(modules);
    // The current size serves as the number, so modules are numbered from 0 in their order, and
    // number_ equals the index in modules_.
    for (CModuleCode& module : modules)
        assembly->modules_.emplace_back(*assembly, static_cast<int>(assembly->modules_.size()), std::move(module));
    VerifyAssembly(*assembly);
    return assembly;
}

std::shared_ptr<CAssembly> CAssembly::Load(Vsk::CArchive& archive, const CFunctionSet& functions)
{
    archive.SerializeVersion(FormatVersion);
    try {
        return Create(functions, ReadList(
                                     archive, [&] { return ReadModule(archive); }));
    } catch (const CVerificationError&) {
        // Code that fails verification is reported as a bad archive, so callers of Load see the
        // same kind of error as for other damaged data.
        Vsk::GenerateCheck(Vsk::ERR_BAD_ARCHIVE, archive.Name());
    }
}

void CAssembly::Save(Vsk::CArchive& archive) const
{
    archive.SerializeVersion(FormatVersion);
    WriteList(archive, modules_, [&](const CModule& module) {
        archive.WriteUnicodeString(module.code_.name);
        archive.WriteUnicodeString(module.code_.sourceFile);
        WriteList(archive, module.code_.procedures, [&](const CProcedure& item) { WriteProcedure(archive, item); });
    });
}

const CModule* CAssembly::GetModule(int number) const
{
    return 0 <= number && number < std::ssize(modules_) ? &modules_[number] : nullptr;
}

const CModule* CAssembly::FindModule(std::u16string_view name) const
{
    const auto found = std::ranges::find(modules_, name, &CModule::GetName);
    return found != modules_.end() ? &*found : nullptr;
}

void CAssembly::SetNativeCode(const CAssemblyNativeCode* code)
{
    // A file can be made to have any id, and native code must never get arguments of other types than its own.
    const auto isSameProcedure = [](const CProcedure& procedure, const CNativeProcedure& native) {
        return procedure.result == native.result && std::ranges::equal(procedure.parameters, native.parameters);
    };
    const auto isSameModule = [&](const CModule& module, std::span<const CNativeProcedure> native) {
        return std::ranges::equal(module.code_.procedures, native, isSameProcedure);
    };
    // The null test guards the rest, and the id is compared before the longer walk over all types.
    // Lists of different lengths are unequal, so a missing or extra procedure also fails.
    const bool fits = code && code->assemblyId == id_ && std::ranges::equal(modules_, code->modules, isSameModule);
    // Code that does not fit also removes what was set before. Only the pointer is kept, so the
    // native code must outlive its use here.
    nativeCode_ = fits ? code : nullptr;
}

} // namespace Kestrel::Qel
