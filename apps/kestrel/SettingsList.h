// What --list-settings prints: each setting with its value and a line on what it does.
#pragma once

namespace Kestrel {

void PrintSettings();

} // namespace Kestrel
