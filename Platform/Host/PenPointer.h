// On Wayland older desktop libraries show nothing at a pen's tip. There the pointer is drawn into the window, over all
// that the program paints.
#pragma once

#include <QImage>

#include <optional>

class PenPointer {
public:
    void SetPicture(const QImage& picture, const QPoint& tip);
    bool IsAt(const std::optional<QPoint>& pen) const; // and has its last picture

    // Before and after the program paints: what lies under the pointer comes back, and it is drawn where the pen is.
    // Both answer which part of the window has changed.
    QRect Lift(QImage& window);
    QRect Draw(QImage& window, const std::optional<QPoint>& pen);

private:
    QRect PlaceFor(const std::optional<QPoint>& pen) const;

    QImage picture_;
    QPoint tip_;
    QRect place_;
    QImage under_; // in the window's own pixels
    QPoint corner_;
    bool isNew_ = false;
};
