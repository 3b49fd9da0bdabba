#pragma once

#include "qt/window/syncestimate.h"

#include <QDateTime>
#include <QPointer>
#include <QWidget>

class QLabel;
class QProgressBar;
class QPropertyAnimation;
class QPushButton;

// The layer that covers its parent while the chain is far behind, and says how far.
//
// It keeps the size of its parent, slides up over it and down out of it. Meanwhile no key reaches
// what it covers, and Return and Escape close it. Window thread only.
class ModalOverlay : public QWidget
{
    Q_OBJECT

public:
    explicit ModalOverlay(QWidget* parent);

    void tipUpdate(int count, const QDateTime& blockDate, double nVerificationProgress);
    // Ignores a header that is no higher than the best so far.
    void setKnownBestHeight(int count, const QDateTime& blockDate);

    // A layer that the user has closed is shown again only at the user's request.
    void showHide(bool hide = false, bool userRequested = false);
    void toggleVisibility();
    void closeClicked();
    // From now on nothing shows it.
    void hideForever() { hiddenForGood = true; }
    bool isLayerVisible() const { return layerVisible; }

protected:
    bool eventFilter(QObject* object, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    QWidget* buildCard();
    QLayout* buildWarning();
    QLayout* buildFigures();
    void showBlocksLeft(int count);
    void keepFocus(QWidget* focused);

    QLabel* numberOfBlocksLeft;
    QLabel* newestBlockDate;
    QLabel* percentageProgress;
    QProgressBar* progressBar;
    QLabel* progressIncreasePerH;
    QLabel* expectedTimeLeft;
    QPushButton* closeButton;
    QPropertyAnimation* const slide;
    QPointer<QWidget> covered;  // has the focus when the layer has gone

    SyncEstimate estimate;
    int bestHeaderHeight = 0;
    QDateTime bestHeaderDate;
    bool layerVisible = false;
    bool closedByUser = false;
    bool hiddenForGood = false;
};
