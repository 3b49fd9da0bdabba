#pragma once

#include <QDialog>

#include <optional>

class CKeyID;
class QBoxLayout;
class QLabel;
class QLineEdit;
class QPlainTextEdit;
class QPushButton;
class QTabWidget;
class QValidatedLineEdit;
class WalletModel;

// Signs a text with a key of the wallet, and checks anybody's signature of a text.
//
// Window thread only. Checking needs no model. Every outcome stands in the tab's status line.
class SignVerifyMessageDialog : public QDialog
{
    Q_OBJECT

public:
    explicit SignVerifyMessageDialog(QWidget* parent = nullptr);

    void setModel(WalletModel* model);
    void setAddress_SM(const QString& address);
    void setAddress_VM(const QString& address);
    void showTab_SM(bool fShow);
    void showTab_VM(bool fShow);

protected:
    // Whoever goes on to a field has read the outcome. A click selects the whole signature.
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    // What both tabs have.
    struct Tab {
        QValidatedLineEdit* address;
        QPlainTextEdit* message;
        QLineEdit* signature;
        QLabel* status;
        QBoxLayout* addressRow;

        void setAddress(const QString& text) const;
        void report(bool success, const QString& text) const;
        void clear() const;
    };

    // The page of a tab down to its message; the suffix ends the names of its widgets.
    QBoxLayout* beginTab(Tab& tab, const QString& suffix, const QString& info);
    void endTab(QBoxLayout* layout, const Tab& tab, QPushButton* action, QPushButton* clear);
    QWidget* buildSignTab();
    QWidget* buildVerifyTab();
    // The key that the tab's address names, or nothing after saying why.
    std::optional<CKeyID> readKeyID(const Tab& tab);
    void pickAddress(const Tab& tab);
    void signMessage();
    void verifyMessage();

    WalletModel* model = nullptr;

    QTabWidget* tabWidget;
    Tab signing;
    Tab verifying;
    QValidatedLineEdit* signatureIn_VM;
};
