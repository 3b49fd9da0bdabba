#include "qt/window/titlebar.h"

#include "qt/util/guiutil.h"
#include "qt/window/menurow.h"

#include <QApplication>
#include <QBoxLayout>
#include <QIcon>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QPushButton>
#include <QWindow>

namespace
{
constexpr int TOP_ROW_HEIGHT = 35;
constexpr int FRAME_WIDTH = 40;
constexpr QSize STRIP_SIZE(4 * FRAME_WIDTH, 30);

// Shows the frame of its strip that belongs to its state: normal, hover or pressed.
class WindowButton : public QPushButton
{
public:
    WindowButton(const char* name, const char* image, const QString& tip)
        : strip(GUIUtil::themeIcon(image))
    {
        setObjectName(name);
        setToolTip(tip);
        setAccessibleName(tip);
        setFocusPolicy(Qt::NoFocus);
    }

protected:
    void paintEvent(QPaintEvent* event) override
    {
        QPushButton::paintEvent(event);
        const int frame = isDown() ? 2 : underMouse() ? 1 : 0;
        const QPoint corner(-frame * FRAME_WIDTH, (height() - STRIP_SIZE.height()) / 2);
        QPainter painter(this);
        strip.paint(&painter, QRect(corner, STRIP_SIZE));
    }

private:
    const QIcon strip;
};
}  // namespace

TitleBar::TitleBar(QWidget* parent) : QWidget(parent)
{
    setAttribute(Qt::WA_StyledBackground);

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addLayout(buildTopRow());
    buildMenuRow();
    rows->addWidget(menuRow);
    setFixedHeight(TOP_ROW_HEIGHT + menuRow->height());

    connect(minButton, &QPushButton::clicked, this, &TitleBar::sigMinButtonClicked);
    connect(restoreButton, &QPushButton::clicked, this, &TitleBar::sigRestoreButtonClicked);
    connect(maxButton, &QPushButton::clicked, this, &TitleBar::sigMaxButtonClicked);
    connect(closeButton, &QPushButton::clicked, this, &TitleBar::sigCloseButtonClicked);
}

QLayout* TitleBar::buildTopRow()
{
    auto* icon = new QLabel;
    icon->setPixmap(QIcon(":/icons/quenary").pixmap(20));
    title = new QLabel;
    title->setObjectName("TitleContent");
    minButton = new WindowButton("MinButton", "min", tr("Minimize"));
    restoreButton = new WindowButton("RestoreButton", "restore", tr("Restore"));
    maxButton = new WindowButton("MaxButton", "max", tr("Maximize"));
    closeButton = new WindowButton("CloseButton", "close", tr("Close and exit"));

    auto* row = new QHBoxLayout;
    row->addSpacing(10);
    row->addWidget(icon);
    row->addSpacing(9);
    row->addWidget(title, 1);
    for (QPushButton* button : {minButton, restoreButton, maxButton, closeButton}) {
        row->addWidget(button);
    }
    return row;
}

void TitleBar::buildMenuRow()
{
    menuRow = new MenuRow;
    fileButton = menuRow->addButton("FileButton", tr("&File"));
    settingsButton = menuRow->addButton("SettingsButton", tr("&Settings"));
    toolsButton = menuRow->addButton("ToolsButton", tr("&Tools"));
    helpButton = menuRow->addButton("HelpButton", tr("&Help"));
}

void TitleBar::setContent(const QString& text)
{
    title->setText(text);
}

void TitleBar::setButtonType(ButtonType type)
{
    restoreButton->hide();
    if (type != MinMaxClose) maxButton->hide();
    if (type == CloseOnly) minButton->hide();
}

void TitleBar::createFileMenu(QMenu* menu)
{
    menuRow->hangMenu(fileButton, menu);
}

void TitleBar::createSettingsMenu(QMenu* menu)
{
    menuRow->hangMenu(settingsButton, menu);
}

void TitleBar::createToolsMenu(QMenu* menu)
{
    menuRow->hangMenu(toolsButton, menu);
}

void TitleBar::createHelpMenu(QMenu* menu)
{
    menuRow->hangMenu(helpButton, menu);
}

void TitleBar::setMaximised(bool maximised)
{
    maxButton->setVisible(!maximised);
    restoreButton->setVisible(maximised);
}

void TitleBar::mousePressEvent(QMouseEvent* event)
{
    if (restoreButton->isHidden()) dragPoint = event->globalPos();
}

void TitleBar::mouseMoveEvent(QMouseEvent* event)
{
    if (!dragPoint) return;
    const QPoint by = event->globalPos() - *dragPoint;
    // A hand that trembles in a click drags nothing: GNOME would swallow the next click.
    if (by.manhattanLength() < QApplication::startDragDistance()) return;
    // Under Wayland only the desktop can move it. Its move ends with the left button.
    if (event->buttons() == Qt::LeftButton && window()->windowHandle()->startSystemMove()) {
        return dragPoint.reset();
    }
    window()->move(window()->pos() + by);
    dragPoint = event->globalPos();
}

void TitleBar::mouseReleaseEvent(QMouseEvent*)
{
    dragPoint.reset();
}

void TitleBar::mouseDoubleClickEvent(QMouseEvent*)
{
    dragPoint.reset();
    if (!restoreButton->isHidden()) {
        Q_EMIT sigRestoreButtonClicked();
    } else if (!maxButton->isHidden()) {
        Q_EMIT sigMaxButtonClicked();
    }
}
