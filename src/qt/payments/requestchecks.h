// What a merchant's request must pass before the user sees it. Window thread only; every refusal
// is logged.
#pragma once

#include <QString>

#include <optional>

class PaymentRequestPlus;
class SendCoinsRecipient;

// For a request from anywhere, and for a merchant's other answers.
constexpr qint64 BIP70_MAX_PAYMENTREQUEST_SIZE = 50000;

// The words of an error box, as plain text.
struct RequestRefusal {
    QString title;
    QString text;
};

bool verifySize(qint64 size);

// A link can name any path, so only a regular file is read, and no more of it than is allowed.
bool readPaymentRequestFromFile(const QString& fileName, PaymentRequestPlus& request);

// Fills a fresh recipient with the request, its memo, its sum, its addresses and the merchant, if
// the root certificates vouch for one. After a refusal the recipient is of no use.
std::optional<RequestRefusal> processPaymentRequest(const PaymentRequestPlus& request,
                                                    SendCoinsRecipient& recipient, int displayUnit);
