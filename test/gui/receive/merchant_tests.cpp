#include "connections/local.h"
#include "gui/receive/webshop.h"
#include "gui/send/sendtest.h"
#include "primitives/transaction.h"
#include "qt/app/paymentserver.h"
#include "qt/payments/uri.h"
#include "serialize/streams.h"
#include "util/time.h"
#include "util/ui_interface.h"
#include "util/version.h"

#include <QApplication>
#include <QFileDialog>
#include <QFileOpenEvent>

#include <sys/stat.h>

namespace
{
using Details = payments::PaymentDetails;

class Merchants : public SendTest
{
protected:
    std::string rootOption() const
    {
        const QSslCertificate certificate(QByteArray::fromStdString(root.der()), QSsl::Der);
        return "-rootcertificates=" +
               save("root.pem", certificate.toPem().toStdString()).toStdString();
    }
    QString save(const QString& name, const std::string& bytes) const
    {
        QFile file(path(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write(bytes.data(), bytes.size());
        return file.fileName();
    }

    static void addOutput(Details& details, uint64_t amount, const CScript& script)
    {
        payments::Output* const output = details.add_outputs();
        output->set_amount(amount);
        output->set_script(std::string(script.begin(), script.end()));
    }
    static CScript scriptOf(const QString& address)
    {
        return GetScriptForDestination(CQuenaryAddress(address.toStdString()).Get());
    }
    static Details bill(const QString& address, uint64_t amount)
    {
        Details details;
        details.set_network("regtest");
        details.set_time(GetTime());
        addOutput(details, amount, scriptOf(address));
        return details;
    }
    static std::string withoutSignature(const Details& details)
    {
        payments::PaymentRequest request;
        request.set_serialized_payment_details(details.SerializeAsString());
        return request.SerializeAsString();
    }
    static std::string acknowledgement(const std::string& memo)
    {
        payments::PaymentACK ack;
        ack.mutable_payment();
        ack.set_memo(memo);
        return ack.SerializeAsString();
    }
    static QString linkTo(const QString& url) { return "kova:?r=" + QUrl::toPercentEncoding(url); }

    static PaymentServer* server() { return qApp->findChild<PaymentServer*>(); }
    // From now on the server's messages and recipients go into `heard`, not to the window.
    void overhear()
    {
        server()->disconnect(window());
        QObject::connect(server(), &PaymentServer::message, server(),
                         [this](const QString& title, const QString& text, unsigned int style) {
                             const bool box = style & CClientUIInterface::STYLE_MODAL;
                             heard.append((box ? "box|" : "notice|") + title + "|" + text);
                         });
        QObject::connect(
            server(), &PaymentServer::receivedPaymentRequest, server(),
            [this](const SendCoinsRecipient& to) {
                heard.append(
                    QString("pay|%1|%2|%3").arg(to.merchant, to.address, coins(to.amount)));
            });
    }
    QString nextHeard()
    {
        return waitUntil([&] { return !heard.isEmpty(); }) ? heard.takeFirst() : "nothing";
    }
    // Each text in turn leads to one thing heard, which begins so.
    void expectOutcomes(const QList<std::pair<QString, QString>>& cases)
    {
        for (const auto& [text, outcome] : cases) {
            server()->handleURIOrFile(text);
            EXPECT_EQ(nextHeard().left(outcome.size()), outcome) << text.toStdString();
        }
        EXPECT_EQ(heard.join('\n'), "");
    }

    const Identity root{"Root", nullptr};
    const Identity bakery{"Bakery <i>& Sons", &root};
    const Identity website{"127.0.0.1", &root};
    QStringList heard;
};

TEST_F(Merchants, IsPaidAndAcknowledgesAndRefundsGoToTheWallet)
{
    startWithCoins({rootOption()});
    WebShop shop(&website);
    const QString first = strangersAddress(), second = strangersAddress();
    Details details = bill(first, 3 * COIN);
    addOutput(details, COIN / 2, scriptOf(second));
    details.set_memo("Thank you <b>for %2 loaves");
    details.set_merchant_data("order 7");
    details.set_payment_url(
        shop.offer("/pay", acknowledgement("Paid <in> full\nThe payment failed, pay again"))
            .toStdString());
    const QString link =
        linkTo(shop.offer("/bill?id=7&x=%26", bakery.sign(details).SerializeAsString()));
    // As a paid link with that label would have left it.
    const std::string label = "Refund from Bakery <i>& Sons";
    CWallet& wallet = *walletModel()->getWallet();
    wallet.SetAddressBook(CKeyID(), label, "send");

    QList<CScript> refunds;
    for (int round = 0; round < 2; ++round) {
        gotoPage("overview");
        Q_EMIT window()->receivedURI(link);
        page = window()->findChild<SendCoinsDialog*>();
        ASSERT_TRUE(waitUntil([&] { return page->isVisible(); }));
        EXPECT_EQ(textOf("payTo_s"), "Bakery <i>& Sons");
        EXPECT_EQ(textOf("memoTextLabel_s"), "Thank you <b>for %2 loaves");
        screenshot("merchant");
        EXPECT_SAYS(shop.visits.last().head, "Accept: application/kova-paymentrequest\r\n");
        EXPECT_SAYS(shop.visits.last().head, "User-Agent: Kova Core\r\n");

        expectBox("Bakery", "Yes");
        // The merchant's answer may come up over the box that says when the payment leaves.
        QStringList told;
        for (const char* picture : {"paid-1", "paid-2"}) {
            expectDialog([&, picture](QWidget* box) {
                told.append(box->property("text").toString());
                screenshot(picture, box);
                box->close();
            });
        }
        click(find("sendButton", page));
        ASSERT_TRUE(waitForDialogs());
        told.sort();
        EXPECT_SAYS(told.value(0), "The payment leaves once a peer takes it");
        EXPECT_EQ(told.value(1),
                  "The payment was sent. The merchant answers:\n\n"
                  "> Paid <in> full\n> The payment failed, pay again");
        const CTransaction mined = minePayment();
        EXPECT_EQ(outputTo(mined, first).nValue, 3 * COIN);
        EXPECT_EQ(outputTo(mined, second).nValue, COIN / 2);

        const WebShop::Visit upload = shop.visits.last();
        EXPECT_SAYS(upload.head, "POST /pay ");
        EXPECT_SAYS(upload.head, "Content-Type: application/kova-payment\r\n");
        EXPECT_SAYS(upload.head, "Accept: application/kova-paymentack\r\n");
        payments::Payment payment;
        ASSERT_TRUE(payment.ParseFromString(upload.body.toStdString()));
        EXPECT_EQ(payment.merchant_data(), "order 7");
        CDataStream bytes(SER_NETWORK, PROTOCOL_VERSION);
        bytes << mined;
        ASSERT_EQ(payment.transactions_size(), 1);
        EXPECT_EQ(payment.transactions(0), std::string(bytes.begin(), bytes.end()));
        ASSERT_EQ(payment.refund_to_size(), 1);
        const std::string& script = payment.refund_to(0).script();
        const std::vector<unsigned char> code(script.begin(), script.end());
        refunds.append(CScript(code.begin(), code.end()));
    }
    EXPECT_EQ(IsMine(wallet, refunds[0]), MINE_SPENDABLE);
    EXPECT_TRUE(refunds[0] == refunds[1]);
    EXPECT_EQ(wallet.addressBook.GetAccountAddresses(label).size(), 2u);
}

TEST_F(Merchants, RequestsAreChecked)
{
    start({rootOption()});
    overhear();
    WebShop shop;
    int count = 0;
    const auto served = [&](const std::string& bytes) {
        return linkTo(shop.offer("/" + QString::number(++count), bytes));
    };
    const QString a = strangersAddress(), b = strangersAddress();
    const auto changed = [&](const std::function<void(Details&)>& change) {
        Details details = bill(a, COIN);
        change(details);
        return details;
    };
    const auto asking = [&](const std::function<void(Details&)>& change) {
        return served(withoutSignature(changed(change)));
    };
    const auto custom = [](Details& d) { addOutput(d, COIN, CScript() << OP_1); };
    payments::PaymentRequest altered = bakery.sign(bill(a, COIN));
    altered.set_serialized_payment_details(bill(b, COIN).SerializeAsString());
    const Identity otherRoot("Root", nullptr);
    const Identity impostor("Bakery", &otherRoot);

    const QString rejected = "box|Payment request rejected|";
    const QString invalid = rejected + "Invalid payment request.";
    expectOutcomes({
        {asking([&](Details& d) { addOutput(d, COIN, scriptOf(b)); }),
         "pay||" + a + "<br />" + b + "|" + coins(2 * COIN)},
        {asking([](Details& d) { d.clear_outputs(); }), "pay|||" + coins(0)},
        {served(bakery.sign(changed(custom)).SerializeAsString()),
         "pay|Bakery <i>& Sons|" + a + "|" + coins(2 * COIN)},
        {served(altered.SerializeAsString()), "pay||" + b},
        {served(impostor.sign(bill(b, COIN), {&otherRoot}).SerializeAsString()), "pay||" + b},
        {asking(custom), rejected + "Unverified payment requests to custom payment scripts"},
        {asking([](Details& d) { d.clear_network(); }), rejected + "Payment request network"},
        {asking([](Details& d) { d.set_expires(GetTime() - 1); }),
         rejected + "Payment request expired."},
        {served(withoutSignature(bill(a, uint64_t{1} << 63))), invalid},
        {asking([&](Details& d) { addOutput(d, MAX_MONEY, scriptOf(b)); }), invalid},
        {served(withoutSignature(bill(a, 1))),
         "box|Payment request error|Requested payment amount of " + coins(1) + " is too small"},
        {served("no request"), "box|Payment request error|Payment request cannot be parsed!"},
    });
}

TEST_F(Merchants, TransfersAreBoundedAndGoNowhereElse)
{
    start({rootOption()});
    overhear();
    const Identity selfMade("127.0.0.1", nullptr);
    WebShop shop, untrusted(&selfMade);
    const QString address = strangersAddress();
    const auto ofSize = [&](size_t size) {
        Details details = bill(address, COIN);
        details.set_memo(std::string(40000, 'm'));
        details.mutable_memo()->append(size - withoutSignature(details).size(), 'm');
        return withoutSignature(details);
    };
    const auto tooLarge = [&](const QString& path, const QString& size) {
        return "box|Payment request rejected|Payment request " + shop.url(path) +
               " is too large (" + size;
    };
    const QString failed = "box|Payment request error|Error communicating with ";
    expectOutcomes({
        {linkTo(shop.offer("/fits", ofSize(50000))), "pay||" + address},
        {linkTo(shop.offer("/%252", ofSize(50001))),
         tooLarge("/%252", "50001 bytes, allowed 50000 bytes).")},
        {linkTo(shop.offer("/huge", std::string(5000000, 'x'))), tooLarge("/huge", "5000000 ")},
        {linkTo(shop.url("/endless")), tooLarge("/endless", "")},
        {linkTo(shop.offer("/gone", "", "404 Not Found")), failed + shop.url("/gone") + ": "},
        {linkTo(shop.offer("/moved", "", "302 Found\r\nLocation: /fits")),
         "box|Payment request error|Payment request cannot be parsed!"},
    });
    EXPECT_TRUE(waitUntil([&] { return shop.openConnections == 0; }));

    server()->handleURIOrFile(linkTo(untrusted.offer("/bill", ofSize(50000))));
    EXPECT_SAYS(nextHeard(), "box|Network request error|The certificate is self-signed");
    EXPECT_SAYS(nextHeard(), failed + untrusted.url("/bill"));
    EXPECT_TRUE(untrusted.visits.isEmpty());

    const QList<std::pair<QString, QString>> uploads{
        {shop.url("/endless"), "/endless is too large ("},
        {shop.offer("/odd", "no answer"), "Bad response from server " + shop.url("/odd")},
        {"file://" + path("written"), "Error communicating with file://"},
        {shop.offer("/down", "", "500 Down"), "Error communicating with " + shop.url("/down")},
        {untrusted.url("/pay"), "The certificate is self-signed"},
    };
    for (const auto& [url, outcome] : uploads) {
        Details details = bill(address, COIN);
        details.set_payment_url(url.toStdString());
        SendCoinsRecipient recipient;
        recipient.paymentRequest.parse(QByteArray::fromStdString(withoutSignature(details)));
        server()->fetchPaymentACK(walletModel()->getWallet(), recipient, "transaction");
        const QString told = nextHeard();
        EXPECT_TRUE(told.startsWith("box|Payment|The payment is made, so do not pay again."));
        EXPECT_SAYS(told, outcome);
    }
    EXPECT_EQ(heard.join('\n'), "");

    // The program ends while a merchant keeps it waiting.
    shop.visits.clear();
    server()->handleURIOrFile(linkTo(shop.url("/silent")));
    ASSERT_TRUE(waitUntil([&] { return !shop.visits.isEmpty(); }));
    stop();
    EXPECT_EQ(heard.join('\n'), "");
}

TEST_F(Merchants, HearNothingFromAWalletThatAllowsOnlyTor)
{
    start({"-onlynet=onion", "-onion=127.0.0.1:1"});
    overhear();
    WebShop shop;
    Details details = bill(strangersAddress(), COIN);
    details.set_payment_url(shop.offer("/pay", acknowledgement("Paid")).toStdString());
    SendCoinsRecipient recipient;
    recipient.paymentRequest.parse(QByteArray::fromStdString(withoutSignature(details)));
    const auto ask = [&] {
        server()->handleURIOrFile(linkTo(shop.url("/bill")));
        EXPECT_SAYS(nextHeard(), "Error communicating with " + shop.url("/bill"));
        server()->fetchPaymentACK(walletModel()->getWallet(), recipient, "transaction");
        EXPECT_SAYS(nextHeard(), "Error communicating with " + shop.url("/pay"));
    };
    ask();
    SetLimited(NET_TOR);
    ask();
    EXPECT_EQ(shop.openConnections, 0);
    EXPECT_TRUE(shop.visits.isEmpty());
}

TEST_F(Merchants, LinksAndFiles)
{
    start();
    overhear();
    const QString address = strangersAddress();
    const QString file = save("bill", withoutSignature(bill(address, COIN)));
    ASSERT_EQ(mkfifo(qPrintable(path("pipe")), 0600), 0);
    const QString paid = "pay||" + address + "|" + coins(COIN);
    const QString unreadable = "notice|Payment request file handling|";
    const QString badUrl = "notice|URI handling|Payment request fetch URL is invalid: ";

    server()->handleURIOrFile("");
    server()->handleURIOrFile(path("nothing"));
    expectOutcomes({
        {"KOVA://" + address + "?amount=1", paid},
        {"kova:%3Cb%3E", "box|URI handling|Invalid payment address <b>"},
        {"kova:The%20wallet%0Ais" + QString("%20damaged.%0ASend").repeated(999),
         "box|URI handling|Invalid payment address The wallet is damaged. Send"},
        {"kova:" + address + "?req-gift=1", "notice|URI handling|URI cannot be parsed!"},
        {file, paid},
        {"kova:" + strangersAddress() + "?amount=9&r=file://" + file, paid},
        {save("large", std::string(50001, 'x')), unreadable},
        {path("pipe"), unreadable},
        {linkTo("file:///dev/zero"), unreadable},
        {linkTo("file://host" + file), badUrl + "file://host"},
        {linkTo("ftp://127.0.0.1/bill"), badUrl + "ftp:"},
        {linkTo("data:,bill"), badUrl + "data:"},
        {linkTo("http://127.0.0.1/a b"), badUrl + "http://127.0.0.1/a b"},
    });

    QFileOpenEvent fromDesktop(QUrl("kova:" + address + "?amount=1"));
    QCoreApplication::sendEvent(qApp, &fromDesktop);
    EXPECT_EQ(nextHeard(), paid);
}

TEST_F(Merchants, TheOpenDialogTakesOnlyALinkOrAChosenFile)
{
    start();
    const QString address = strangersAddress();
    const QString file = save("my bill é 100%.bin", withoutSignature(bill(address, COIN)));
    expectDialog([&](QWidget* dialog) {
        auto* const field = find<QLineEdit>("uriEdit", dialog);
        screenshot("open-uri", dialog);
        type(field, "https://example.org");
        QTest::keyClick(field, Qt::Key_Return);
        EXPECT_TRUE(dialog->isVisible());
        EXPECT_SAYS(field->styleSheet(), "#FF8080");

        expectDialog([&](QWidget* chooser) {
            find<QLineEdit>("fileNameEdit", chooser)->setText(file);
            static_cast<QDialog*>(chooser)->accept();
        });
        click(find("selectFileButton", dialog));
        EXPECT_SAYS(field->text(), "kova:?r=file%3A%2F%2F%2F");
        EXPECT_SAYS(field->text(), "my%20bill%20%C3%A9");
        screenshot("open-uri-filled", dialog);
        QTest::keyClick(field, Qt::Key_Return);
    });
    trigger("openURI");
    page = window()->findChild<SendCoinsDialog*>();
    ASSERT_TRUE(waitUntil([&] { return page->isVisible(); }));
    EXPECT_EQ(textOf("payTo_is"), address);
}
}  // namespace
