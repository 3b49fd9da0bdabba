#pragma once

#include "qt/dialogs/payloadform.h"

#include <QWidget>

#include <string>

class QComboBox;
class QLabel;
class QLineEdit;

// The form that registers an application.
//
// Owned by its page; window thread only.
class ApplicationsRegistry : public QWidget
{
    Q_OBJECT

public:
    // The page is the parent of the form's boxes.
    explicit ApplicationsRegistry(QWidget* page);

    void setWalletModel(WalletModel* model) { form.setModel(model); }

private:
    void createFields();
    void layOut();
    bool isCompany() const;
    void showDeveloperType();
    // Marks the first required field that is empty.
    bool invalidInput();
    void detectExist();
    void registerApplication();

    // These throw a Refusal.
    std::string readName() const;
    CAppData readApplication() const;
    Proposal propose(const CWallet& wallet) const;

    PayloadForm form;

    QLineEdit* applicationNameEdit;
    QComboBox* devTypeComboBox;
    QLineEdit* devNameEdit;
    QLineEdit* urlEdit;
    QLineEdit* logoURLEdit;
    QLineEdit* coverURLEdit;
    QLineEdit* applicationDescEdit;
    QLabel* personalNameLabel;
    QWidgetList companyWidgets;
};
