#pragma once

#include <QList>

class QWidget;

// Edges and corners that resize a window without a frame, down to its smallest size.
class WindowEdges
{
public:
    // The window owns the edges; its other children must exist before.
    explicit WindowEdges(QWidget* window);

    // Off while the window fills the screen.
    void setEnabled(bool enabled);

private:
    QList<QWidget*> grips;
};
