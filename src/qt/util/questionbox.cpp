#include "qt/util/questionbox.h"

#include "qt/util/guiutil.h"

#include <QApplication>
#include <QGridLayout>
#include <QLabel>
#include <QPointer>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>

#include <algorithm>

namespace
{
// The toolkit leaves too little room for the title of most desktops, with the buttons beside it.
void MakeRoomForTitle(const QMessageBox& box, QGridLayout& grid)
{
    constexpr int TITLE_FONT_SIZE = 15;
    constexpr int ICON_AND_BUTTONS = 140;

    QFont font = GUIUtil::interfaceFont(TITLE_FONT_SIZE);
    font.setBold(true);
    const int width = QFontMetrics(font).horizontalAdvance(box.windowTitle()) + ICON_AND_BUTTONS;
    grid.addItem(new QSpacerItem(width, 0), grid.rowCount(), 0, 1, grid.columnCount());
}
}  // namespace

namespace GUIUtil
{
void keepOnScreen(QMessageBox& box)
{
    constexpr int TITLE_BAR = 40;
    constexpr int WIDEST_TEXT = 640;
    constexpr int WIDEST_WORD = 700;  // for which the toolkit still widens a box

    auto* const grid = qobject_cast<QGridLayout*>(box.layout());
    auto* const label = box.findChild<QLabel*>("qt_msgbox_label");
    if (!grid || !label) return;
    MakeRoomForTitle(box, *grid);
    box.ensurePolished();
    label->ensurePolished();
    const QWidget* const parent = box.parentWidget();
    const QScreen* const screen = parent ? parent->screen() : QApplication::primaryScreen();
    const QSize text = label->sizeHint();
    const int width = std::min(text.width(), WIDEST_TEXT);
    const int room = screen->availableGeometry().height() - TITLE_BAR -
                     (grid->totalSizeHint().height() - text.height());
    const bool wraps = label->wordWrap();
    label->setWordWrap(true);
    const int word = label->minimumSizeHint().width();
    const int widestWord = std::min(WIDEST_WORD, screen->availableGeometry().width() - 120);
    const int height = std::max(text.height(), label->heightForWidth(width));
    if (word <= widestWord && height <= room) return label->setWordWrap(wraps);

    int row, column, rows, columns;
    grid->getItemPosition(grid->indexOf(label), &row, &column, &rows, &columns);
    grid->removeWidget(label);
    auto* const area = new QScrollArea(&box);
    area->setWidgetResizable(true);
    area->setWidget(label);
    const int bar = area->verticalScrollBar()->sizeHint().width();
    area->setMinimumWidth(std::max(width, std::min(word, widestWord)) + bar);
    area->setFixedHeight(std::min(height + bar, room));
    grid->addWidget(area, row, column, rows, columns);
}

bool isAgreedTo(QMessageBox* newBox, const QString& yesText, const QString& noText)
{
    // The parent may be deleted while the box waits, and takes the box with it.
    const QPointer<QMessageBox> box = newBox;
    QPushButton* const yes = box->addButton(yesText, QMessageBox::YesRole);
    QPushButton* const no = box->addButton(noText, QMessageBox::NoRole);
    box->setDefaultButton(no);
    box->setEscapeButton(no);
    keepOnScreen(*box);
    box->exec();
    const bool agreed = box && box->clickedButton() == yes;
    delete box;
    return agreed;
}
}  // namespace GUIUtil
