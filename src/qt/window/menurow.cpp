#include "qt/window/menurow.h"

#include <QApplication>
#include <QBoxLayout>
#include <QKeyEvent>
#include <QMenu>
#include <QPushButton>
#include <QShortcut>
#include <QTimer>

#include <algorithm>

namespace
{
constexpr int HEIGHT = 22;
}

MenuRow::MenuRow(QWidget* parent) : QWidget(parent)
{
    setObjectName("MenuRow");
    setAttribute(Qt::WA_StyledBackground);
    setFixedHeight(HEIGHT);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(10, 0, 0, 0);
    row->setSpacing(0);
    row->addStretch();

    auto* shortcut = new QShortcut(Qt::Key_F10, this);
    connect(shortcut, &QShortcut::activated, this, [this] {
        if (!shown().isEmpty()) open(shown().front(), By::Key);
    });
}

QPushButton* MenuRow::addButton(const QString& name, const QString& text)
{
    auto* button = new QPushButton(text);
    button->setObjectName(name);
    button->setFocusPolicy(Qt::NoFocus);
    static_cast<QBoxLayout*>(layout())->insertWidget(buttons.size(), button);
    button->hide();
    buttons.append(button);
    return button;
}

void MenuRow::hangMenu(QPushButton* button, QMenu* menu)
{
    button->setMenu(menu);
    menu->installEventFilter(this);
    connect(menu, &QMenu::aboutToHide, this, [this, button] {
        openedByPointing = nullptr;
        // The button does not hear that the mouse left it meanwhile, and would stay lit.
        button->setAttribute(Qt::WA_UnderMouse, false);
    });
    button->show();
}

QList<QPushButton*> MenuRow::shown() const
{
    QList<QPushButton*> list;
    std::ranges::copy_if(buttons, std::back_inserter(list), &QWidget::isVisible);
    return list;
}

QPushButton* MenuRow::buttonAt(const QPoint& onScreen) const
{
    return qobject_cast<QPushButton*>(childAt(mapFromGlobal(onScreen)));
}

void MenuRow::open(QPushButton* button, By opener)
{
    if (QWidget* const menu = QApplication::activePopupWidget()) menu->close();
    // Opening waits for the end of the menu, so the one before must have returned.
    QTimer::singleShot(0, button, [this, button, opener] {
        if (opener == By::Mouse) {
            openedByPointing = button->menu();
        } else {
            QApplication::postEvent(button->menu(),
                                    new QKeyEvent(QEvent::KeyPress, Qt::Key_Down, {}));
        }
        button->showMenu();
    });
}

bool MenuRow::eventFilter(QObject* menu, QEvent* event)
{
    const auto own = std::ranges::find(buttons, menu, &QPushButton::menu);
    if (event->type() == QEvent::MouseMove || event->type() == QEvent::MouseButtonPress) {
        QPushButton* const pointed = buttonAt(static_cast<QMouseEvent*>(event)->globalPos());
        if (pointed && pointed != *own) {
            open(pointed, By::Mouse);
            return true;
        }
        if (event->type() == QEvent::MouseButtonPress && pointed && openedByPointing == menu) {
            openedByPointing = nullptr;
            return true;
        }
    } else if (event->type() == QEvent::KeyPress) {
        const int key = static_cast<QKeyEvent*>(event)->key();
        if (key == Qt::Key_Left || key == Qt::Key_Right) {
            const QList<QPushButton*> list = shown();
            const int step = key == Qt::Key_Right ? 1 : list.size() - 1;
            open(list[(list.indexOf(*own) + step) % list.size()], By::Key);
            return true;
        }
    }
    return QWidget::eventFilter(menu, event);
}
