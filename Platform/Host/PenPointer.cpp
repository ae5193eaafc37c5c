/*
 * Keeps a pointer in the window's image for a while: Draw saves the pixels beneath before it
 * paints the picture, and Lift puts them back. If the program painted between Draw and Lift, old
 * pixels would cover its new ones.
 */
#include "Platform/Host/PenPointer.h"

#include <QPainter>

void PenPointer::SetPicture(const QImage& picture, const QPoint& tip) {
    picture_ = picture.copy();
    tip_ = tip;
    isNew_ = true;
}

QRect PenPointer::PlaceFor(const std::optional<QPoint>& pen) const {
    return pen && !picture_.isNull() ? QRect(*pen - tip_, picture_.size()) : QRect();
}

bool PenPointer::IsAt(const std::optional<QPoint>& pen) const {
    const QRect place = PlaceFor(pen);
    // With no pointer to show, a new picture makes no difference.
    return place == place_ && (place.isNull() || !isNew_);
}

QRect PenPointer::Lift(QImage& window) {
    if (!place_.isNull()) {
        QPainter painter(&window);
        // Takes the density out again, since corner_ counts the window's own pixels: at 2, a place
        // at 10 was saved from 20.
        painter.scale(1 / window.devicePixelRatio(), 1 / window.devicePixelRatio());
        painter.setCompositionMode(QPainter::CompositionMode_Source);
        painter.drawImage(corner_, under_);
    }
    return std::exchange(place_, {});
}

QRect PenPointer::Draw(QImage& window, const std::optional<QPoint>& pen) {
    isNew_ = false;
    place_ = PlaceFor(pen);
    if (place_.isNull()) return {};
    const double density = window.devicePixelRatio();
    const QRect covered = QRectF(place_.topLeft() * density, place_.size() * density).toAlignedRect();
    corner_ = covered.topLeft();
    under_ = window.copy(covered);
    under_.setDevicePixelRatio(1);
    QPainter(&window).drawImage(place_.topLeft(), picture_);
    return place_;
}
