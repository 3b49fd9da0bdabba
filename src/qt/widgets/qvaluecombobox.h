#pragma once

#include <QComboBox>
#include <QVariant>

// A combo box whose value is the data of the chosen item, not its text.
class QValueComboBox : public QComboBox
{
    Q_OBJECT
    Q_PROPERTY(QVariant value READ value WRITE setValue NOTIFY valueChanged USER true)

public:
    explicit QValueComboBox(QWidget* parent = nullptr);

    // Invalid while nothing is chosen.
    QVariant value() const;
    // A value that no item has leaves nothing chosen.
    void setValue(const QVariant& value);

Q_SIGNALS:
    void valueChanged();
};
