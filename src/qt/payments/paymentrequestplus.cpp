#include "qt/payments/paymentrequestplus.h"

#include "paymentrequest.pb.h"
#include "qt/payments/certificates.h"
#include "util/time.h"

#include <QDebug>

struct PaymentRequestPlus::Messages {
    payments::PaymentRequest request;
    payments::PaymentDetails details;
};

bool PaymentRequestPlus::parse(const QByteArray& data)
{
    messages.reset();
    auto parsed = std::make_shared<Messages>();
    if (!parsed->request.ParseFromArray(data.data(), data.size())) {
        qWarning("PaymentRequestPlus::parse: Error parsing payment request");
        return false;
    }
    const uint32_t version = parsed->request.payment_details_version();
    if (version > 1) {
        qWarning("PaymentRequestPlus::parse: Received up-version payment details, version=%u",
                 version);
    } else if (!parsed->details.ParseFromString(parsed->request.serialized_payment_details())) {
        qWarning("PaymentRequestPlus::parse: Error parsing payment details");
        return false;
    }
    messages = std::move(parsed);
    return version <= 1;
}

bool PaymentRequestPlus::SerializeToString(std::string* output) const
{
    return messages && messages->request.SerializeToString(output);
}

const payments::PaymentDetails& PaymentRequestPlus::getDetails() const
{
    return messages ? messages->details : payments::PaymentDetails::default_instance();
}

QList<std::pair<CScript, CAmount>> PaymentRequestPlus::getPayTo() const
{
    QList<std::pair<CScript, CAmount>> outputs;
    for (const payments::Output& output : getDetails().outputs()) {
        const auto* const script = reinterpret_cast<const unsigned char*>(output.script().data());
        outputs.append({CScript(script, script + output.script().size()),
                        static_cast<CAmount>(output.amount())});
    }
    return outputs;
}

bool PaymentRequestPlus::isExpired() const
{
    // A time too large for a signed number counts as past.
    const payments::PaymentDetails& details = getDetails();
    const auto expiry = static_cast<int64_t>(details.expires());
    if (!details.has_expires() || expiry >= GetTime()) return false;
    qWarning("PaymentServer::verifyExpired: Payment request expired \"%s\".",
             DateTimeStrFormat("%Y-%m-%d %H:%M:%S", expiry).c_str());
    return true;
}

bool PaymentRequestPlus::asksForTheSame(const PaymentRequestPlus& other) const
{
    // Each copy that a merchant makes has a time of its own.
    const auto withoutTimes = [](payments::PaymentDetails details) {
        details.set_time(0);
        details.clear_expires();
        return details.SerializeAsString();
    };
    return withoutTimes(getDetails()) == withoutTimes(other.getDetails());
}

bool PaymentRequestPlus::getMerchant(X509_STORE* certStore, QString& merchant) const
{
    const std::optional<QString> signer =
        messages ? AuthenticatedSigner(messages->request, certStore) : std::nullopt;
    merchant = signer.value_or(QString());
    return signer.has_value();
}
