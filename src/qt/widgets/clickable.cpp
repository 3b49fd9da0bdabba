#include "qt/widgets/clickable.h"

#include <QMouseEvent>

namespace GUIUtil
{
void ClickableLabel::mouseReleaseEvent(QMouseEvent* event)
{
    Q_EMIT clicked(event->pos());
    QLabel::mouseReleaseEvent(event);
}

void ClickableProgressBar::mouseReleaseEvent(QMouseEvent* event)
{
    Q_EMIT clicked(event->pos());
    QProgressBar::mouseReleaseEvent(event);
}
}  // namespace GUIUtil
