#pragma once

#include <QApplication>
#include <QWheelEvent>

#include <QtTest/qtestspontaneevent.h>

// Turns the wheel over a field as the window system does, focus and all.
inline void TurnWheel(QWidget* under, int notches)
{
    while (under->focusProxy()) under = under->focusProxy();
    const QPoint place = under->rect().center();
    QWidget* const child = under->childAt(place);
    QWidget* const hit = child ? child : under;
    QWheelEvent event(hit->mapFrom(under, place), under->mapToGlobal(place), {}, {0, 120 * notches},
                      Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
    QSpontaneKeyEvent::setSpontaneous(&event);
    qApp->notify(hit, &event);
}
