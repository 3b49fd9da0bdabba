#include "qt/window/windowedges.h"

#include <QEvent>
#include <QMouseEvent>
#include <QWidget>
#include <QWindow>

#include <algorithm>
#include <optional>

namespace
{
constexpr int WIDTH = 5;

constexpr Qt::Edges ALL[] = {Qt::LeftEdge,
                             Qt::RightEdge,
                             Qt::TopEdge,
                             Qt::BottomEdge,
                             Qt::LeftEdge | Qt::TopEdge,
                             Qt::RightEdge | Qt::TopEdge,
                             Qt::LeftEdge | Qt::BottomEdge,
                             Qt::RightEdge | Qt::BottomEdge};

Qt::CursorShape PointerFor(Qt::Edges edges)
{
    if (edges == Qt::LeftEdge || edges == Qt::RightEdge) return Qt::SizeHorCursor;
    if (edges == Qt::TopEdge || edges == Qt::BottomEdge) return Qt::SizeVerCursor;
    const bool falling = edges == ALL[4] || edges == ALL[7];
    return falling ? Qt::SizeFDiagCursor : Qt::SizeBDiagCursor;
}

// An invisible strip, or the square of a corner.
class Grip : public QWidget
{
public:
    Grip(Qt::Edges edges, QWidget* window) : QWidget(window), edges(edges)
    {
        setCursor(PointerFor(edges));
        window->installEventFilter(this);
        place();
        raise();
    }

protected:
    bool eventFilter(QObject* object, QEvent* event) override
    {
        if (event->type() == QEvent::Resize) place();
        return QWidget::eventFilter(object, event);
    }

    void mousePressEvent(QMouseEvent* event) override
    {
        if (event->button() != Qt::LeftButton) return;
        // A desktop that cannot do it leaves it to the window.
        if (!window()->windowHandle()->startSystemResize(edges)) {
            drag = {event->globalPos(), window()->geometry()};
        }
    }

    void mouseMoveEvent(QMouseEvent* event) override
    {
        if (!drag) return;
        const QPoint by = event->globalPos() - drag->from;
        const QSize least = window()->minimumSize();
        QRect place = drag->place;
        if (edges & Qt::LeftEdge) {
            place.setLeft(std::min(place.left() + by.x(), place.right() + 1 - least.width()));
        }
        if (edges & Qt::RightEdge) {
            place.setRight(std::max(place.right() + by.x(), place.left() - 1 + least.width()));
        }
        if (edges & Qt::TopEdge) {
            place.setTop(std::min(place.top() + by.y(), place.bottom() + 1 - least.height()));
        }
        if (edges & Qt::BottomEdge) {
            place.setBottom(std::max(place.bottom() + by.y(), place.top() - 1 + least.height()));
        }
        window()->setGeometry(place);
    }

    void mouseReleaseEvent(QMouseEvent*) override { drag.reset(); }

private:
    void place()
    {
        QRect area = parentWidget()->rect();
        if (edges & Qt::LeftEdge) area.setRight(WIDTH - 1);
        if (edges & Qt::RightEdge) area.setLeft(area.right() + 1 - WIDTH);
        if (edges & Qt::TopEdge) area.setBottom(WIDTH - 1);
        if (edges & Qt::BottomEdge) area.setTop(area.bottom() + 1 - WIDTH);
        setGeometry(area);
    }

    struct Drag {
        QPoint from;  // on the screen
        QRect place;  // the window's, before it
    };

    const Qt::Edges edges;
    std::optional<Drag> drag;
};
}  // namespace

WindowEdges::WindowEdges(QWidget* window)
{
    for (const Qt::Edges edges : ALL) grips.append(new Grip(edges, window));
}

void WindowEdges::setEnabled(bool enabled)
{
    for (QWidget* grip : grips) grip->setVisible(enabled);
}
