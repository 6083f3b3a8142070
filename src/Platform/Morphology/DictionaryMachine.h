// A dictionary as a character machine, to guide the search through the graph of a line.
#pragma once

#include "Platform/Machines/Machine.h"
#include "Platform/Morphology/Dictionary.h"

namespace Morphology {

// It reads words in all their case forms, words joined by hyphens, and words carried over to the next line.
Machines::MachinePtr CreateMachine(std::shared_ptr<const CDictionary> dictionary);

} // namespace Morphology
