// Certificates and signed payment requests, made on the spot.
#pragma once

#include "paymentrequest.pb.h"

#include <openssl/ec.h>
#include <openssl/evp.h>
#include <openssl/x509v3.h>

#include <memory>
#include <string>
#include <vector>

// A key and its certificate, which may issue others.
class Identity
{
public:
    // Without an issuer it signs itself. The name is stored as bytes of that ASN.1 type.
    Identity(const std::string& commonName, const Identity* issuer, long secondsLeft = 86400,
             int nameType = V_ASN1_UTF8STRING)
        : key(EVP_EC_gen("P-256"), EVP_PKEY_free), certificate(X509_new(), X509_free)
    {
        X509* const own = certificate.get();
        X509_set_version(own, X509_VERSION_3);
        X509_gmtime_adj(X509_getm_notBefore(own), -86400);
        X509_gmtime_adj(X509_getm_notAfter(own), secondsLeft);
        X509_set_pubkey(own, key.get());
        const std::string name = commonName.empty() ? "nameless" : commonName;
        X509_NAME_add_entry_by_NID(
            X509_get_subject_name(own), commonName.empty() ? NID_organizationName : NID_commonName,
            nameType, reinterpret_cast<const unsigned char*>(name.data()), name.size(), -1, 0);
        X509_EXTENSION* const authority =
            X509V3_EXT_conf_nid(nullptr, nullptr, NID_basic_constraints, "CA:TRUE");
        X509_add_ext(own, authority, -1);
        X509_EXTENSION_free(authority);

        if (!issuer) issuer = this;
        X509_set_issuer_name(own, X509_get_subject_name(issuer->certificate.get()));
        X509_sign(own, issuer->key.get(), EVP_sha256());
    }

    std::string der() const
    {
        std::string bytes(i2d_X509(certificate.get(), nullptr), '\0');
        auto* out = reinterpret_cast<unsigned char*>(bytes.data());
        i2d_X509(certificate.get(), &out);
        return bytes;
    }

    std::string keyDer() const
    {
        std::string bytes(i2d_PrivateKey(key.get(), nullptr), '\0');
        auto* out = reinterpret_cast<unsigned char*>(bytes.data());
        i2d_PrivateKey(key.get(), &out);
        return bytes;
    }

    // The request carries this certificate and then those of the chain.
    payments::PaymentRequest sign(const payments::PaymentDetails& details,
                                  const std::vector<const Identity*>& chain = {},
                                  bool sha1 = false) const
    {
        payments::X509Certificates certificates;
        certificates.add_certificate(der());
        for (const Identity* link : chain) certificates.add_certificate(link->der());

        payments::PaymentRequest request;
        request.set_pki_type(sha1 ? "x509+sha1" : "x509+sha256");
        request.set_pki_data(certificates.SerializeAsString());
        request.set_serialized_payment_details(details.SerializeAsString());
        request.set_signature("");
        const std::string bytes = request.SerializeAsString();

        const std::shared_ptr<EVP_MD_CTX> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
        unsigned char signature[128];
        size_t size = sizeof(signature);
        EVP_DigestSignInit(context.get(), nullptr, sha1 ? EVP_sha1() : EVP_sha256(), nullptr,
                           key.get());
        EVP_DigestSign(context.get(), signature, &size,
                       reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
        request.set_signature(signature, size);
        return request;
    }

private:
    std::shared_ptr<EVP_PKEY> key;
    std::shared_ptr<X509> certificate;
};
