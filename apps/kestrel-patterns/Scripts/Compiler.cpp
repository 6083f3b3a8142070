/*
 * Turns script files into an assembly, and on demand into C++ source. All declarations are read
 * first, then the procedures are parsed module by module and encoded, and the assembly is created
 * from the finished modules. The syntax trees are kept beside it, because the translation needs
 * both.
 */
#include "Scripts/Compiler.h"

#include "Platform/Vsk/Files.h"
#include "Script/Runtime/Verifier.h"
#include "Scripts/ProcedureParser.h"
#include "Scripts/Translator.h"

#include <Kestrel/Utf8.h>

namespace Kestrel::Qel {

namespace {

// The trees are indexed by module and then by procedure, in the same order as the modules given to
// the assembly.
struct CCompiled {
    std::shared_ptr<CAssembly> assembly;
    std::vector<std::vector<CProcedureTree>> trees;
};

CModuleCode CompileModule(const CScope& scope, std::vector<CProcedureTree>& trees)
{
    const CToken& name = scope.module.name;
    CModuleCode module{ Vsk::FromUtf8(name.text), Vsk::FromUtf8(name.file->name) };
    for (const CProcedureDeclaration& declared : scope.module.procedures) {
        // A procedure without a body, such as the place kept for a main that was not written, gets
        // an empty tree. It is encoded like the others, so that the numbers of the procedures
        // still match.
        const CProcedureTree& tree =
            trees.emplace_back(declared.body ? ParseProcedure(declared, scope) : CProcedureTree());
        module.procedures.push_back({ .name = Vsk::FromUtf8(declared.name.text),
                                      .result = declared.result,
                                      .parameters = declared.parameters,
                                      .variableNames = tree.variableNames });
        Encode(tree, module.procedures.back());
    }
    return module;
}

CCompiled Compile(std::span<const CSourceFile> files, const CFunctionSet& functions)
{
    const CDeclarations declarations(files);
    const CTreeBuilder builder(functions);
    CCompiled compiled;
    std::vector<CModuleCode> modules;
    for (const CModuleDeclaration& module : declarations.GetModules())
        modules.push_back(CompileModule({ builder, declarations, module }, compiled.trees.emplace_back()));
    try {
        compiled.assembly = CAssembly::Create(functions, std::move(modules));
    } catch (const CVerificationError& error) {
        // Callers thus have one type of exception to catch for mistakes in scripts.
        throw CCompileError(error.what());
    }
    return compiled;
}

} // namespace

std::vector<CSourceFile> ReadScripts(const std::filesystem::path& folder)
{
    std::vector<CSourceFile> files;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        const std::filesystem::path& path = entry.path();
        if (path.extension() == ".script") {
            // The bytes are copied, since the mapping ends with this pass of the loop.
            const Vsk::CMappedFile file(path);
            files.push_back({ path.filename(), { file.Bytes().begin(), file.Bytes().end() } });
        }
    }
    // A directory is listed in no particular order, and the order of the files decides the numbers
    // of the modules.
    std::ranges::sort(files, {}, &CSourceFile::name);
    return files;
}

std::shared_ptr<CAssembly> CompileScripts(std::span<const CSourceFile> files, const CFunctionSet& functions)
{
    return Compile(files, functions).assembly;
}

std::string TranslateScripts(std::span<const CSourceFile> files, std::string_view accessor)
{
    const CCompiled compiled = Compile(files, GetGeneralFunctionSet());
    return Translate(*compiled.assembly, compiled.trees, accessor);
}

} // namespace Kestrel::Qel
