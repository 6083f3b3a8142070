#include "Batch.h"

int main(int argc, char** argv)
{
    using namespace Kestrel;
    const auto request = ParseCommandLine(argc, argv);
    const auto* options = std::get_if<COptions>(&request);
    return static_cast<int>(options ? RunBatch(*options) : std::get<ExitCode>(request));
}
