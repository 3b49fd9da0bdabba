// Widgets that tell where a mouse button was released on them.
#pragma once

#include <QLabel>
#include <QProgressBar>

namespace GUIUtil
{
class ClickableLabel : public QLabel
{
    Q_OBJECT

public:
    using QLabel::QLabel;

Q_SIGNALS:
    void clicked(const QPoint& point);

protected:
    void mouseReleaseEvent(QMouseEvent* event) override;
};

class ClickableProgressBar : public QProgressBar
{
    Q_OBJECT

public:
    using QProgressBar::QProgressBar;

Q_SIGNALS:
    void clicked(const QPoint& point);

protected:
    void mouseReleaseEvent(QMouseEvent* event) override;
};
}  // namespace GUIUtil
