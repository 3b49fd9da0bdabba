#pragma once

#include <QWidget>

class QSpinBox;

// Takes the months for which a payment is locked: 1 to 120, at first 6.
class LockedMonthField : public QWidget
{
    Q_OBJECT
    Q_PROPERTY(int value READ value WRITE setValue NOTIFY textChanged USER true)

public:
    explicit LockedMonthField(QWidget* parent = nullptr);

    QString text() const;
    // 0 while the box is empty; *valid is always set.
    int value(bool* valid = nullptr) const;
    void setValue(int months);

    // Whether the months are in range; marks the field accordingly.
    bool validate();
    void setValid(bool valid);

Q_SIGNALS:
    void textChanged();

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    QSpinBox* const months;
};
