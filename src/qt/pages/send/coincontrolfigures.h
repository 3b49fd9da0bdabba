#pragma once

#include <QWidget>

class QLabel;
struct CoinControlSummary;

// The seven figures about the chosen coins, each with an action that copies it. The send page and
// the coin selection dialog both show one.
class CoinControlFigures : public QWidget
{
    Q_OBJECT

public:
    explicit CoinControlFigures(QWidget* parent = nullptr);

    void showSummary(const CoinControlSummary& summary, int displayUnit);

private:
    struct Figure {
        QLabel* caption;
        QLabel* value;

        void setEnabled(bool enabled) const;
        void setToolTip(const QString& text) const;
    };

    Figure addFigure(int row, int column, const QString& name, const QString& caption,
                     const QString& copyText);

    Figure quantity, bytes, amount, dust, fee, afterFee, change;
};
