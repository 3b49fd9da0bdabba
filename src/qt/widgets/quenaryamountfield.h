#pragma once

#include "primitives/amount.h"

#include <QWidget>

class AmountSpinBox;
class QLabel;
class QValueComboBox;

// Takes an amount of the coin, in a unit that the user chooses, or of one asset. Values are base
// units, from 0 to the limit of coins or assets. A text that is no amount stays, and is red.
class QuenaryAmountField : public QWidget
{
    Q_OBJECT
    Q_PROPERTY(qint64 value READ value WRITE setValue NOTIFY valueChanged USER true)

public:
    explicit QuenaryAmountField(QWidget* parent = nullptr);

    // 0 when the text is no amount. An empty field is none for the coin, but 0 for an asset.
    CAmount value() const;
    void setValue(const CAmount& value);
    // What the box shows, without the thin spaces between the digits.
    QString textValue() const;
    // Empties the box and chooses whole coins.
    void clear();

    // Switches between the coin and an asset, and empties the box.
    void updateAssetUnit(const QString& unitText, bool isAsset, int decimals);
    // The amount stays the same.
    void setDisplayUnit(int unit);
    void setSingleStep(const CAmount& step);
    void setEnabled(bool enabled);
    void setReadOnly(bool readOnly);

    // What is wrong with the text; nothing with an empty one.
    QString fault() const;
    // Marks the field with what is wrong with its text, or else with this fault; without any it
    // looks as usual.
    void setFault(const QString& fault);

Q_SIGNALS:
    void valueChanged();

private:
    void unitChanged(int index);

    AmountSpinBox* const amount;
    QValueComboBox* const unit;
    QLabel* const assetUnit;
};
