/*
 * Parses the command line, then runs the batch or ends with the exit code that parsing returned.
 */
#include "Batch.h"
#include "Heap.h"

int main(int argc, char** argv)
{
    using namespace Kestrel;
    PrepareHeap();
    const auto request = ParseCommandLine(argc, argv);
    const auto* options = std::get_if<COptions>(&request);
    return static_cast<int>(options ? RunBatch(*options) : std::get<ExitCode>(request));
}
