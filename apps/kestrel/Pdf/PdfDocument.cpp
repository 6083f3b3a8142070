/*
 * Tells PDF files by their first bytes, and opens them through a module that is looked up from the
 * directory of the running program.
 */
#include "Pdf/PdfDocument.h"

#include <dlfcn.h>
#include <filesystem>
#include <fstream>

namespace Kestrel {

bool IsPdfFile(const std::string& path)
{
    std::error_code ignored;
    if (path == "-" || !std::filesystem::is_regular_file(path, ignored))
        return false;
    // A shorter file leaves zeros at the end, and one that cannot be opened leaves nothing but
    // zeros, in which no signature is found.
    std::string start(MaxPdfPreamble, '\0');
    std::ifstream(path, std::ios::binary).read(start.data(), std::ssize(start));
    return HasPdfSignature(start);
}

std::unique_ptr<IPdfDocument> OpenPdf(const std::string& path, std::string_view bytes)
{
    const std::filesystem::path module =
        std::filesystem::read_symlink("/proc/self/exe").parent_path() / KESTREL_PDF_MODULE;
    if (!std::filesystem::exists(module))
        throw std::runtime_error("this build of kestrel cannot read PDF files");
    // It stays loaded until the program ends.
    void* const library = dlopen(module.c_str(), RTLD_LAZY);
    // Without a library there is no lookup, so dlerror tells of the call that failed.
    void* const entry = library ? dlsym(library, "KestrelOpenPdf") : nullptr;
    if (entry == nullptr)
        throw std::runtime_error(dlerror());
    return std::unique_ptr<IPdfDocument>(reinterpret_cast<decltype(&KestrelOpenPdf)>(entry)(path, bytes));
}

} // namespace Kestrel
