// Draws a page on white paper.
#pragma once

#include <SplashOutputDev.h>

namespace Kestrel {

class CPagePainter : public SplashOutputDev {
public:
    using SplashOutputDev::SplashOutputDev;

    // Poppler lays the paper under the page in the same way, but takes a fifth of the time of a page for it.
    void endPage() override;
};

} // namespace Kestrel
