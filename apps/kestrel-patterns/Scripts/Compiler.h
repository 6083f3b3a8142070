// Compiles the language of docs/scripts.md to byte code.
#pragma once

#include "Script/Runtime/Assembly.h"
#include "Scripts/Tokens.h"

#include <filesystem>

namespace Kestrel::Qel {

// The files *.script of a folder, in the order of their names.
std::vector<CSourceFile> ReadScripts(const std::filesystem::path& folder);

// The modules are numbered in the order in which they stand. A mistake throws CCompileError.
std::shared_ptr<CAssembly> CompileScripts(std::span<const CSourceFile> files,
                                          const CFunctionSet& functions = GetGeneralFunctionSet());

// A C++ source that does what the byte code of these files does. It defines
//     const CAssemblyNativeCode& Kestrel::Qel::<accessor>();
std::string TranslateScripts(std::span<const CSourceFile> files, std::string_view accessor);

} // namespace Kestrel::Qel
