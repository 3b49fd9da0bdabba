#include "qt/payments/certificates.h"

#include "paymentrequest.pb.h"
#include "util/options.h"

#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/x509.h>
#include <openssl/x509_vfy.h>

#include <QDateTime>
#include <QDebug>
#include <QFile>
#include <QSslCertificate>
#include <QSslConfiguration>

#include <memory>
#include <stdexcept>
#include <vector>

namespace
{
template <auto Free>
struct Freeing {
    void operator()(auto* object) const { Free(object); }
};
template <typename Object, auto Free>
using Owned = std::unique_ptr<Object, Freeing<Free>>;
using Certificate = Owned<X509, X509_free>;

void FreeStack(STACK_OF(X509) * stack)
{
    sk_X509_free(stack);
}

struct SSLVerifyError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

Owned<X509_STORE, X509_STORE_free> rootStore;

Certificate Decode(const QByteArray& der)
{
    const auto* bytes = reinterpret_cast<const unsigned char*>(der.data());
    return Certificate(d2i_X509(nullptr, &bytes, der.size()));
}

bool IsValidAt(const QSslCertificate& certificate, const QDateTime& time)
{
    return time >= certificate.effectiveDate() && time <= certificate.expiryDate();
}

void ReportInvalidCertificate(const QSslCertificate& certificate)
{
    qDebug() << "ReportInvalidCertificate: Payment server found an invalid certificate: "
             << certificate.serialNumber() << certificate.subjectInfo(QSslCertificate::CommonName)
             << certificate.subjectInfo(QSslCertificate::DistinguishedNameQualifier)
             << certificate.subjectInfo(QSslCertificate::OrganizationalUnitName);
}

QList<QSslCertificate> TrustRootsOfFile(const QString& path)
{
    qDebug().noquote()
        << QString("PaymentServer::LoadRootCAs: Using \"%1\" as trusted root certificate.")
               .arg(path);
    QFile file(path);
    const QList<QSslCertificate> roots =
        file.open(QFile::ReadOnly) ? QSslCertificate::fromDevice(&file) : QList<QSslCertificate>();
    QSslConfiguration tls = QSslConfiguration::defaultConfiguration();
    tls.setCaCertificates(roots);
    QSslConfiguration::setDefaultConfiguration(tls);
    return roots;
}

// The start of a line that says why a request is not authenticated.
QDebug Refusal()
{
    return qWarning().nospace() << "PaymentRequestPlus::getMerchant: Payment request: ";
}

const EVP_MD* DigestOf(const std::string& pkiType)
{
    if (pkiType == "x509+sha256") return EVP_sha256();
    if (pkiType == "x509+sha1") return EVP_sha1();
    if (pkiType == "none") {
        Refusal() << "pki_type == none";
    } else {
        Refusal() << "unknown pki_type " << QString::fromStdString(pkiType);
    }
    return nullptr;
}

// The signer's first. Empty when the request cannot be trusted with them.
std::vector<Certificate> ReadChain(const std::string& pkiData)
{
    payments::X509Certificates list;
    if (!list.ParseFromString(pkiData)) {
        Refusal() << "error parsing pki_data";
        return {};
    }
    const QDateTime now = QDateTime::currentDateTime();
    std::vector<Certificate> chain;
    for (const std::string& bytes : list.certificate()) {
        const QByteArray der = QByteArray::fromStdString(bytes);
        const QSslCertificate certificate(der, QSsl::Der);
        if (!IsValidAt(certificate, now)) {
            Refusal() << "certificate expired or not yet active: " << certificate;
            return {};
        }
        if (certificate.isBlacklisted()) {
            Refusal() << "certificate blacklisted: " << certificate;
            return {};
        }
        if (Certificate decoded = Decode(der)) chain.push_back(std::move(decoded));
    }
    if (chain.empty()) Refusal() << "empty certificate chain";
    return chain;
}

void VerifyChain(X509_STORE_CTX* context, X509_STORE* store, const std::vector<Certificate>& chain)
{
    const Owned<STACK_OF(X509), FreeStack> untrusted(sk_X509_new_null());
    for (size_t i = chain.size() - 1; i > 0; --i) sk_X509_push(untrusted.get(), chain[i].get());

    const bool ready = X509_STORE_CTX_init(context, store, chain[0].get(), untrusted.get()) == 1;
    if (ready && X509_verify_cert(context) == 1) return;
    const int error = X509_STORE_CTX_get_error(context);
    if (!ready || error != X509_V_ERR_DEPTH_ZERO_SELF_SIGNED_CERT ||
        !GetBoolOption("-allowselfsignedrootcertificates")) {
        throw SSLVerifyError(X509_verify_cert_error_string(error));
    }
    qDebug(
        "PaymentRequestPlus::getMerchant: Allowing self signed root certificate, because "
        "-allowselfsignedrootcertificates is true.");
}

void VerifySignature(const payments::PaymentRequest& request, const EVP_MD* digest, X509* signer)
{
    payments::PaymentRequest blank(request);
    blank.set_signature("");
    const std::string bytes = blank.SerializeAsString();
    const std::string& signature = request.signature();

    const Owned<EVP_MD_CTX, EVP_MD_CTX_free> context(EVP_MD_CTX_new());
    EVP_PKEY* const key = X509_get0_pubkey(signer);
    if (!context || !key ||
        EVP_DigestVerifyInit(context.get(), nullptr, digest, nullptr, key) != 1 ||
        EVP_DigestVerify(context.get(), reinterpret_cast<const unsigned char*>(signature.data()),
                         signature.size(), reinterpret_cast<const unsigned char*>(bytes.data()),
                         bytes.size()) != 1) {
        throw SSLVerifyError("Bad signature, invalid payment request.");
    }
}

QString CommonName(X509* certificate)
{
    const X509_NAME* const subject = X509_get_subject_name(certificate);
    const int index = X509_NAME_get_index_by_NID(subject, NID_commonName, -1);
    QByteArray name;
    if (index >= 0) {
        unsigned char* utf8 = nullptr;
        const int size = ASN1_STRING_to_UTF8(
            &utf8, X509_NAME_ENTRY_get_data(X509_NAME_get_entry(subject, index)));
        if (size > 0) name = QByteArray(reinterpret_cast<const char*>(utf8), size);
        OPENSSL_free(utf8);
    }
    // "bank.example\0.thief.example" would read as the bank's.
    if (name.isEmpty() || name.contains('\0')) {
        throw SSLVerifyError("Bad certificate, missing common name.");
    }
    return QString::fromUtf8(name);
}
}  // namespace

void LoadRootCAs(X509_STORE* store)
{
    rootStore.reset(store ? store : X509_STORE_new());
    if (store) return;

    const QString source = QString::fromStdString(GetTextOption("-rootcertificates"));
    if (source.isEmpty()) {
        qDebug(
            "PaymentServer::LoadRootCAs: Payment request authentication via X.509 certificates "
            "disabled.");
        return;
    }
    const QList<QSslCertificate> roots =
        source == "-system-" ? QSslConfiguration::systemCaCertificates() : TrustRootsOfFile(source);

    const QDateTime now = QDateTime::currentDateTime();
    int loaded = 0;
    for (const QSslCertificate& root : roots) {
        if (root.isNull()) continue;
        const Certificate decoded =
            IsValidAt(root, now) && !root.isBlacklisted() ? Decode(root.toDer()) : nullptr;
        if (decoded && X509_STORE_add_cert(rootStore.get(), decoded.get()) == 1) {
            ++loaded;
        } else {
            ReportInvalidCertificate(root);
        }
    }
    qWarning("PaymentServer::LoadRootCAs: Loaded %d root certificates", loaded);
}

X509_STORE* getCertStore()
{
    return rootStore.get();
}

std::optional<QString> AuthenticatedSigner(const payments::PaymentRequest& request,
                                           X509_STORE* store)
{
    const EVP_MD* const digest = DigestOf(request.pki_type());
    if (!digest) return std::nullopt;
    const std::vector<Certificate> chain = ReadChain(request.pki_data());
    if (chain.empty()) return std::nullopt;
    const Owned<X509_STORE_CTX, X509_STORE_CTX_free> context(X509_STORE_CTX_new());
    if (!context) {
        Refusal() << "error creating X509_STORE_CTX";
        return std::nullopt;
    }
    try {
        VerifyChain(context.get(), store, chain);
        VerifySignature(request, digest, chain[0].get());
        return CommonName(chain[0].get());
    } catch (const SSLVerifyError& error) {
        qWarning("PaymentRequestPlus::getMerchant: SSL error: %s", error.what());
        // The toolkit's TLS shares this thread's queue of errors.
        ERR_clear_error();
        return std::nullopt;
    }
}
