#pragma once

#include "util/allocators.h"

#include <QDialog>

#include <array>

class QCheckBox;
class QDialogButtonBox;
class QLabel;
class QLineEdit;
class WalletModel;

// The one window in which wallet passphrases are typed.
//
// What counts is what the user sees: line breaks around a text are no part of the passphrase.
//
// For one run on the window thread: setModel, then exec. The fields are wiped before the wallet is
// asked. Encryption runs on a thread that ends before accept() returns; after it the program quits.
class AskPassphraseDialog : public QDialog
{
    Q_OBJECT

public:
    enum Mode { Encrypt, UnlockForMixingOnly, Unlock, ChangePassphrase, Decrypt };

    explicit AskPassphraseDialog(Mode mode, QWidget* parent = nullptr);
    ~AskPassphraseDialog() override;

    void setModel(WalletModel* model);

public Q_SLOTS:
    void accept() override;

protected:
    // Both guess the state of Caps Lock from the keys that pass.
    bool event(QEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    enum Field { OldPassphrase, NewPassphrase, Repetition };

    void buildForm();
    void describeTask(QLabel* warningLabel);
    bool needs(Field field) const;
    void textChanged();
    void secureClearPassFields();
    void showCapsLock(bool on);

    void encrypt(const SecureString& passphrase, const SecureString& repetition);
    // Behind a box that the user cannot close.
    bool runEncryption(const SecureString& passphrase);
    void reportEncrypted();
    void changePassphrase(const SecureString& old, const SecureString& passphrase,
                          const SecureString& repetition);
    // Tells the user when they differ, or could not be typed.
    bool agree(const SecureString& passphrase, const SecureString& repetition);
    void refusePassphrase();
    // Under the title of the dialog's task.
    void reportFailure(const QString& reason);

    const Mode mode;
    WalletModel* model = nullptr;
    bool fCapsLockOn = false;

    std::array<QLineEdit*, 3> passEdits;
    QLabel* capsLabel;
    QCheckBox* mixingOnlyCheckBox;
    QDialogButtonBox* buttonBox;
};
