#pragma once

#include <QDialog>

#include <memory>
#include <utility>
#include <vector>

#include "qt/models/optionsmodel.h"

class QDataWidgetMapper;
class QTimer;
struct OptionsForm;

// The modal dialog of the user's settings. Nothing is stored before OK.
class OptionsDialog : public QDialog
{
    Q_OBJECT

public:
    OptionsDialog(QWidget* parent, bool enableWallet);
    ~OptionsDialog() override;

    // Once. Not owned; without one the dialog stores nothing.
    void setModel(OptionsModel* model);

private:
    void fillChoices();
    void connectProxies();
    // The fields and the settings that they show.
    std::vector<std::pair<QWidget*, OptionsModel::OptionID>> mappings() const;
    void mapWidgets();
    void warnOfChangesThatNeedRestart();

    void submit();
    void confirmReset();
    // Which settings a reset takes away.
    QString describeReset() const;
    // Why the dialog cannot be accepted; empty when it can.
    QString fault() const;
    // The OK button and the line beside it.
    void updateStatus();
    void updateDefaultProxyNets();
    void updateDigits();

private Q_SLOTS:
    void warnOfRestart();

private:
    const std::unique_ptr<OptionsForm> ui;
    OptionsModel* model = nullptr;
    QDataWidgetMapper* const mapper;
    QTimer* const warningTimer;  // runs while a passing warning is shown
};
