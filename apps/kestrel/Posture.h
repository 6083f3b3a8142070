// Tells whether a page lies on its side or upside down, or is the back of the print. Much of it may look like words
// even so, and the proof is that it reads better when it is turned.
#pragma once

#include "Layout/PageLayout.h"

#include <Kestrel/RecognizerSession.h>

namespace Kestrel {

enum class Posture { Upright, OnItsSide, UpsideDown, Mirrored };

// The layout is that of the picture, and has been read. If it was read well, nothing is tried.
Posture FindPosture(PIX* picture, const CPageLayout& layout, CPageScript script, IRecognizerSession& session,
                    const CRecognizerParams& params, IRecognizerCallback& callback);

} // namespace Kestrel
