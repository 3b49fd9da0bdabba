#include "qt/dialogs/askpassphrasedialog.h"

#include "qt/models/walletmodel.h"
#include "qt/util/backgroundjob.h"
#include "qt/util/forms.h"
#include "qt/util/guiutil.h"
#include "qt/util/messagebox.h"
#include "qt/widgets/buttons.h"
#include "util/cleanse.h"
#include "util/log.h"
#include "wallet/keys/hdkeys.h"
#include "wallet/keys/keepass.h"
#include "wallet/storage/backup.h"
#include "wallet/wallet.h"

#include <QApplication>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QToolTip>

#include <algorithm>
#include <string_view>

using namespace GUIUtil;

static constexpr int MAX_PASSPHRASE_LENGTH = 1024;

static constexpr std::string_view LINE_BREAKS = "\r\n";

// Without the line breaks around it, which are pasted along unseen.
static SecureString readPassphrase(const QLineEdit* field)
{
    QByteArray utf8 = field->text().toUtf8();
    std::string_view text(utf8.constData(), utf8.size());
    text.remove_prefix(std::min(text.find_first_not_of(LINE_BREAKS), text.size()));
    const SecureString passphrase(text.substr(0, text.find_last_not_of(LINE_BREAKS) + 1));
    memory_cleanse(utf8.data(), utf8.size());
    return passphrase;
}

static void secureClearLineEdit(QLineEdit* field)
{
    field->setText(QString(field->text().size(), ' '));
    field->clear();
}

AskPassphraseDialog::AskPassphraseDialog(Mode mode, QWidget* parent) : QDialog(parent), mode(mode)
{
    setObjectName("AskPassphraseDialog");
    buildForm();
    textChanged();
}

AskPassphraseDialog::~AskPassphraseDialog()
{
    secureClearPassFields();
}

void AskPassphraseDialog::buildForm()
{
    auto* warningLabel = named<QLabel>("warningLabel");
    warningLabel->setTextFormat(Qt::RichText);
    warningLabel->setWordWrap(true);
    warningLabel->setMinimumWidth(460);
    describeTask(warningLabel);

    auto* fields = new QGridLayout;
    fields->setSpacing(10);
    capsLabel = withRole("warning", named<QLabel>("capsLabel"));
    capsLabel->setAlignment(Qt::AlignCenter);
    mixingOnlyCheckBox =
        withToolTip(tr("Serves to disable the trivial sendmoney when OS account compromised. "
                       "Provides no real security."),
                    named<QCheckBox>("mixingOnlyCheckBox", tr("Only for mixing via Mixwell")));
    buttonBox = okCancelButtons(this);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(24, 20, 24, 20);
    layout->setSpacing(14);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->addWidget(warningLabel);
    layout->addLayout(fields);

    const QString captions[] = {
        mode == ChangePassphrase ? tr("Old passphrase") : tr("Enter passphrase"),
        tr("New passphrase"), tr("Repeat new passphrase")};
    for (const Field field : {OldPassphrase, NewPassphrase, Repetition}) {
        auto* edit = passEdits[field] = named<QLineEdit>(QString("passEdit%1").arg(field + 1));
        edit->setEchoMode(QLineEdit::Password);
        edit->setMaxLength(MAX_PASSPHRASE_LENGTH);
        edit->setContextMenuPolicy(Qt::NoContextMenu);
        edit->installEventFilter(this);
        connect(edit, &QLineEdit::textChanged, this, &AskPassphraseDialog::textChanged);

        auto* caption = captionFor(edit, QString("passLabel%1").arg(field + 1), captions[field]);
        fields->addWidget(caption, field, 0);
        fields->addWidget(edit, field, 1);
        caption->setVisible(needs(field));
        edit->setVisible(needs(field));
    }
    fields->addWidget(capsLabel, 3, 1);
    fields->addWidget(mixingOnlyCheckBox, 4, 0, 1, 2);
    layout->addWidget(buttonBox);

    mixingOnlyCheckBox->setVisible(mode == UnlockForMixingOnly);
    mixingOnlyCheckBox->setChecked(mode == UnlockForMixingOnly);
}

void AskPassphraseDialog::describeTask(QLabel* warningLabel)
{
    const auto describe = [&](const QString& title, const QString& text) {
        setWindowTitle(title);
        warningLabel->setText(text);
    };
    switch (mode) {
        case Encrypt:
            return describe(
                tr("Encrypt wallet"),
                tr("Enter the new passphrase to the wallet.<br/>Suggest use a passphrase of <b>ten "
                   "or more random characters</b>, or <b>eight or more words</b>."));
        case UnlockForMixingOnly:
        case Unlock:
            return describe(
                tr("Unlock wallet"),
                tr("This operation needs your wallet passphrase to unlock the wallet."));
        case ChangePassphrase:
            return describe(tr("Change passphrase"),
                            tr("Enter the old passphrase and new passphrase to the wallet."));
        case Decrypt:
            return describe(
                tr("Decrypt wallet"),
                tr("This operation needs your wallet passphrase to decrypt the wallet."));
    }
}

void AskPassphraseDialog::setModel(WalletModel* newModel)
{
    model = newModel;
}

bool AskPassphraseDialog::needs(Field field) const
{
    return field == OldPassphrase ? mode != Encrypt : mode == Encrypt || mode == ChangePassphrase;
}

void AskPassphraseDialog::textChanged()
{
    bool complete = true;
    for (const Field field : {OldPassphrase, NewPassphrase, Repetition}) {
        if (needs(field) && readPassphrase(passEdits[field]).empty()) complete = false;
    }
    buttonBox->button(QDialogButtonBox::Ok)->setEnabled(complete);
}

void AskPassphraseDialog::secureClearPassFields()
{
    for (QLineEdit* field : passEdits) secureClearLineEdit(field);
}

void AskPassphraseDialog::accept()
{
    if (!model) return;
    const SecureString old = readPassphrase(passEdits[OldPassphrase]);
    const SecureString passphrase = readPassphrase(passEdits[NewPassphrase]);
    const SecureString repetition = readPassphrase(passEdits[Repetition]);
    secureClearPassFields();
    passEdits[needs(OldPassphrase) ? OldPassphrase : NewPassphrase]->setFocus();

    switch (mode) {
        case Encrypt:
            return encrypt(passphrase, repetition);
        case UnlockForMixingOnly:
        case Unlock:
            return model->setWalletLocked(false, old, mixingOnlyCheckBox->isChecked())
                       ? QDialog::accept()
                       : refusePassphrase();
        case ChangePassphrase:
            return changePassphrase(old, passphrase, repetition);
        case Decrypt:
            return model->setWalletEncrypted(false, old) ? QDialog::accept() : refusePassphrase();
    }
}

void AskPassphraseDialog::encrypt(const SecureString& passphrase, const SecureString& repetition)
{
    if (passphrase.empty() || repetition.empty() || !agree(passphrase, repetition)) return;
    const QString question = tr("Warning: If you encrypt your wallet and lose your passphrase, you "
                                "will <b>LOSE ALL OF YOUR KOVA</b>!") +
                             "<br><br>" + tr("Are you sure you wish to encrypt your wallet?");
    if (!askQuestion(this, QMessageBox::Question, tr("Confirm wallet encryption"), question,
                     tr("Yes"), tr("Cancel"), Qt::RichText)) {
        return reject();
    }
    if (runEncryption(passphrase)) {
        reportEncrypted();
        QApplication::quit();
    } else {
        reportFailure(
            tr("Wallet encryption failed due to an internal error. Your wallet was not "
               "encrypted."));
    }
    QDialog::accept();
}

bool AskPassphraseDialog::runEncryption(const SecureString& passphrase)
{
    QMessageBox encryptingBox(QMessageBox::Information, tr("Encrypt wallet"),
                              tr("Encrypting the wallet, this may take a few minutes to complete, "
                                 "please be patient."),
                              QMessageBox::NoButton, this);
    encryptingBox.setObjectName("encryptingBox");
    encryptingBox.setStandardButtons(QMessageBox::NoButton);

    CWallet* const wallet = model->getWallet();
    bool encrypted = false;
    const auto encrypt = [&] {
        const bool wasEncrypted = wallet->IsCrypted();
        try {
            encrypted = wallet->EncryptWallet(passphrase);
        } catch (const std::exception& e) {
            LogPrintMessage("Encrypting the wallet: %s\n", e.what());
            // The user must not believe that the passphrase can be forgotten.
            encrypted = !wasEncrypted && wallet->IsCrypted();
        }
        return encrypted;
    };
    {
        BackgroundJob job;  // a shutdown closes the box early, and then its end waits
        job.start(encrypt, [&](bool) { encryptingBox.accept(); });
        encryptingBox.exec();
    }
    return encrypted;
}

void AskPassphraseDialog::reportEncrypted()
{
    QString text =
        "<qt>" +
        tr("Kova Core will close now to finish the encryption process. Remember that encrypting "
           "your wallet cannot fully protect your kovas from being stolen by malware infecting "
           "your computer.") +
        "<br><br><b>" +
        tr("IMPORTANT: Any previous backups you have made of your wallet file should be replaced "
           "with the newly generated, encrypted wallet file.") +
        " " + HtmlEscape2(QString::fromStdString(AdviceOnClearCopies())) + "</b>";
    if (const std::string warning = WarningOfWordsInConfigFile(); !warning.empty()) {
        text += "<br><br>" + HtmlEscape2(QString::fromStdString(warning));
    }
    text += "</qt>";
    showMessage(this, QMessageBox::Warning, tr("Wallet encrypted"), text, tr("Ok"), Qt::RichText);
}

void AskPassphraseDialog::changePassphrase(const SecureString& old, const SecureString& passphrase,
                                           const SecureString& repetition)
{
    if (!agree(passphrase, repetition)) return;
    if (!model->changePassphrase(old, passphrase)) return refusePassphrase();
    showMessage(
        this, QMessageBox::Information, tr("Passphrase changed"),
        tr("Wallet passphrase was successfully changed. Backups that were made before still "
           "open with the old one."),
        tr("Ok"));
    QDialog::accept();
}

bool AskPassphraseDialog::agree(const SecureString& passphrase, const SecureString& repetition)
{
    const bool hasLineBreak =
        passphrase.view().find_first_of(LINE_BREAKS) != std::string_view::npos;
    if (passphrase != repetition) {
        reportFailure(tr("The supplied passphrases do not match."));
    } else if (hasLineBreak) {
        reportFailure(
            tr("The new passphrase has a line break in its middle, which nobody could type."));
    } else if (MeansKeePass(passphrase)) {
        reportFailure(
            tr("With -keepass, \"keepass\" stands for the passphrase in KeePass. Choose "
               "another new passphrase: it is stored there."));
    } else {
        return true;
    }
    return false;
}

void AskPassphraseDialog::refusePassphrase()
{
    reportFailure(mode == ChangePassphrase
                      ? tr("The old passphrase was incorrect.")
                      : tr("The passphrase entered for the wallet decryption was incorrect."));
}

void AskPassphraseDialog::reportFailure(const QString& reason)
{
    const auto title = [this] {
        switch (mode) {
            case Encrypt:
                return tr("Wallet encryption failed");
            case UnlockForMixingOnly:
            case Unlock:
                return tr("Wallet unlock failed");
            case ChangePassphrase:
                return tr("Passphrase change failed");
            case Decrypt:
                return tr("Wallet decryption failed");
        }
        return QString();
    };
    showMessage(this, QMessageBox::Critical, title(), reason);
}

void AskPassphraseDialog::showCapsLock(bool on)
{
    fCapsLockOn = on;
    capsLabel->setText(on ? tr("Warning: The Caps Lock key is on!") : QString());
}

bool AskPassphraseDialog::event(QEvent* event)
{
    if (event->type() == QEvent::KeyPress &&
        static_cast<QKeyEvent*>(event)->key() == Qt::Key_CapsLock) {
        showCapsLock(!fCapsLockOn);
    }
    return QDialog::event(event);
}

bool AskPassphraseDialog::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::KeyPress) {
        const auto* key = static_cast<QKeyEvent*>(event);
        // Whatever composes letters keeps these keys, but IBus composes none in a passphrase.
        if (key->key() == Qt::Key_Multi_key ||
            (key->key() >= Qt::Key_Dead_Grave && key->key() <= Qt::Key_Dead_Longsolidusoverlay)) {
            // Below the dialog it covers no button.
            QToolTip::showText(mapToGlobal(rect().bottomLeft()),
                               tr("The accent is lost: your input method takes none in this field. "
                                  "Paste the passphrase, or choose one without accents."));
        }
        if (!key->text().isEmpty() && key->text().at(0).isLetter()) {
            const QChar letter = key->text().at(0);
            const bool shift = key->modifiers().testFlag(Qt::ShiftModifier);
            showCapsLock(letter.unicode() < 0x80 && letter.isUpper() != shift);
        }
    }
    return QDialog::eventFilter(object, event);
}
