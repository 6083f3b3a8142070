#include "TrainingImageView.h"

#include "Pictures.h"
#include "Platform/Vsk/Arithmetic.h"
#include "Training/WindowSettings.h"

#include <QMouseEvent>
#include <QPainter>

namespace Kestrel {
namespace {

// The view moves along the line by this fraction of its width, so that it does not jump with every letter.
constexpr int StepsPerView = 5;

QRect ToQRect(const CRect& rect)
{
    return { rect.left, rect.top, rect.Width(), rect.Height() };
}

CPoint PlaceOf(const QMouseEvent& event)
{
    return { event.pos().x(), event.pos().y() };
}

Qt::CursorShape CursorFor(const std::optional<CTrackerHandle>& handle)
{
    if (!handle)
        return Qt::ArrowCursor;
    if (!handle->movedEdges.Has(FrameEdge::Right))
        return Qt::SizeVerCursor;
    if (handle->movedEdges.Has(FrameEdge::Top))
        return Qt::SizeBDiagCursor;
    return handle->movedEdges.Has(FrameEdge::Bottom) ? Qt::SizeFDiagCursor : Qt::SizeHorCursor;
}

} // namespace

CTrainingImageView::CTrainingImageView()
{
    setMouseTracking(true);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setMinimumHeight(4 * fontMetrics().height());
}

QSize CTrainingImageView::sizeHint() const
{
    return QSize(46, 11) * fontMetrics().height();
}

void CTrainingImageView::SetImage(QImage image, const CRect& selection, const CRect& allowed)
{
    const bool isFirst = std::exchange(image_, std::move(image)).isNull();
    selection_ = selection;
    allowed_ = allowed;
    drag_.reset();
    if (isFirst)
        ChooseViewport();
    update();
}

void CTrainingImageView::Clear()
{
    image_ = {};
    drag_.reset();
    update();
}

bool CTrainingImageView::CancelDrag()
{
    update();
    return std::exchange(drag_, std::nullopt).has_value();
}

void CTrainingImageView::ChooseViewport()
{
    const int room = std::max(1, height() * 4 / 5);
    enlargement_ = std::max(1, room / image_.height());
    reduction_ = Vsk::CeilDivide(image_.height(), room);

    const QSize seen = size() * reduction_ / enlargement_;
    const int step = std::max(1, seen.width() / StepsPerView);
    const int centre = Vsk::RoundDivideAwayFromZero(selection_.left + selection_.Width() / 2, step) * step;
    origin_ = { std::max(centre - seen.width() / 2, selection_.right + step - seen.width()),
                (image_.height() - seen.height()) / 2 };
}

CRect CTrainingImageView::ImageToClient(const CRect& rect) const
{
    const CRect seen = rect.Shifted(-origin_.x, -origin_.y);
    const auto down = [this](int pixels) { return Vsk::FloorDivide(pixels * enlargement_, reduction_); };
    const auto up = [this](int pixels) { return Vsk::CeilDivide(pixels * enlargement_, reduction_); };
    return { down(seen.left), down(seen.top), up(seen.right), up(seen.bottom) };
}

CRect CTrainingImageView::ClientToImage(const CRect& rect) const
{
    const auto map = [this](int pixels) { return pixels * reduction_ / enlargement_; };
    return CRect(map(rect.left), map(rect.top), map(rect.right), map(rect.bottom)).Shifted(origin_.x, origin_.y)
           & allowed_;
}

CLeftBoundedRectTracker CTrainingImageView::GetTracker() const
{
    return { ImageToClient(selection_), ImageToClient(allowed_), enlargement_ };
}

void CTrainingImageView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), Qt::white);
    if (image_.isNull())
        return;
    painter.setRenderHint(QPainter::SmoothPixmapTransform, reduction_ > 1);
    painter.drawImage(ToQRect(ImageToClient({ 0, 0, image_.width(), image_.height() })), image_);

    const QColor color = ToColor(TrainingTrackerColor.Get());
    const CLeftBoundedRectTracker tracker = GetTracker();
    painter.setPen(color);
    painter.drawRect(ToQRect(tracker.Rect()));
    for (const CTrackerHandle& handle : tracker.GetHandles())
        painter.fillRect(ToQRect(handle.area), color);
    if (drag_) {
        painter.setPen(QPen(Qt::black, 1, Qt::DotLine));
        painter.drawRect(ToQRect(drag_->band));
    }
}

void CTrainingImageView::resizeEvent(QResizeEvent*)
{
    if (!image_.isNull())
        ChooseViewport();
}

void CTrainingImageView::mousePressEvent(QMouseEvent* event)
{
    if (CancelDrag() || image_.isNull() || event->button() != Qt::LeftButton)
        return;
    if (const std::optional<CTrackerHandle> handle = GetTracker().HitTest(PlaceOf(*event)))
        drag_ = { *handle, PlaceOf(*event), GetTracker().Rect() };
}

void CTrainingImageView::mouseMoveEvent(QMouseEvent* event)
{
    if (drag_) {
        drag_->band = GetTracker().Dragged(drag_->handle, PlaceOf(*event) - drag_->start);
        update();
    } else {
        setCursor(CursorFor(image_.isNull() ? std::nullopt : GetTracker().HitTest(PlaceOf(*event))));
    }
}

void CTrainingImageView::mouseReleaseEvent(QMouseEvent* event)
{
    if (!drag_ || event->button() != Qt::LeftButton)
        return;
    mouseMoveEvent(event);
    onSelectionChanged(ClientToImage(std::exchange(drag_, std::nullopt)->band));
}

} // namespace Kestrel
