#include "gui/payloads/payloadtest.h"

#include "chain/chain.h"
#include "mempool/txmempool.h"
#include "qt/models/walletmodel.h"
#include "util/strencodings.h"
#include "wallet/spend/payloadsend.h"
#include "wallet/wallet.h"

#include <QComboBox>
#include <QCoreApplication>
#include <QDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QTabWidget>
#include <QTextEdit>

#include <set>

namespace
{
// The wallet picks the administrator's address, which a registration's payload names as well.
std::multiset<std::string> DescribeOutputs(const CWalletTx& wtx)
{
    std::multiset<std::string> outputs;
    for (const CTxOut& out : wtx.vout) {
        const bool own = pwalletMain->IsMine(out) != MINE_NO;
        if (own && out.vReserve == CTxOut().vReserve) continue;
        if (GetPayloadClass(out) == PAYLOAD_CHANGE_ASSET) continue;
        PayloadBytes payload = out.vReserve;
        if (GetPayloadClass(out) == PAYLOAD_REGISTER_APP) payload.resize(PAYLOAD_HEADER_BYTES);
        outputs.insert(std::to_string(out.nValue) + " to " +
                       (own ? "us" : HexStr(out.scriptPubKey)) + " with " + HexStr(payload));
    }
    return outputs;
}
}  // namespace

void PayloadPages::open(const QString& name, int tab)
{
    page = gotoPage(name);
    find<QTabWidget>("tabWidget", page)->setCurrentIndex(tab);
    QCoreApplication::processEvents();
}

void PayloadPages::fill(const Fields& fields)
{
    for (const auto& [name, text] : fields) {
        QWidget* field = find(name, page);
        if (auto* box = qobject_cast<QComboBox*>(field)) {
            // Keys would go to the pop-up with its proposals.
            box->setEditText(text);
        } else if (auto* edit = qobject_cast<QTextEdit*>(field)) {
            edit->setPlainText(text);
        } else {
            type(field, text);
        }
    }
}

void PayloadPages::choose(const QString& comboBox, int index)
{
    find<QComboBox>(comboBox, page)->setCurrentIndex(index);
}

QString PayloadPages::textOf(const QString& name) const
{
    return find(name, page)->property("text").toString().remove(QChar(0x2009));
}

void PayloadPages::press(const QString& button)
{
    click(find(button, page));
    ASSERT_TRUE(waitForDialogs());
}

void PayloadPages::expectRefusals(const QString& button, const Fields& sound,
                                  const std::vector<Refused>& cases)
{
    const size_t waiting = mempool.size();
    fill(sound);
    for (const auto& [changed, box, marked] : cases) {
        SCOPED_TRACE((box + " " + marked).toStdString());
        fill(changed);
        if (!box.isEmpty()) expectBox(box, "OK");
        press(button);
        if (!marked.isEmpty()) {
            EXPECT_EQ(find(marked, page)->styleSheet(), "background:#FF8080");
        }
        for (const auto& field : sound) {
            for (const auto& [name, text] : changed) {
                if (name == field.first) fill({field});
            }
        }
    }
    EXPECT_EQ(mempool.size(), waiting);
}

void PayloadPages::expectQuestion(const QString& textPart, const QString& button)
{
    expectDialog([=, this](QWidget* dialog) {
        auto* box = qobject_cast<QMessageBox*>(dialog);
        ASSERT_TRUE(box);
        EXPECT_TRUE(box->text().remove(QChar(0x2009)).contains(textPart))
            << box->text().toStdString();
        EXPECT_EQ(box->textFormat(), Qt::PlainText);
        const int height = g_nChainHeight;
        mine();
        EXPECT_EQ(rpc("getinfo")["blocks"].get_int(), height + 1);
        screenshot("question-" + page->objectName(), box);
        for (QAbstractButton* offered : box->buttons()) {
            if (offered->text() == button) offered->click();
        }
    });
}

void PayloadPages::encryptWallet()
{
    ASSERT_TRUE(walletModel()->setWalletEncrypted(true, PASSPHRASE));
}

void PayloadPages::expectPassphrase()
{
    expectDialog([this](QWidget* dialog) {
        type(find("passEdit1", dialog), PASSPHRASE);
        qobject_cast<QDialog*>(dialog)->accept();
    });
}

CWalletTx PayloadPages::waitingTransaction()
{
    const UniValue waiting = rpc("getrawmempool");
    if (waiting.size() != 1) throw std::runtime_error("The pool holds " + waiting.write());
    LOCK(pwalletMain->cs_wallet);
    return pwalletMain->mapWallet.at(uint256S(waiting[0].get_str()));
}

void PayloadPages::expectSameAsCommand(const std::string& method,
                                       const std::vector<std::string>& words)
{
    const CWalletTx ofForm = waitingTransaction();
    {
        LOCK(cs_main);
        mempool.clear();
    }
    rpc("abandontransaction", {ofForm.GetHash().GetHex()});
    // Beyond every lock time that it may have, or the command might make the same one again.
    mine(110);
    rpc(method, words);
    EXPECT_FALSE(DescribeOutputs(ofForm).empty());
    EXPECT_EQ(DescribeOutputs(ofForm), DescribeOutputs(waitingTransaction()));
}

std::string PayloadPages::issue(const std::string& name, const std::string& unit)
{
    CAssetData asset;
    asset.assetName = name;
    asset.shortName = "s" + name;
    asset.assetDesc = "Grain";
    asset.assetUnit = unit;
    asset.decimals = 4;
    asset.totalAmount = 1'000'000'000;
    asset.firstIssueAmount = asset.firstActualAmount = 800'000'000;
    EXPECT_TRUE(SendPayload(*pwalletMain, MakeIssue(asset, *GetNextBurn())).sent);
    mine();
    fundAdmin(asset.GetId().GetHex());
    return asset.GetId().GetHex();
}

void PayloadPages::fundAdmin(const std::string& assetId)
{
    rpc("sendtoaddress", {rpc("getassetinfo", {assetId})["adminKovaAddress"].get_str(), "1"});
    mine();
}
