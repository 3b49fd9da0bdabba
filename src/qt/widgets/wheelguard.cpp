#include "qt/widgets/wheelguard.h"

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QEvent>
#include <QSlider>

namespace
{
bool ChangesByWheel(const QWidget* widget)
{
    return qobject_cast<const QAbstractSpinBox*>(widget) ||
           qobject_cast<const QComboBox*>(widget) ||
           (qobject_cast<const QSlider*>(widget) && !widget->hasFocus());
}
}  // namespace

bool WheelGuard::eventFilter(QObject* object, QEvent* event)
{
    if (!object->isWidgetType()) return false;
    auto* const widget = static_cast<QWidget*>(object);
    // The toolkit moves the focus before it hands the wheel event to this filter.
    if (event->type() == QEvent::Polish && widget->focusPolicy() == Qt::WheelFocus) {
        widget->setFocusPolicy(Qt::StrongFocus);
    }
    if (event->type() != QEvent::Wheel || !ChangesByWheel(widget)) return false;
    event->ignore();
    return true;
}
