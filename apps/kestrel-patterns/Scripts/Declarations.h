// What a set of scripts declares. It is read before any body is, so that the order of files and procedures is free.
#pragma once

#include "Script/Runtime/Types.h"
#include "Scripts/Tokens.h"

#include <optional>
#include <span>

namespace Kestrel::Qel {

struct CProcedureDeclaration {
    CToken name;
    Type result = TypeOf<Statement>;
    std::vector<Type> parameters;
    std::vector<CToken> parameterNames;
    // The opening brace. Null for the main procedure of a module that has none.
    const CToken* body = nullptr;
};

struct CConstantDeclaration {
    CToken name;
    const CToken* value = nullptr;
};

struct CModuleDeclaration {
    int number = 0;
    CToken name;
    std::vector<CToken> usedModules;
    std::vector<CConstantDeclaration> constants;
    // The main one first.
    std::vector<CProcedureDeclaration> procedures;
};

class CDeclarations {
public:
    // The files must outlive it.
    explicit CDeclarations(std::span<const CSourceFile> files);
    CDeclarations(const CDeclarations&) = delete;

    std::span<const CModuleDeclaration> GetModules() const { return modules_; }
    const CModuleDeclaration& GetModule(const CToken& name) const;

private:
    std::vector<std::vector<CToken>> tokens_;
    std::vector<CModuleDeclaration> modules_;

    void ReadModule(CTokenReader& reader);
};

std::optional<Type> FindValueType(std::string_view name);

} // namespace Kestrel::Qel
