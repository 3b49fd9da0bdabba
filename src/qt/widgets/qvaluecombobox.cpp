#include "qt/widgets/qvaluecombobox.h"

QValueComboBox::QValueComboBox(QWidget* parent) : QComboBox(parent)
{
    connect(this, qOverload<int>(&QComboBox::currentIndexChanged), this,
            &QValueComboBox::valueChanged);
}

QVariant QValueComboBox::value() const
{
    return currentData();
}

void QValueComboBox::setValue(const QVariant& value)
{
    setCurrentIndex(findData(value));
}
