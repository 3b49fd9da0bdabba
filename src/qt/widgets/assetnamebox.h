#pragma once

#include <QComboBox>

#include <string>

// Chooses one of the assets that the wallet issued. The user may type any other name; a pop-up
// offers those that are listed.
class AssetNameBox : public QComboBox
{
    Q_OBJECT

public:
    explicit AssetNameBox(QWidget* parent = nullptr);

    // Appends those that are not listed yet, in the given order. What the user typed stays.
    // Names are exactly as the chain has them, which a QString may not be.
    void addNames(const QByteArrayList& names);
    void removeName(const std::string& name);
    // That of the listed asset which is shown, or else what was typed, without blanks around it.
    std::string name() const;
};
