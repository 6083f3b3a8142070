/*
 * Reads the outline of all modules before any procedure body is parsed: names, types, parameters,
 * and where each constant and body begins. Bodies and constant values are only skipped over, so
 * that when they are parsed later, every declaration in every file is known. The constructor
 * tokenizes file by file, and checks the names of used modules at the end.
 */
#include "Scripts/Declarations.h"

#include <algorithm>

namespace Kestrel::Qel {

namespace {

constexpr std::string_view MainName = "main";

Type ReadType(CTokenReader& reader)
{
    const CToken& name = reader.Take();
    const std::optional<Type> type = FindValueType(name.text);
    if (!type)
        name.FailExpected("a type");
    return *type;
}

// Stops after the sign. Braces are skipped in pairs.
void SkipPast(CTokenReader& reader, std::string_view sign)
{
    // A new module also ends the search, so a missing brace or semicolon is reported there by
    // Expect and does not swallow the modules that follow.
    while (reader.Peek().kind != CToken::Kind::End && reader.Peek().text != sign && reader.Peek().text != "module")
        if (reader.Take().text == "{")
            SkipPast(reader, "}");
    reader.Expect(sign);
}

// The callback narrows what counts as a clash: constants and modules clash by name alone,
// procedures also by their parameters.
template <class Declarations, class IsAlike>
void RefuseSecond(const Declarations& known, const CToken& name, IsAlike isAlike)
{
    for (const auto& other : known)
        if (other.name.text == name.text && isAlike(other))
            name.Fail("expected a new name: '" + std::string(name.text) + "' is defined at " + other.name.file->name
                      + ':' + std::to_string(other.name.line));
}

constexpr auto Always = [](const auto&) { return true; };

void ReadConstant(CTokenReader& reader, CModuleDeclaration& module)
{
    const CToken& name = reader.ExpectName();
    RefuseSecond(module.constants, name, Always);
    reader.Expect("=");
    // Only the first token of the value is remembered; the rest is skipped up to the semicolon.
    module.constants.push_back({ name, &reader.Peek() });
    SkipPast(reader, ";");
}

void ReadProcedure(CTokenReader& reader, CModuleDeclaration& module)
{
    CProcedureDeclaration procedure;
    procedure.result = reader.TakeIf("void") ? TypeOf<Statement> : ReadType(reader);
    procedure.name = reader.ExpectName();
    reader.Expect("(");
    if (!reader.TakeIf(")")) {
        do {
            procedure.parameters.push_back(ReadType(reader));
            procedure.parameterNames.push_back(reader.ExpectName());
        } while (reader.TakeIf(","));
        reader.Expect(")");
    }
    // The opening brace is already taken here, so SkipPast stops at the brace that closes this
    // body, not at one nested in it.
    procedure.body = &reader.Expect("{");
    SkipPast(reader, "}");

    // Procedures may share a name if their parameter types differ; a different result alone is not
    // enough. A second main is refused whatever its parameters, because there is just one place
    // for it, at the front.
    const bool isMain = procedure.name.text == MainName;
    RefuseSecond(module.procedures, procedure.name, [&](const CProcedureDeclaration& other) {
        return isMain || other.parameters == procedure.parameters;
    });
    (isMain ? module.procedures.front() : module.procedures.emplace_back()) = std::move(procedure);
}

} // namespace

CDeclarations::CDeclarations(std::span<const CSourceFile> files)
{
    for (const CSourceFile& file : files) {
        // The tokens are stored in the object, since the declarations keep pointers to where
        // constants and bodies begin.
        CTokenReader reader(tokens_.emplace_back(Tokenize(file)).data());
        while (reader.Peek().kind != CToken::Kind::End)
            ReadModule(reader);
    }
    // Checked only after the last file, so a module may use one that is defined further down or in
    // a later file. The result is not needed, only the failure for an unknown name.
    for (const CModuleDeclaration& module : modules_)
        for (const CToken& used : module.usedModules)
            GetModule(used);
}

const CModuleDeclaration& CDeclarations::GetModule(const CToken& name) const
{
    for (const CModuleDeclaration& module : modules_)
        if (module.name.text == name.text)
            return module;
    name.FailExpected("the name of a module");
}

void CDeclarations::ReadModule(CTokenReader& reader)
{
    reader.Expect("module");
    // The number is the index that the module gets in modules_ when it is added at the end.
    CModuleDeclaration module{ .number = static_cast<int>(modules_.size()), .name = reader.ExpectName() };
    RefuseSecond(modules_, module.name, Always);
    reader.Expect(";");

    // Procedure 0 is reserved for main, wherever it stands in the module. Without a main it stays
    // empty, with no body.
    module.procedures.emplace_back();
    while (reader.Peek().kind != CToken::Kind::End && reader.Peek().text != "module") {
        if (reader.TakeIf("use")) {
            module.usedModules.push_back(reader.ExpectName());
            reader.Expect(";");
        } else if (reader.TakeIf("const")) {
            ReadConstant(reader, module);
        } else {
            ReadProcedure(reader, module);
        }
    }
    modules_.push_back(std::move(module));
}

// The search starts at 1, so the type numbered 0 is never found by its name.
std::optional<Type> FindValueType(std::string_view name)
{
    for (int number = 1; number < TypeCount; ++number)
        if (GetTypeName(static_cast<Type>(number)) == name)
            return static_cast<Type>(number);
    return std::nullopt;
}

} // namespace Kestrel::Qel
