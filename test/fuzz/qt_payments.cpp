// What strangers hand to the windows: a payment URI, an amount, a payment request, and the stored
// form of a recipient.
#include "qt/payments/certificates.h"
#include "qt/payments/sendcoinsrecipient.h"
#include "qt/payments/uri.h"
#include "qt/util/units.h"
#include "serialize/streams.h"
#include "util/args.h"

#include <cstdlib>

namespace
{
void ReadUri(const QString& text)
{
    SendCoinsRecipient first, second;
    if (!GUIUtil::parseQuenaryURI(text, &first) || first.fIsAsset || first.amount < 0) return;
    first.address = "X";
    if (!GUIUtil::parseQuenaryURI(GUIUtil::formatQuenaryURI(first), &second) ||
        second.amount != first.amount || second.fUseQuicklock != first.fUseQuicklock) {
        std::abort();
    }
}

void ReadAmount(const QString& text)
{
    for (const int unit : QuenaryUnits::availableUnits()) {
        CAmount first = 0, second = 0;
        if (!QuenaryUnits::parse(unit, text, &first) || first < 0) continue;
        if (!QuenaryUnits::parse(unit, QuenaryUnits::format(unit, first), &second) ||
            second != first) {
            std::abort();
        }
    }
}

void ReadRequest(const QByteArray& bytes)
{
    PaymentRequestPlus request;
    if (!request.parse(bytes)) return;
    request.getPayTo();
    request.isExpired();
    // No certificate is trusted.
    if (QString merchant; request.getMerchant(getCertStore(), merchant)) std::abort();
}

void ReadStored(const QByteArray& bytes)
{
    CDataStream stream(bytes.begin(), bytes.end(), SER_DISK, 0);
    try {
        SendCoinsRecipient().read(stream);
    } catch (const std::ios_base::failure&) {
        // The answer to a damaged record.
    }
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    if (!getCertStore()) {
        qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString&) {});
        SetArg("-rootcertificates", "");
        LoadRootCAs();
    }
    const QByteArray bytes(reinterpret_cast<const char*>(data), static_cast<int>(size));
    ReadUri(bytes);
    ReadAmount(bytes);
    ReadRequest(bytes);
    ReadStored(bytes);
    return 0;
}
