#include "gui/send/sendtest.h"

#include "qt/dialogs/askpassphrasedialog.h"
#include "qt/dialogs/signverifymessagedialog.h"
#include "util/args.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTimer>
#include <QToolTip>

namespace
{
class KeysTest : public SendTest
{
protected:
    void encryptWallet()
    {
        ASSERT_TRUE(walletModel()->getWallet()->EncryptWallet(SecureString("sésame")));
    }

    QPushButton* okButton(QWidget* dialog) const
    {
        return find<QDialogButtonBox>("buttonBox", dialog)->button(QDialogButtonBox::Ok);
    }

    // Fills the fields that are given, and presses Ok.
    void enter(QWidget* dialog, const QStringList& passphrases)
    {
        for (int i = 0; i < passphrases.size(); ++i) {
            if (passphrases[i].isEmpty()) continue;
            EXPECT_FALSE(okButton(dialog)->isEnabled());
            type(find(QString("passEdit%1").arg(i + 1), dialog), passphrases[i]);
        }
        click(okButton(dialog));
    }

    void expectUnlock()
    {
        expectDialog([this](QWidget* dialog) { enter(dialog, {"sésame"}); });
    }

    std::unique_ptr<AskPassphraseDialog> open(AskPassphraseDialog::Mode mode)
    {
        auto dialog = std::make_unique<AskPassphraseDialog>(mode, window());
        dialog->setModel(walletModel());
        dialog->show();
        return dialog;
    }

    WalletModel::EncryptionStatus status() const { return walletModel()->getEncryptionStatus(); }
};
}  // namespace

TEST_F(KeysTest, EncryptsTheWalletAndQuits)
{
    expectBox("Make sure to encrypt your wallet");
    start({"-usehd=1"});
    ASSERT_TRUE(waitForDialogs());

    auto dialog = open(AskPassphraseDialog::Encrypt);
    screenshot("encrypt", dialog.get());
    expectBox("LOSE ALL OF YOUR KOVA", "Cancel");
    enter(dialog.get(), {"", "sésame", "sésame"});
    EXPECT_FALSE(dialog->isVisible());

    dialog = open(AskPassphraseDialog::Encrypt);
    expectBox("do not match");
    enter(dialog.get(), {"", "sésame", "sesame"});
    EXPECT_TRUE(dialog->isVisible());
    EXPECT_EQ(status(), WalletModel::Unencrypted);

    expectBox("LOSE ALL OF YOUR KOVA", "Yes");
    // The box that asks for patience may be gone before the test sees it.
    expectDialog([&](QWidget* box) {
        expectBox("without the passphrase, also those in " + path("data/regtest/backups"), "OK");
        if (box->objectName() != "encryptingBox") return;
        EXPECT_FALSE(box->close());
        EXPECT_TRUE(waitUntil([&] { return !box->isVisible(); }));
    });
    enter(dialog.get(), {"", "sésame", "sésame"});
    EXPECT_EQ(dialog->result(), QDialog::Accepted);
    EXPECT_TRUE(quitRequested());
    EXPECT_EQ(status(), WalletModel::Locked);
    EXPECT_TRUE(walletModel()->setWalletLocked(false, SecureString("sésame")));
}

TEST_F(KeysTest, LineBreaksThatArePastedAlongAreNoPartOfAPassphrase)
{
    start();
    ASSERT_TRUE(walletModel()->getWallet()->EncryptWallet(SecureString("old words\n")));
    const auto fill = [&](QWidget* dialog, const QStringList& texts) {
        for (int i = 0; i < texts.size(); ++i) {
            find<QLineEdit>(QString("passEdit%1").arg(i + 1), dialog)->setText(texts[i]);
        }
    };
    auto dialog = open(AskPassphraseDialog::ChangePassphrase);
    fill(dialog.get(), {"\n", "new", "new"});
    EXPECT_FALSE(okButton(dialog.get())->isEnabled());
    fill(dialog.get(), {"old words", "two\nlines", "two\nlines"});
    expectBox("line break in its middle");
    click(okButton(dialog.get()));
    fill(dialog.get(), {"old words", "\r\n new words\r\n", " new words\n"});
    expectBox("successfully changed");
    click(okButton(dialog.get()));

    EXPECT_FALSE(walletModel()->setWalletLocked(false, SecureString("new words")));
    EXPECT_TRUE(walletModel()->setWalletLocked(false, SecureString(" new words")));
    EXPECT_TRUE(walletModel()->setWalletLocked(true));
    dialog = open(AskPassphraseDialog::Unlock);
    fill(dialog.get(), {" new words\n"});
    click(okButton(dialog.get()));
    EXPECT_EQ(status(), WalletModel::Unlocked);
}

TEST_F(KeysTest, UnlocksForOnePaymentOnly)
{
    openPage();
    encryptWallet();
    const QString payee = strangersAddress();
    fillRow(0, payee, "1");

    expectDialog([&](QWidget* dialog) {
        type(find("passEdit1", dialog), "wronG");
        EXPECT_EQ(textOf("capsLabel", dialog), "Warning: The Caps Lock key is on!");
        screenshot("unlock", dialog);
        QTest::keyClick(find("passEdit1", dialog), Qt::Key_CapsLock);
        EXPECT_EQ(textOf("capsLabel", dialog), "");
        for (const Qt::Key key : {Qt::Key_Dead_Acute, Qt::Key_Multi_key}) {
            QTest::sendKeyEvent(QTest::Click, find("passEdit1", dialog), key, QString(), {});
            EXPECT_TRUE(QToolTip::text().startsWith("The accent is lost"));
            QToolTip::hideText();
            EXPECT_TRUE(waitUntil([] { return !QToolTip::isVisible(); }));
        }
        expectBox("was incorrect");
        click(okButton(dialog));
        EXPECT_TRUE(dialog->isVisible());
        EXPECT_EQ(textOf("passEdit1", dialog), "");
        dialog->close();
    });
    click(find("sendButton", page));
    EXPECT_TRUE(rpc("getrawmempool").empty());

    expectUnlock();
    expectDialog([&](QWidget* question) {
        EXPECT_EQ(status(), WalletModel::Locked)
            << "nothing waits for an answer with an open wallet";
        question->close();
    });
    click(find("sendButton", page));
    expectUnlock();
    send();
    EXPECT_EQ(status(), WalletModel::Locked);
    EXPECT_EQ(outputTo(minePayment(), payee).nValue, COIN);
}

TEST_F(KeysTest, ChangesThePassphraseAndUnlocksForMixing)
{
    start();
    encryptWallet();
    auto dialog = open(AskPassphraseDialog::ChangePassphrase);
    EXPECT_EQ(textOf("passLabel1", dialog.get()), "Old passphrase");
    screenshot("change-passphrase", dialog.get());
    const auto expectAnswer = [this](const QString& title, const QString& text) {
        expectDialog([=, this](QWidget* box) {
            EXPECT_EQ(box->windowTitle(), title);
            screenshot("change-answer-" + text, box);
            EXPECT_TRUE(qobject_cast<QMessageBox*>(box)->text().contains(text));
            box->close();
        });
    };
    expectAnswer("Passphrase change failed", "do not match");
    enter(dialog.get(), {"sésame", "new", "other"});
    expectAnswer("Passphrase change failed", "old passphrase was incorrect");
    enter(dialog.get(), {"wrong", "new", "new"});
    SetArg("-keepass", "1");
    expectAnswer("Passphrase change failed", "stands for the passphrase in KeePass");
    enter(dialog.get(), {"sésame", "keepass", "keepass"});
    EraseArg("-keepass");
    expectAnswer("Passphrase changed", "successfully changed");
    enter(dialog.get(), {"sésame", "new", "new"});
    EXPECT_FALSE(dialog->isVisible());

    dialog = open(AskPassphraseDialog::UnlockForMixingOnly);
    screenshot("unlock-mixing", dialog.get());
    enter(dialog.get(), {"new"});
    EXPECT_EQ(status(), WalletModel::UnlockedForMixingOnly);
}

TEST_F(KeysTest, SignsWhatTheCommandVerifies)
{
    start();
    const QString address = QString::fromStdString(newAddress());
    encryptWallet();
    trigger("signMessage");
    auto* dialog = find<SignVerifyMessageDialog>("SignVerifyMessageDialog");
    EXPECT_EQ(dialog->focusWidget(), find("addressIn_SM", dialog));
    screenshot("sign-empty", dialog);
    // The announcement of a masternode, which a stranger wants signed.
    QString message = "[2a00:1450::1]:82331700000000" + QString(80, 'a') + "70210";
    const auto sign = [&](const QString& signer) {
        dialog->setAddress_SM(signer);
        find<QPlainTextEdit>("messageIn_SM", dialog)->setPlainText(message);
        click(find("signMessageButton_SM", dialog));
        return textOf("statusLabel_SM", dialog);
    };
    const QString script = QString::fromStdString(CQuenaryAddress(CScriptID()).ToString());
    EXPECT_TRUE(sign(address).startsWith("This text is not signed: the network would read it"));
    screenshot("sign-refused", dialog);
    message = "I owe 5 € \n\tto the bearer";
    EXPECT_TRUE(sign("nonsense").startsWith("The entered address is invalid."));
    EXPECT_TRUE(sign(script).startsWith("The entered address does not refer to a key."));

    // The dialog is modal itself, so the passphrase is given as soon as it is asked for.
    QString passphrase;
    QTimer answering;
    QObject::connect(&answering, &QTimer::timeout, [&] {
        auto* asking = qobject_cast<AskPassphraseDialog*>(QApplication::activeModalWidget());
        if (asking) passphrase.isEmpty() ? asking->reject() : enter(asking, {passphrase});
    });
    answering.start(10);
    EXPECT_EQ(sign(address), "Wallet unlock was cancelled.");
    passphrase = "sésame";
    EXPECT_EQ(sign(strangersAddress()), "Private key for the entered address is not available.");
    EXPECT_EQ(sign(address), "<nobr>Message signed.</nobr>");
    EXPECT_EQ(status(), WalletModel::Locked);
    screenshot("sign", dialog);
    click(find("signatureOut_SM", dialog));
    EXPECT_EQ(textOf("statusLabel_SM", dialog), "");
    const QString signature = find<QLineEdit>("signatureOut_SM", dialog)->selectedText();
    EXPECT_TRUE(rpc("verifymessage",
                    {address.toStdString(), signature.toStdString(), message.toStdString()})
                    .get_bool());

    for (const char* field : {"addressIn_SM", "messageIn_SM"}) {
        EXPECT_EQ(sign(address), "<nobr>Message signed.</nobr>");
        QTest::keyClick(find(field, dialog), 'x');
        EXPECT_EQ(textOf("statusLabel_SM", dialog) + textOf("signatureOut_SM", dialog), "")
            << "the signature is not that of the edited text";
    }

    dialog->showTab_VM(false);
    const struct {
        QString message, signature, verdict;
    } cases[] = {
        {message, "", "did not match the message digest"},
        {message, "AAAAA", "could not be decoded"},
        {message + " ", signature, "Message verification failed."},
        {message, signature, "Message verified."},
    };
    for (const auto& c : cases) {
        dialog->setAddress_VM(address);
        find<QPlainTextEdit>("messageIn_VM", dialog)->setPlainText(c.message);
        find<QLineEdit>("signatureIn_VM", dialog)->setText(c.signature);
        click(find("verifyMessageButton_VM", dialog));
        EXPECT_SAYS(textOf("statusLabel_VM", dialog), c.verdict);
    }
    screenshot("verify", dialog);
    for (const char* field : {"addressIn_VM", "messageIn_VM", "signatureIn_VM"}) {
        find<QPushButton>("verifyMessageButton_VM", dialog)->click();
        EXPECT_NE(textOf("statusLabel_VM", dialog), "");
        QTest::keyClick(find(field, dialog), 'x');
        EXPECT_EQ(textOf("statusLabel_VM", dialog), "") << field;
    }
}
