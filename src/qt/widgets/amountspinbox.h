#pragma once

#include "qt/widgets/numberbox.h"

// Takes an amount of the coin in one of its units, or of an asset.
class AmountSpinBox : public NumberBox
{
    Q_OBJECT

public:
    explicit AmountSpinBox(QWidget* parent = nullptr);

    // Shows the same amount in that unit of the coin.
    void setDisplayUnit(int unit);
    // Empties the box.
    void setAsset(bool isAsset, int decimals, const QString& unitText);

    QValidator::State validate(QString& text, int& pos) const override;

protected:
    qint64 least() const override { return 0; }
    qint64 most() const override;
    std::optional<qint64> parse(const QString& text) const override;
    QString format(qint64 value) const override;
    QString describeFault() const override;

private:
    int unit() const { return isAsset ? assetDecimals : displayUnit; }

    int displayUnit = 0;
    bool isAsset = false;
    int assetDecimals = 0;
    QString assetUnit;
    mutable bool fromComma = false;  // the point in the text
};
