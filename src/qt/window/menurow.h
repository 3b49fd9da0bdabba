#pragma once

#include <QList>
#include <QWidget>

class QMenu;
class QPushButton;

// The row of menus in the title bar: buttons that together behave like a menu bar.
//
// While a menu is open, pointing at another button or pressing Left or Right opens that one's. F10
// opens the first.
class MenuRow : public QWidget
{
    Q_OBJECT

public:
    explicit MenuRow(QWidget* parent = nullptr);

    // Hidden until it has a menu.
    QPushButton* addButton(const QString& name, const QString& text);
    // The menu is not owned.
    void hangMenu(QPushButton* button, QMenu* menu);

protected:
    // Of the open menu, which hears all keys and every movement of the mouse.
    bool eventFilter(QObject* menu, QEvent* event) override;

private:
    enum class By { Key, Mouse };

    QList<QPushButton*> shown() const;
    QPushButton* buttonAt(const QPoint& onScreen) const;
    // Closes the open menu first.
    void open(QPushButton* button, By opener);

    QList<QPushButton*> buttons;
    // The next click on its button means to open this menu, and finds it open already.
    QMenu* openedByPointing = nullptr;
};
