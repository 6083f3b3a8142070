// Which files a run writes, settled before anything is read.
#pragma once

#include "Options.h"

namespace Kestrel {

struct COutputFile {
    std::string path;
    // What is read for it.
    std::vector<std::string> inputs;
    // Something stood there before the run that would not come again, and the user has been told.
    bool replacesOther = false;
};

struct COutputFiles {
    // With a folder there is a file for each input. Without one there is a single file, or none for standard output.
    std::string folder;
    std::vector<COutputFile> files;
};

// Throws when one of them would replace an input, or any image or PDF.
COutputFiles PlanOutputFiles(const COptions& options, const std::string& extension);

// Marks a file that has just been written. Where the file system keeps no marks, all files are taken for others'.
void MarkAsOwn(const COutputFile& file);

// Whether something stands there that would not come again: the work of others, a text that was changed by hand, or
// that of other inputs.
bool WouldBeLost(const COutputFile& file);

} // namespace Kestrel
