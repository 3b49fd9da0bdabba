#pragma once

#include "qt/console/executor.h"

#include <QPlainTextEdit>
#include <QTimer>

#include <deque>

// What was typed into the console and what it answered; a margin has each row's time and icon.
//
// A reply of megabytes must not stop the window. So it enters in slices between events, only what
// is in view is laid out, and a very long line is stored in pieces, which copying joins again.
class Transcript : public QPlainTextEdit
{
public:
    Transcript();

    // Rows keep their order, also while an earlier one is still entering.
    void addRow(const ConsoleMessage& message);
    // Leaves a mark in place of every secret.
    void concealSecrets();
    // Leaves one row, with that markup.
    void startOver(const QString& html);
    // In points. The rows and the place among them stay.
    void setFontSize(int size);
    void scrollToEnd();

protected:
    QMimeData* createMimeDataFromSelection() const override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct PendingRow {
        ConsoleCategory category;
        QString time;
        bool secret;
        bool isLong;
        QString text;
        int written = 0;  // so many characters of the text
        bool begun = false;
    };

    void writeSlice();
    // Gives the number of characters taken.
    int writePiece(QTextCursor& cursor, PendingRow& row);
    // After each change of width or font the layout takes a block for one line until it is in view.
    void countLines();
    void showAtTop(int position);
    int timeWidth() const;
    void placeMargin();
    void paintMargin();

    QWidget* const margin;
    int iconSide = 0;
    std::deque<PendingRow> pending;
    QTimer nextSlice;
};
