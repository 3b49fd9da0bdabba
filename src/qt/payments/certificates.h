// The root certificates by which merchants are known. Window thread only.
#pragma once

#include <QString>

#include <optional>

using X509_STORE = struct x509_store_st;

namespace payments
{
class PaymentRequest;
}

// Replaces the store of the process by the given one, which it then owns, or by one with the roots
// that -rootcertificates names. Roots from a file are also those of the program's TLS connections.
void LoadRootCAs(X509_STORE* store = nullptr);
// Null before LoadRootCAs.
X509_STORE* getCertStore();

// The common name of the request's signer, if the store vouches for it. Logs why not.
std::optional<QString> AuthenticatedSigner(const payments::PaymentRequest& request,
                                           X509_STORE* store);
