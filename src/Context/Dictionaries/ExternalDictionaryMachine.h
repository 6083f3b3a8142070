// Lets a dictionary of the host guide a search letter by letter, as the compiled ones do.
#pragma once

#include "Platform/Machines/Machine.h"

#include <memory>

namespace Kestrel {

class IExternalDictionary;

// The host can only say what a word may start with, so the machine takes every such beginning for a word.
Machines::MachinePtr CreateExternalDictionaryMachine(std::shared_ptr<IExternalDictionary> dictionary);

} // namespace Kestrel
