#pragma once

#include <QObject>

// Installed on the application, before any widget is made, it lets who scrolls a form change
// nothing there: the wheel turns no number and no choice, and a slider only when that has the
// focus.
class WheelGuard : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject* object, QEvent* event) override;
};
