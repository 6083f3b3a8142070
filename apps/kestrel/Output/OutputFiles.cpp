/*
 * Settles where the text of a run goes and tells whether a file found there is the program's own.
 * PlanOutputFiles first names the files, then turns down a single file whose folder is missing, a
 * path that is an input, image or PDF, and a place that cannot be written to, each by an
 * exception. After a file is written, MarkAsOwn stores its time of change and a hash of its inputs
 * in an extended attribute, which WouldBeLost compares on a later run.
 */
#include "Output/OutputFiles.h"

#include "Input/ImageFile.h"

#include <Kestrel/SaveFile.h>

#include <filesystem>
#include <set>
#include <sys/xattr.h>

namespace Kestrel {
namespace {

namespace fs = std::filesystem;

bool IsFolder(const fs::path& output)
{
    // A path that does not exist yet is judged by its extension: "out" is taken for a folder,
    // "out.txt" for a file.
    return fs::exists(output) ? fs::is_directory(output) : !output.has_extension();
}

std::vector<COutputFile> NameFilesInFolder(const COptions& options, const std::string& extension)
{
    std::vector<COutputFile> files;
    std::set<std::string> taken;
    for (const std::string& image : options.images) {
        // Images of one name from different folders must not overwrite each other's text.
        const std::string stem = image == "-" ? "stdin" : fs::path(image).stem().string();
        // Numbered names enter the set too, so the stems a, a and a-2 give a, a-2 and a-2-2.
        std::string name = stem;
        for (int number = 2; !taken.insert(name).second; ++number)
            name = stem + '-' + std::to_string(number);
        files.push_back({ fs::path(options.output) / (name + extension), { image } });
    }
    return files;
}

fs::path Resolve(const std::string& path)
{
    std::error_code ignored;
    // Follows links in the part of the path that exists, so that two spellings of one file compare
    // equal even before the output is there.
    return fs::weakly_canonical(fs::absolute(path, ignored), ignored);
}

void ProtectInputs(const COptions& options, const std::vector<COutputFile>& files)
{
    std::set<fs::path> inputs{ Resolve(options.wordsFile), Resolve(options.params.userPatternsFile) };
    for (const std::string& image : options.images)
        inputs.insert(Resolve(image));
    // Resolve gives an empty path on an error, and that must not count as an input.
    inputs.erase(fs::path());
    for (const COutputFile& file : files) {
        if (inputs.contains(Resolve(file.path)))
            throw std::invalid_argument(file.path + ": the output would replace an input");
        if (IsImageOrPdf(file.path))
            throw std::invalid_argument(file.path + ": the output would replace an image or a PDF");
    }
}

void CheckCanWrite(const COutputFiles& output)
{
    // All files of a folder share its permissions, so one made-up name in it stands for them.
    // Without a folder the plan holds just one file.
    const fs::path file =
        output.folder.empty() ? fs::path(output.files.front().path) : output.folder / fs::path("text");
    const bool isDevice = fs::exists(file) && !fs::is_regular_file(file);
    if (!isDevice && (output.folder.empty() || fs::exists(output.folder)))
        Vsk::CheckCanSaveFile(file);
}

constexpr const char* MarkName = "user.kestrel.written";

// Tells when the file was last changed, and what it was read from.
std::string MarkOf(const COutputFile& file)
{
    std::error_code ignored;
    std::string inputs;
    // Absolute paths keep inputs of the same relative name in different folders apart.
    for (const std::string& input : file.inputs)
        inputs += fs::absolute(input, ignored).lexically_normal().string() + '\n';
    return std::to_string(fs::last_write_time(file.path, ignored).time_since_epoch().count()) + ' '
           + std::to_string(std::hash<std::string>()(inputs));
}

} // namespace

COutputFiles PlanOutputFiles(const COptions& options, const std::string& extension)
{
    if (options.output.empty())
        return {};
    COutputFiles output = IsFolder(options.output)
                              ? COutputFiles{ options.output, NameFilesInFolder(options, extension) }
                              : COutputFiles{ .files = { { options.output, options.images } } };
    // Else this and what follows would show only when all has been read.
    if (const fs::path parent = fs::path(options.output).parent_path();
        output.folder.empty() && !parent.empty() && !fs::is_directory(parent))
        throw std::invalid_argument(options.output + ": there is no folder " + parent.string());
    ProtectInputs(options, output.files);
    CheckCanWrite(output);
    return output;
}

void MarkAsOwn(const COutputFile& file)
{
    const std::string mark = MarkOf(file);
    setxattr(file.path.c_str(), MarkName, mark.data(), mark.size(), 0);
}

bool WouldBeLost(const COutputFile& file)
{
    std::error_code ignored;
    if (!fs::is_regular_file(file.path, ignored) || fs::is_empty(file.path, ignored))
        return false;
    const std::string mark = MarkOf(file);
    // A missing or longer attribute makes getxattr return -1 and a shorter one a smaller size, so
    // either counts as the work of others.
    std::string found(mark.size(), '\0');
    return getxattr(file.path.c_str(), MarkName, found.data(), found.size()) != ssize_t(mark.size()) || found != mark;
}

} // namespace Kestrel
