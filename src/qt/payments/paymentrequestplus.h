#pragma once

#include "primitives/amount.h"
#include "primitives/script.h"

#include <QByteArray>
#include <QList>
#include <QString>

#include <memory>
#include <string>
#include <utility>

using X509_STORE = struct x509_store_st;

// Files that read the messages include "paymentrequest.pb.h".
namespace payments
{
class PaymentDetails;
}

// A merchant's request for payment, as a value that is cheap to copy. Failures are logged.
class PaymentRequestPlus
{
public:
    // False also for a request of a later version, which stays loaded without its details.
    bool parse(const QByteArray& data);
    // The whole request, signature included. False when there is none.
    bool SerializeToString(std::string* output) const;
    bool IsInitialized() const { return messages != nullptr; }

    // Empty without a request.
    const payments::PaymentDetails& getDetails() const;
    // Unchecked, in the order of the request.
    QList<std::pair<CScript, CAmount>> getPayTo() const;
    bool isExpired() const;
    // Whether both want the same outputs for the same purpose.
    bool asksForTheSame(const PaymentRequestPlus& other) const;

    // The name of the signer, when the signature holds and its certificates lead to a root of the
    // store (payments/certificates.h). Otherwise false, and the name is empty.
    bool getMerchant(X509_STORE* certStore, QString& merchant) const;

private:
    struct Messages;
    std::shared_ptr<const Messages> messages;
};
