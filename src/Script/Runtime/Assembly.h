// A compiled script program: modules of procedures. An assembly is verified when it is made, and is then only read,
// so several threads may run it at once.
#pragma once

#include "Script/Runtime/FunctionSet.h"

#include <algorithm>
#include <memory>
#include <optional>

namespace Vsk {
class CArchive;
}

namespace Kestrel::Qel {

class CAssembly;
struct CAssemblyNativeCode;

struct CSourceLine {
    // The first byte of code that the line accounts for.
    int position = 0;
    int line = 0;
};

struct CProcedure {
    String name;
    // Statement for none.
    Type result = TypeOf<Statement>;
    std::vector<Type> parameters;
    std::vector<std::uint8_t> code;
    // For messages only. The variables are in the order of the stack, the lines in that of the code.
    std::vector<String> variableNames;
    std::vector<CSourceLine> lines;

    template <class Result, class... Parameters>
    bool HasSignature() const
    {
        return result == TypeOf<Result> && std::ranges::equal(parameters, OperandTypes<Parameters...>);
    }
};

// A module as the compiler makes it and a file holds it.
struct CModuleCode {
    String name;
    String sourceFile;
    // The first is the main one, which has no code in a module that only serves others.
    std::vector<CProcedure> procedures;
};

class CModule {
public:
    static constexpr int MainProcedure = 0;

    CModule(const CAssembly& assembly, int number, CModuleCode code);

    const CAssembly& GetAssembly() const { return assembly_; }
    int GetNumber() const { return number_; }
    const String& GetName() const { return code_.name; }
    // Whether there is a main procedure to run.
    bool IsDefined() const;

    int GetProcedureCount() const { return static_cast<int>(code_.procedures.size()); }
    const CProcedure& GetProcedure(int index) const;
    std::optional<int> FindProcedure(std::u16string_view name) const;
    // Points to the procedure's precompiled CFunction::Body. Null when it is interpreted.
    const void* GetNativeProcedure(int index) const;

    // The source line of the code that was read last before the position, or 0.
    int GetSourcePosition(int procedure, int position) const;
    // "file:line: module::procedure"
    std::string GetLocationText(int procedure, int line) const;

private:
    friend class CAssembly;

    const CAssembly& assembly_;
    int number_;
    CModuleCode code_;
};

class CAssembly : public std::enable_shared_from_this<CAssembly> {
public:
    // Code that does not verify throws CVerificationError.
    static std::shared_ptr<CAssembly> Create(const CFunctionSet& functions, std::vector<CModuleCode> modules);
    // Reads the assembly's block. One that is damaged or does not verify is ERR_BAD_ARCHIVE.
    static std::shared_ptr<CAssembly> Load(Vsk::CArchive& archive, const CFunctionSet& functions);
    void Save(Vsk::CArchive& archive) const;

    CAssembly(const CAssembly&) = delete;
    CAssembly& operator=(const CAssembly&) = delete;

    const std::string& GetName() const { return name_; }
    void SetName(std::string name) { name_ = std::move(name); }
    // Follows from the byte code and the signatures; names, comments and line numbers do not count.
    std::uint32_t GetId() const { return id_; }
    const CFunctionSet& GetFunctionSet() const { return functions_; }

    std::span<const CModule> GetModules() const { return modules_; }
    // Both answer null when there is none.
    const CModule* GetModule(int number) const;
    const CModule* FindModule(std::u16string_view name) const;

    // With null, or with code that was made from another assembly, every procedure is interpreted.
    void SetNativeCode(const CAssemblyNativeCode* code);
    const CAssemblyNativeCode* GetNativeCode() const { return nativeCode_; }

private:
    explicit CAssembly(const CFunctionSet& functions) : functions_(functions) {}

    const CFunctionSet& functions_;
    std::string name_;
    std::uint32_t id_ = 0;
    std::vector<CModule> modules_;
    const CAssemblyNativeCode* nativeCode_ = nullptr;
};

} // namespace Kestrel::Qel
