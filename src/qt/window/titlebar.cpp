#include "qt/window/titlebar.h"

#include "qt/util/guiutil.h"

#include <QBoxLayout>
#include <QIcon>
#include <QLabel>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QPushButton>

namespace
{
constexpr int TOP_ROW_HEIGHT = 35;
constexpr int MENU_ROW_HEIGHT = 22;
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

void HangMenu(QPushButton* button, QMenu* menu)
{
    button->setMenu(menu);
    // The button does not hear that the mouse left it while the menu was open, and would stay lit.
    QObject::connect(menu, &QMenu::aboutToHide, button,
                     [button] { button->setAttribute(Qt::WA_UnderMouse, false); });
    button->show();
}
}  // namespace

TitleBar::TitleBar(QWidget* parent) : QWidget(parent)
{
    setAttribute(Qt::WA_StyledBackground);
    setFixedHeight(TOP_ROW_HEIGHT + MENU_ROW_HEIGHT);

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addLayout(buildTopRow());
    rows->addWidget(buildMenuRow());

    connect(minButton, &QPushButton::clicked, this, &TitleBar::sigMinButtonClicked);
    connect(restoreButton, &QPushButton::clicked, this, &TitleBar::onRestoreButtonClicked);
    connect(maxButton, &QPushButton::clicked, this, &TitleBar::onMaxButtonClicked);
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

QWidget* TitleBar::buildMenuRow()
{
    auto* menuRow = new QWidget;
    menuRow->setObjectName("MenuRow");
    menuRow->setFixedHeight(MENU_ROW_HEIGHT);
    auto* row = new QHBoxLayout(menuRow);
    row->setContentsMargins(10, 0, 0, 0);
    row->setSpacing(0);

    const auto add = [row](const char* name, const QString& text) {
        auto* button = new QPushButton(text);
        button->setObjectName(name);
        button->setFocusPolicy(Qt::NoFocus);
        row->addWidget(button);
        button->hide();
        return button;
    };
    fileButton = add("FileButton", tr("&File"));
    settingsButton = add("SettingsButton", tr("&Settings"));
    toolsButton = add("ToolsButton", tr("&Tools"));
    helpButton = add("HelpButton", tr("&Help"));
    row->addStretch();
    return menuRow;
}

void TitleBar::setContent(const QString& text)
{
    title->setText(text);
}

void TitleBar::setButtonType(ButtonType type)
{
    buttonType = type;
    restoreButton->hide();
    if (type != MinMaxClose) maxButton->hide();
    if (type == CloseOnly) minButton->hide();
}

void TitleBar::createFileMenu(QMenu* menu)
{
    HangMenu(fileButton, menu);
}

void TitleBar::createSettingsMenu(QMenu* menu)
{
    HangMenu(settingsButton, menu);
}

void TitleBar::createToolsMenu(QMenu* menu)
{
    HangMenu(toolsButton, menu);
}

void TitleBar::createHelpMenu(QMenu* menu)
{
    HangMenu(helpButton, menu);
}

void TitleBar::saveRestoreInfo(const QPoint& position, const QSize& size)
{
    restorePosition = position;
    restoreSize = size;
}

void TitleBar::getRestoreInfo(QPoint& position, QSize& size) const
{
    position = restorePosition;
    size = restoreSize;
}

void TitleBar::onMaxButtonClicked()
{
    maxButton->hide();
    restoreButton->show();
    Q_EMIT sigMaxButtonClicked();
}

void TitleBar::onRestoreButtonClicked()
{
    restoreButton->hide();
    maxButton->show();
    Q_EMIT sigRestoreButtonClicked();
}

bool TitleBar::showsRestore() const
{
    return buttonType == MinMaxClose && maxButton->isHidden();
}

void TitleBar::mousePressEvent(QMouseEvent* event)
{
    if (!showsRestore()) dragPoint = event->globalPos();
}

void TitleBar::mouseMoveEvent(QMouseEvent* event)
{
    if (!dragPoint) return;
    window()->move(window()->pos() + event->globalPos() - *dragPoint);
    dragPoint = event->globalPos();
}

void TitleBar::mouseReleaseEvent(QMouseEvent*)
{
    dragPoint.reset();
}

void TitleBar::mouseDoubleClickEvent(QMouseEvent*)
{
    dragPoint.reset();
    if (showsRestore()) {
        onRestoreButtonClicked();
    } else if (buttonType == MinMaxClose) {
        onMaxButtonClicked();
    }
}
