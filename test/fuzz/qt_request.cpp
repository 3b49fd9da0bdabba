// A merchant's request, through every check. One that passes shows the sum that it would pay.
#include "consensus/chainparams.h"
#include "qt/payments/certificates.h"
#include "qt/payments/requestchecks.h"
#include "qt/payments/sendcoinsrecipient.h"
#include "qt/util/units.h"
#include "util/args.h"

#include <google/protobuf/stubs/logging.h>

#include <cstdint>
#include <cstdlib>

static bool Prepare()
{
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString&) {});
    google::protobuf::SetLogHandler(nullptr);
    SelectParams("main");
    // So that a certificate of the corpus gets as far as its signature and name.
    SetArg("-allowselfsignedrootcertificates", "1");
    SetArg("-rootcertificates", "");
    LoadRootCAs();
    return true;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    [[maybe_unused]] static const bool prepared = Prepare();
    const QByteArray bytes(reinterpret_cast<const char*>(data), static_cast<int>(size));
    PaymentRequestPlus request;
    SendCoinsRecipient recipient;
    if (!request.parse(bytes) || processPaymentRequest(request, recipient, QuenaryUnits::Coin)) {
        return 0;
    }

    CAmount left = recipient.amount;
    for (const auto& [script, amount] : recipient.paymentRequest.getPayTo()) {
        if (amount < 0 || amount > left) std::abort();
        left -= amount;
    }
    if (left != 0 || recipient.amount > MAX_MONEY) std::abort();
    return 0;
}
