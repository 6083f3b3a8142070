// The input is a pattern and, after a line break, a word for it to read.
#include "Platform/RegExp/RegExpCompiler.h"

#include <Kestrel/Utf8.h>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const std::u16string input = Vsk::FromUtf8({ reinterpret_cast<const char*>(data), size });
    const size_t patternEnd = input.find(u'\n');
    try {
        const Machines::MachinePtr machine = RegExp::Compile(input.substr(0, patternEnd));
        Machines::CStateSet states(machine->CreateInitialState({}));
        for (const char16_t letter : input.substr(patternEnd + 1))
            states = states.Advance({ &letter, 1 }, Machines::Position::Normal);
    } catch (const Vsk::CCheckException&) {
    }
    return 0;
}
