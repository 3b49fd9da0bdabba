#pragma once

#include <QObject>

// Installed on the application, before any widget is made, it decides who may take the wheel: a
// field only while it has the focus, which the wheel never gives. Otherwise the page scrolls.
class WheelGuard : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject* object, QEvent* event) override;
};
