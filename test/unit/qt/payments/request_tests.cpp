#include "merchant.h"
#include "qt/payments/certificates.h"
#include "qt/payments/paymentrequestplus.h"
#include "unit/qt/helpers.h"
#include "util/args.h"
#include "util/time.h"

#include <QSslCertificate>
#include <QTemporaryFile>

namespace
{
class Request : public testing::Test
{
protected:
    Request()
    {
        details.set_time(1);
        payments::Output* const output = details.add_outputs();
        output->set_amount(5);
        output->set_script("\x51");

        rootFile.open();
        rootFile.write(QSslCertificate(QByteArray::fromStdString(root.der()), QSsl::Der).toPem());
        rootFile.flush();
        SetArg("-rootcertificates", rootFile.fileName().toStdString());
        LoadRootCAs();
    }
    ~Request() override
    {
        EraseArg("-rootcertificates");
        EraseArg("-allowselfsignedrootcertificates");
    }

    bool Parse(const payments::PaymentRequest& message)
    {
        return request.parse(QByteArray::fromStdString(message.SerializeAsString()));
    }
    QString MerchantOf(const payments::PaymentRequest& message)
    {
        EXPECT_TRUE(Parse(message));
        QString merchant = "left over";
        const bool authenticated = request.getMerchant(getCertStore(), merchant);
        EXPECT_EQ(authenticated, !merchant.isEmpty());
        return merchant;
    }

    const Identity root{"Root", nullptr};
    const Identity shop{"Shop", &root};
    QTemporaryFile rootFile;
    payments::PaymentDetails details;
    PaymentRequestPlus request;
};

TEST_F(Request, Parsing)
{
    payments::PaymentRequest message = shop.sign(details);
    ASSERT_TRUE(Parse(message));
    const PaymentRequestPlus copy = request;

    message.set_payment_details_version(2);
    EXPECT_FALSE(Parse(message));
    EXPECT_TRUE(request.IsInitialized());
    EXPECT_TRUE(request.getPayTo().isEmpty());
    message.clear_payment_details_version();
    std::string bytes;
    EXPECT_TRUE(copy.SerializeToString(&bytes));
    EXPECT_EQ(bytes, message.SerializeAsString());
    EXPECT_EQ(copy.getPayTo(), (QList<std::pair<CScript, CAmount>>{{CScript() << OP_1, 5}}));

    message.set_serialized_payment_details("junk");
    EXPECT_FALSE(Parse(message) || request.IsInitialized());
    EXPECT_FALSE(request.parse("junk") || request.IsInitialized());
}

TEST_F(Request, Expiry)
{
    SetMockTime(1000);
    const std::pair<uint64_t, bool> cases[] = {{999, true}, {1000, false}, {1ull << 63, true}};
    for (const auto& [expires, expired] : cases) {
        details.set_expires(expires);
        ASSERT_TRUE(Parse(shop.sign(details)));
        EXPECT_EQ(request.isExpired(), expired) << expires;
    }
    SetMockTime(0);
}

TEST_F(Request, OnlyATrustedSignerIsNamed)
{
    const Identity middle("Middle", &root);
    const Identity expired("Expired", &root, -60);
    const Identity stranger("Root", nullptr);
    EXPECT_EQ(MerchantOf(shop.sign(details)), "Shop");
    EXPECT_EQ(MerchantOf(shop.sign(details, {}, true)), "Shop");
    EXPECT_EQ(MerchantOf(Identity("Far", &middle).sign(details, {&middle})), "Far");
    EXPECT_EQ(MerchantOf(Identity("Far", &middle).sign(details)), "");
    EXPECT_EQ(MerchantOf(Identity("Far", &expired).sign(details, {&expired})), "");
    EXPECT_EQ(MerchantOf(Identity("Shop", &stranger).sign(details, {&stranger})), "");

    SetArg("-rootcertificates", "");
    LoadRootCAs();
    EXPECT_EQ(MerchantOf(shop.sign(details)), "");
}

TEST_F(Request, AChangedRequestHasNoMerchant)
{
    const std::function<void(payments::PaymentRequest&)> changes[] = {
        [&](auto& message) {
            details.mutable_outputs(0)->set_amount(6);
            message.set_serialized_payment_details(details.SerializeAsString());
        },
        [](auto& message) { message.clear_signature(); },
        [](auto& message) { message.clear_pki_type(); },
        [](auto& message) { message.set_pki_type("x509+md5"); },
        [](auto& message) { message.clear_pki_data(); },
        [](auto& message) { message.set_pki_data("junk"); },
    };
    for (const auto& change : changes) {
        payments::PaymentRequest message = shop.sign(details);
        change(message);
        EXPECT_EQ(MerchantOf(message), "");
    }
}

TEST_F(Request, SelfSignedNeedsItsOption)
{
    const Identity own("Own", nullptr);
    EXPECT_EQ(MerchantOf(own.sign(details)), "");
    SetArg("-allowselfsignedrootcertificates", "1");
    EXPECT_EQ(MerchantOf(own.sign(details)), "Own");
    EXPECT_EQ(MerchantOf(Identity("Child", &own).sign(details, {&own})), "");
}

TEST_F(Request, TheNameIsReadByItsType)
{
    using namespace std::string_literals;
    const auto named = [&](const std::string& bytes, int type) {
        return MerchantOf(Identity(bytes, &root, 86400, type).sign(details));
    };
    EXPECT_EQ(named("\x91\xd1\0A"s, V_ASN1_BMPSTRING), "金A");
    EXPECT_EQ(named("bank.example\0.thief.example"s, V_ASN1_UTF8STRING), "");
    EXPECT_EQ(named("", V_ASN1_UTF8STRING), "");
}
}  // namespace
