/*
 * Defines the setting RelayOnXText, with false as its initial value.
 */
#include "Lines/LineLayer.h"

namespace Kestrel {

const Vsk::CCacheSetup<bool> RelayOnXText("Kestrel", "RelayOnXText", false);

} // namespace Kestrel
