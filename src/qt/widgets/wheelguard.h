#pragma once

#include <QObject>

// Installed on the application, before any widget is made, it lets the wheel scroll and do nothing
// else: no field changes or gets the focus.
class WheelGuard : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject* object, QEvent* event) override;
};
