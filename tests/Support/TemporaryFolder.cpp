/*
 * Creates a uniquely named folder in the system's temporary directory and removes it on
 * destruction.
 */
#include "Support/TemporaryFolder.h"

#include <Kestrel/Errors.h>

#include <cstdlib>
#include <filesystem>

namespace Kestrel {

CTemporaryFolder::CTemporaryFolder() : path_(std::filesystem::temp_directory_path() / "kestrel-XXXXXX")
{
    // Replaces the X's within path_ itself.
    const bool isCreated = mkdtemp(path_.data()) != nullptr;
    VSK_ASSERT(isCreated);
}

CTemporaryFolder::~CTemporaryFolder()
{
    // Keeps remove_all from throwing in a destructor.
    std::error_code ignored;
    std::filesystem::remove_all(path_, ignored);
}

} // namespace Kestrel
