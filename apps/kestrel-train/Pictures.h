// The library's colours and pictures as Qt's.
#pragma once

#include <Kestrel/UserPattern.h>

#include <QPixmap>

namespace Kestrel {

// From 0x00BBGGRR.
QColor ToColor(uint32_t color);
QImage ToImage(const CBitmap& bitmap);
// A framed square, as sharp as the screen allows.
QPixmap DrawPattern(const IUserPatternItem& item, int side);

} // namespace Kestrel
