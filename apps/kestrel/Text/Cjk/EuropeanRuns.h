// Figures and European words within Chinese, Japanese and Korean lines. In small print two figures look like one
// ideograph, so the doubtful ones are read a second time, by themselves and as European text.
#pragma once

#include "Layout/PageLayout.h"

#include <functional>

namespace Kestrel {

// Takes a layout that has been read, and what reads further blocks.
void MendEuropeanRuns(CPageLayout& layout, int europeanParamsId,
                      const std::function<void(std::span<CPageBlock>)>& recognize);

} // namespace Kestrel
