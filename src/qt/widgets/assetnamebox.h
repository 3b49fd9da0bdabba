#pragma once

#include <QComboBox>

// Chooses one of the assets that the wallet issued. The user may type any other name; a pop-up
// offers those that are listed.
class AssetNameBox : public QComboBox
{
    Q_OBJECT

public:
    explicit AssetNameBox(QWidget* parent = nullptr);

    // Appends those that are not listed yet, in the given order. What the user typed stays.
    void addNames(const QStringList& names);
    void removeName(const QString& name);
};
