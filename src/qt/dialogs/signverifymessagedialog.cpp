#include "qt/dialogs/signverifymessagedialog.h"

#include "keys/address.h"
#include "keys/key.h"
#include "keys/message_signer.h"
#include "keys/networktexts.h"
#include "keys/pubkey.h"
#include "qt/dialogs/addressbookpage.h"
#include "qt/models/walletmodel.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/widgets/addressvalidators.h"
#include "qt/widgets/buttons.h"
#include "qt/widgets/qvalidatedlineedit.h"
#include "util/log.h"
#include "util/strencodings.h"
#include "wallet/wallet.h"

#include <QApplication>
#include <QBoxLayout>
#include <QClipboard>
#include <QFocusEvent>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QToolButton>

using namespace GUIUtil;

static constexpr int SIGN_TAB = 0;
static constexpr int VERIFY_TAB = 1;

static QString unbroken(const QString& sentence)
{
    return "<nobr>" + sentence + "</nobr>";
}

static bool fetchKey(const CWallet& wallet, const CKeyID& keyID, CKey& key)
{
    try {
        return wallet.GetKey(keyID, key);
    } catch (const std::exception& e) {
        LogPrintMessage("Signing a message: %s\n", e.what());
        return false;
    }
}

void SignVerifyMessageDialog::Tab::setAddress(const QString& text) const
{
    address->setText(text);
    message->setFocus();
}

void SignVerifyMessageDialog::Tab::report(bool success, const QString& text) const
{
    status->setStyleSheet(success ? "QLabel { color: green; }" : "QLabel { color: red; }");
    status->setText(text);
}

void SignVerifyMessageDialog::Tab::clear() const
{
    address->clear();
    message->clear();
    signature->clear();
    status->clear();
    address->setFocus();
}

SignVerifyMessageDialog::SignVerifyMessageDialog(QWidget* parent) : QDialog(parent)
{
    setObjectName("SignVerifyMessageDialog");
    setWindowTitle(tr("Signatures - Sign / Verify a Message"));
    setModal(true);
    resize(780, 460);

    tabWidget = named<QTabWidget>("tabWidget");
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(24, 12, 24, 20);
    layout->addWidget(tabWidget);
    tabWidget->addTab(buildSignTab(), tr("&Sign Message"));
    tabWidget->addTab(buildVerifyTab(), tr("&Verify Message"));
    tabWidget->setCurrentIndex(VERIFY_TAB);
}

QBoxLayout* SignVerifyMessageDialog::beginTab(Tab& tab, const QString& suffix, const QString& info)
{
    auto* infoLabel = withRole("caption", plainLabel("infoLabel" + suffix));
    infoLabel->setWordWrap(true);
    infoLabel->setText(info);

    tab.address = named<QValidatedLineEdit>("addressIn" + suffix);
    auto* bookButton = addressBookButton("addressBookButton" + suffix);
    connect(bookButton, &QToolButton::clicked, this, [this, &tab] { pickAddress(tab); });
    tab.addressRow = new QHBoxLayout;
    tab.addressRow->setSpacing(6);
    tab.addressRow->addWidget(tab.address);
    tab.addressRow->addWidget(bookButton);

    tab.message = named<QPlainTextEdit>("messageIn" + suffix);
    tab.status = withRole("amount", named<QLabel>("statusLabel" + suffix));
    tab.status->setWordWrap(true);

    auto* page = new QWidget;
    auto* layout = new QVBoxLayout(page);
    layout->setContentsMargins(0, 16, 0, 0);
    layout->setSpacing(12);
    layout->addWidget(infoLabel);
    layout->addLayout(tab.addressRow);
    layout->addWidget(tab.message);
    setupAddressWidget(tab.address, page);
    return layout;
}

void SignVerifyMessageDialog::endTab(QBoxLayout* layout, const Tab& tab, QPushButton* action,
                                     QPushButton* clear)
{
    auto* buttons = new QHBoxLayout;
    buttons->setSpacing(8);
    buttons->addWidget(withRole("primary", action));
    buttons->addWidget(clear);
    buttons->addSpacing(8);
    buttons->addWidget(tab.status, 1);
    layout->addLayout(buttons);

    connect(clear, &QPushButton::clicked, this, [&tab] { tab.clear(); });
    tab.signature->setFont(fixedPitchFont());
    tab.address->installEventFilter(this);
    tab.message->installEventFilter(this);
    tab.signature->installEventFilter(this);

    // An outcome never stands beside texts that are not its own.
    const auto forgetOutcome = [this, &tab] {
        tab.status->clear();
        if (&tab == &signing) tab.signature->clear();
    };
    connect(tab.address, &QLineEdit::textChanged, this, forgetOutcome);
    connect(tab.message, &QPlainTextEdit::textChanged, this, forgetOutcome);
}

QWidget* SignVerifyMessageDialog::buildSignTab()
{
    QBoxLayout* layout = beginTab(
        signing, "_SM",
        tr("You can sign messages/agreements with your addresses to prove you can receive Kova "
           "sent to them. Be careful not to sign anything vague or random, as phishing attacks "
           "may try to trick you into signing your identity over to them. Only sign "
           "fully-detailed statements you agree to."));
    signing.address->setToolTip(tr("The Kova address to sign the message with"));
    signing.message->setToolTip(tr("Enter the message you want to sign here"));
    signing.message->setPlaceholderText(tr("Message to be signed"));

    auto* paste = pasteButton("pasteButton_SM");
    signing.addressRow->addWidget(paste);
    connect(paste, &QToolButton::clicked, this,
            [this] { signing.setAddress(QApplication::clipboard()->text()); });

    signing.signature = named<QLineEdit>("signatureOut_SM");
    signing.signature->setReadOnly(true);
    signing.signature->setPlaceholderText(tr("Click \"Sign Message\" to generate signature"));
    auto* copy = iconButton("copySignatureButton_SM", "editcopy",
                            tr("Copy the current signature to the system clipboard"));
    connect(copy, &QToolButton::clicked, this, [this] { setClipboard(signing.signature->text()); });

    auto* signatureRow = new QHBoxLayout;
    signatureRow->setSpacing(6);
    signatureRow->addWidget(signing.signature);
    signatureRow->addWidget(copy);
    layout->addWidget(withRole("caption", named<QLabel>("signatureLabel_SM", tr("Signature"))));
    layout->addLayout(signatureRow);

    auto* sign = pushButton("signMessageButton_SM", tr("Sign &Message"),
                            tr("Sign the message to prove you own this Kova address"));
    connect(sign, &QPushButton::clicked, this, &SignVerifyMessageDialog::signMessage);
    endTab(layout, signing, sign,
           pushButton("clearButton_SM", tr("Clear &All"), tr("Reset all sign message fields")));
    layout->parentWidget()->setObjectName("tabSignMessage");
    return layout->parentWidget();
}

QWidget* SignVerifyMessageDialog::buildVerifyTab()
{
    QBoxLayout* layout = beginTab(
        verifying, "_VM",
        tr("Enter the receiver's address, message (ensure you copy line breaks, spaces, tabs, etc. "
           "exactly) and signature below to verify the message. Be careful not to read more into "
           "the signature than what is in the signed message itself, to avoid being tricked by a "
           "man-in-the-middle attack. Note that this only proves the signing party receives with "
           "the address, it cannot prove sendership of any transaction!"));
    verifying.address->setToolTip(tr("The Kova address the message was signed with"));
    verifying.message->setPlaceholderText(tr("Input message"));

    verifying.signature = signatureIn_VM = named<QValidatedLineEdit>("signatureIn_VM");
    signatureIn_VM->setPlaceholderText(tr("Input signature"));
    layout->addWidget(signatureIn_VM);

    auto* verify = pushButton(
        "verifyMessageButton_VM", tr("Verify &Message"),
        tr("Verify the message to ensure it was signed with the specified Kova address"));
    connect(verify, &QPushButton::clicked, this, &SignVerifyMessageDialog::verifyMessage);
    auto* clear =
        pushButton("clearButton_VM", tr("Clear &All"), tr("Reset all verify message fields"));
    connect(clear, &QPushButton::clicked, signatureIn_VM, &QValidatedLineEdit::clear);
    connect(signatureIn_VM, &QLineEdit::textChanged, verifying.status, &QLabel::clear);
    endTab(layout, verifying, verify, clear);
    layout->parentWidget()->setObjectName("tabVerifyMessage");
    return layout->parentWidget();
}

void SignVerifyMessageDialog::setModel(WalletModel* newModel)
{
    model = newModel;
}

void SignVerifyMessageDialog::setAddress_SM(const QString& address)
{
    signing.setAddress(address);
}

void SignVerifyMessageDialog::setAddress_VM(const QString& address)
{
    verifying.setAddress(address);
}

void SignVerifyMessageDialog::showTab_SM(bool fShow)
{
    tabWidget->setCurrentIndex(SIGN_TAB);
    signing.address->setFocus();
    if (fShow) show();
}

void SignVerifyMessageDialog::showTab_VM(bool fShow)
{
    tabWidget->setCurrentIndex(VERIFY_TAB);
    verifying.address->setFocus();
    if (fShow) show();
}

void SignVerifyMessageDialog::pickAddress(const Tab& tab)
{
    if (!model) return;
    const QString address = AddressBookPage::pick(
        model->getAddressTableModel(),
        &tab == &signing ? AddressBookPage::ReceiveTab : AddressBookPage::SendTab, this);
    if (!address.isEmpty()) tab.setAddress(address);
}

std::optional<CKeyID> SignVerifyMessageDialog::readKeyID(const Tab& tab)
{
    const CQuenaryAddress address(tab.address->text().toStdString());
    if (CKeyID keyID; address.IsValid() && address.GetKeyID(keyID)) return keyID;

    if (address.IsValid()) tab.address->setValid(false);
    tab.report(false, (address.IsValid() ? tr("The entered address does not refer to a key.")
                                         : tr("The entered address is invalid.")) +
                          " " + tr("Please check the address and try again."));
    return std::nullopt;
}

void SignVerifyMessageDialog::signMessage()
{
    if (!model) return;
    signing.signature->clear();
    const std::optional<CKeyID> keyID = readKeyID(signing);
    if (!keyID) return;
    const std::string message = signing.message->toPlainText().toStdString();
    if (IsNetworkText(message)) {
        return signing.report(
            false, tr("This text is not signed: the network would read it as a record of a "
                      "masternode, and whoever wrote it could take over yours and its rewards."));
    }

    const WalletModel::UnlockContext unlocked = model->requestUnlock();
    if (!unlocked.isValid()) return signing.report(false, tr("Wallet unlock was cancelled."));

    CKey key;
    if (!fetchKey(*model->getWallet(), *keyID, key)) {
        return signing.report(false, tr("Private key for the entered address is not available."));
    }
    std::vector<unsigned char> signature;
    if (!CMessageSigner::SignMessage(message, signature, key)) {
        return signing.report(false, unbroken(tr("Message signing failed.")));
    }
    signing.report(true, unbroken(tr("Message signed.")));
    signing.signature->setText(
        QString::fromStdString(EncodeBase64(signature.data(), signature.size())));
}

void SignVerifyMessageDialog::verifyMessage()
{
    const std::optional<CKeyID> keyID = readKeyID(verifying);
    if (!keyID) return;

    const auto refuseSignature = [this](const QString& reason) {
        signatureIn_VM->setValid(false);
        verifying.report(false, reason + " " + tr("Please check the signature and try again."));
    };
    bool invalid = false;
    const std::vector<unsigned char> signature =
        DecodeBase64(signatureIn_VM->text().toUtf8().constData(), &invalid);
    if (invalid) return refuseSignature(tr("The signature could not be decoded."));

    CPubKey signer;
    if (!signer.RecoverCompact(MessageHash(verifying.message->toPlainText().toStdString()),
                               signature)) {
        return refuseSignature(tr("The signature did not match the message digest."));
    }
    const bool genuine = signer.GetID() == *keyID;
    verifying.report(
        genuine, unbroken(genuine ? tr("Message verified.") : tr("Message verification failed.")));
}

bool SignVerifyMessageDialog::eventFilter(QObject* object, QEvent* event)
{
    const bool clicked = event->type() == QEvent::MouseButtonPress;
    // The passphrase dialog gives the focus back, too.
    const bool entered = event->type() == QEvent::FocusIn &&
                         static_cast<QFocusEvent*>(event)->reason() != Qt::ActiveWindowFocusReason;
    if (clicked || entered) {
        (tabWidget->currentIndex() == SIGN_TAB ? signing : verifying).status->clear();
    }
    if (!clicked || object != signing.signature) return QDialog::eventFilter(object, event);
    signing.signature->selectAll();
    return true;
}
