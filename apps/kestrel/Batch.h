// One run of the program: reads every image that the command line names and writes the results.
#pragma once

#include "Options.h"

namespace Kestrel {

// An image that fails gets a line on standard error, and the rest are still read.
ExitCode RunBatch(const COptions& options);

} // namespace Kestrel
