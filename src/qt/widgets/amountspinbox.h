#pragma once

#include "primitives/amount.h"

#include <QAbstractSpinBox>

#include <memory>
#include <optional>

// The box of an amount field. It never holds a negative amount or one above the limit, and writes
// the amount out in full when it is left.
class AmountSpinBox : public QAbstractSpinBox
{
    Q_OBJECT

public:
    explicit AmountSpinBox(QWidget* parent = nullptr);

    // 0 when the text is no amount.
    CAmount value(bool* valid = nullptr) const;
    void setValue(const CAmount& value);
    QString textValue() const { return text().trimmed(); }

    // Shows the same amount in that unit of the coin.
    void setDisplayUnit(int unit);
    // Empties the box.
    void setAsset(bool isAsset, int decimals);
    void setSingleStep(const CAmount& newStep) { step = newStep; }

    bool event(QEvent* event) override;
    QValidator::State validate(QString& text, int& pos) const override;
    void fixup(QString& text) const override;
    void stepBy(int steps) override;

Q_SIGNALS:
    void valueChanged();
    // What was pasted is no amount, and the box stays as it was.
    void pasteRefused();

protected:
    void keyPressEvent(QKeyEvent* event) override;
    StepEnabled stepEnabled() const override;

private:
    CAmount limit() const;
    std::optional<CAmount> parse(const QString& text) const;
    QString format(CAmount amount) const;

    int displayUnit = 0;
    bool isAsset = false;
    int assetDecimals = 0;
    CAmount step = COIN / 1000;
    bool typing = false;
};

// For a press or release of the comma key, the same of the period key; otherwise null. Keyboards
// of many countries have only the comma beside the digits.
std::unique_ptr<QKeyEvent> CommaAsPeriod(const QEvent* event);
