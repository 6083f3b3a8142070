// Shows the line around the doubtful place, magnified, and lets the person drag the frame of the selection.
#pragma once

#include "RectTracker.h"

#include <QImage>
#include <QWidget>

#include <functional>

namespace Kestrel {

class CTrainingImageView final : public QWidget {
public:
    CTrainingImageView();

    // Gets the rectangle that was drawn, in the pixels of the image.
    std::function<void(const CRect&)> onSelectionChanged;

    // The first image after Clear decides which part of the line is seen.
    void SetImage(QImage image, const CRect& selection, const CRect& allowed);
    void Clear();
    // False when no handle is being dragged.
    bool CancelDrag();

    // These two need an image.
    CRect ImageToClient(const CRect& rect) const;
    CLeftBoundedRectTracker GetTracker() const;

    QSize sizeHint() const override;

private:
    struct CDrag {
        CTrackerHandle handle;
        CPoint start;
        CRect band;
    };

    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

    void ChooseViewport();
    CRect ClientToImage(const CRect& rect) const;

    QImage image_;
    CRect selection_;
    CRect allowed_;
    // At least one of the two is 1.
    int enlargement_ = 1;
    int reduction_ = 1;
    // The pixel of the image at the corner of the view.
    CPoint origin_;
    std::optional<CDrag> drag_;
};

} // namespace Kestrel
