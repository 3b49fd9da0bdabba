#pragma once

#include <QWidget>

#include <optional>

class MenuRow;
class QLabel;
class QMenu;
class QPushButton;

// The top of the frameless main window: icon, title, the window's buttons and the row of menus.
//
// It moves its window when dragged. Every other change of the window is up to the receiver of its
// signals.
class TitleBar : public QWidget
{
    Q_OBJECT

public:
    enum ButtonType { MinClose, MinMaxClose, CloseOnly };

    explicit TitleBar(QWidget* parent);

    void setContent(const QString& text);
    // Only ever hides buttons.
    void setButtonType(ButtonType type);

    // A button is shown once it has a menu. The menus are not owned.
    void createFileMenu(QMenu* menu);
    void createSettingsMenu(QMenu* menu);
    void createToolsMenu(QMenu* menu);
    void createHelpMenu(QMenu* menu);

    // Shows the restore button in place of the maximise button.
    void setMaximised(bool maximised);

Q_SIGNALS:
    void sigMinButtonClicked();
    void sigRestoreButtonClicked();
    void sigMaxButtonClicked();
    void sigCloseButtonClicked();

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    QLayout* buildTopRow();
    void buildMenuRow();

    QLabel* title;
    QPushButton* minButton;
    QPushButton* restoreButton;
    QPushButton* maxButton;
    QPushButton* closeButton;
    MenuRow* menuRow;
    QPushButton* fileButton;
    QPushButton* settingsButton;
    QPushButton* toolsButton;
    QPushButton* helpButton;

    std::optional<QPoint> dragPoint;  // on the screen, while a drag lasts
};
