// What the tests of the overview and of the masternodes' page share.
#pragma once

#include "gui/fixture.h"

#include "keys/key.h"
#include "masternode/list.h"
#include "net/netbase.h"
#include "qt/models/optionsmodel.h"
#include "qt/models/walletmodel.h"
#include "util/random.h"
#include "wallet/wallet.h"

#include <QDialog>
#include <QTextDocumentFragment>

// Adds ways to read labels, change options and answer the question for the passphrase.
// encryptWallet and expectPassphraseDialog share the passphrase "sesame", so a change has to be
// made in both.
class PageTest : public GuiTest
{
protected:
    // What a label or a button reads; thin spaces become "'".
    QString text(const QString& name, QObject* within = nullptr) const
    {
        // Going through the property serves labels and buttons alike, without a cast to either.
        QString result = find(name, within)->property("text").toString();
        // Only the page's own "<span" formatting is taken out. Other tags, such as those in an
        // asset's name, stay in the result, so tests can see them letter for letter.
        if (result.contains("<span"))
            result = QTextDocumentFragment::fromHtml(result).toPlainText();
        return result.replace(QChar(0x2009), '\'');
    }
    testing::AssertionResult comesToRead(const QString& name, const QString& wanted,
                                         QObject* within = nullptr) const
    {
        if (waitUntil([&] { return text(name, within) == wanted; })) {
            return testing::AssertionSuccess();
        }
        // Read afresh for the message, so it may differ from the text last compared.
        return testing::AssertionFailure() << "it reads " << text(name, within).toStdString();
    }

    void setOption(OptionsModel::OptionID option, const QVariant& value)
    {
        OptionsModel* options = walletModel()->getOptionsModel();
        options->setData(options->index(option), value);
    }

    void encryptWallet() { ASSERT_TRUE(walletModel()->getWallet()->EncryptWallet("sesame")); }
    WalletModel::EncryptionStatus lockState() const { return walletModel()->getEncryptionStatus(); }
    void expectPassphraseDialog(bool answer)
    {
        // Copies the answer, because the handler runs after this function has returned.
        expectDialog([=, this](QWidget* widget) {
            auto* dialog = qobject_cast<QDialog*>(widget);
            type(find("passEdit1", dialog), "sesame");
            answer ? dialog->accept() : dialog->reject();
        });
    }

    // An entry without a collateral, last heard of so long after its start.
    static CMasternode strangeMasternode(const std::string& address, int64_t activeSeconds)
    {
        CKey key;
        key.MakeNewKey(true);
        CMasternode mn(LookupNumeric(address.c_str()), COutPoint(GetRandHash(), 0), key.GetPubKey(),
                       key.GetPubKey(), PROTOCOL_VERSION);
        mn.fTestEntry = true;
        mn.lastPing.vin = mn.vin;
        // Must come before the start is moved back. The ping keeps the present time while the
        // start goes to, say, 3600 seconds earlier, and the gap between them is the active time.
        mn.lastPing.sigTime = mn.sigTime;
        mn.sigTime -= activeSeconds;
        return mn;
    }
};
