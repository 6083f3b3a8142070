#include "Pictures.h"

#include "Training/WindowSettings.h"

#include <QGuiApplication>
#include <QPainter>

namespace Kestrel {

QColor ToColor(uint32_t color)
{
    return QColor(color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
}

QImage ToImage(const CBitmap& bitmap)
{
    const QImage view(reinterpret_cast<const uchar*>(bitmap.pixels.data()), bitmap.width, bitmap.height,
                      QImage::Format_RGBX8888);
    return view.convertToFormat(QImage::Format_RGB888);
}

QPixmap DrawPattern(const IUserPatternItem& item, int side)
{
    const qreal ratio = qGuiApp->devicePixelRatio();
    const int pixels = qRound(side * ratio);
    QPixmap picture = QPixmap::fromImage(ToImage(item.CreateBitmap(pixels, pixels)));
    {
        QPainter painter(&picture);
        painter.setPen(ToColor(PatternImageBorderColor.Get()));
        painter.drawRect(0, 0, pixels - 1, pixels - 1);
    }
    picture.setDevicePixelRatio(ratio);
    return picture;
}

} // namespace Kestrel
