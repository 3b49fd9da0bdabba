#pragma once

#include <QDialog>

class QGridLayout;
class WalletModel;

// Lets the user choose one of three levels of privacy. The choice is stored and holds at once.
class UmbrixConfig : public QDialog
{
    Q_OBJECT

public:
    explicit UmbrixConfig(QWidget* parent = nullptr);

    // Before it is shown.
    void setModel(WalletModel* model) { walletModel = model; }

private:
    struct Preset;

    void addPreset(QGridLayout* grid, const Preset& preset);
    void choose(int rounds, const QString& confirmation);

    WalletModel* walletModel = nullptr;
};
