#pragma once

#include "qt/window/syncestimate.h"

#include <QDateTime>
#include <QWidget>

class QLabel;
class QProgressBar;
class QPropertyAnimation;

// The layer that covers its parent while the chain is far behind, and says how far.
//
// It keeps the size of its parent, slides up over it and down out of it. Window thread only.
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

private:
    QWidget* buildCard();
    QLayout* buildWarning();
    QLayout* buildFigures();
    void showBlocksLeft(int count);

    QLabel* numberOfBlocksLeft;
    QLabel* newestBlockDate;
    QLabel* percentageProgress;
    QProgressBar* progressBar;
    QLabel* progressIncreasePerH;
    QLabel* expectedTimeLeft;
    QPropertyAnimation* const slide;

    SyncEstimate estimate;
    int bestHeaderHeight = 0;
    QDateTime bestHeaderDate;
    bool layerVisible = false;
    bool closedByUser = false;
    bool hiddenForGood = false;
};
