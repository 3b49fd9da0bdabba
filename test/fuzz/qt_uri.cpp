// A payment link. What it asks for in coins is asked for again by the link written from it.
#include "qt/payments/sendcoinsrecipient.h"
#include "qt/payments/uri.h"

#include <cstdint>
#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const QString text =
        QString::fromUtf8(reinterpret_cast<const char*>(data), static_cast<int>(size));
    GUIUtil::requestUrlOfURI(text);
    SendCoinsRecipient read;
    if (!GUIUtil::parseQuenaryURI(text, &read)) return 0;

    // Only addresses of the wallet are ever written.
    read.address = "address";
    const QString written = GUIUtil::formatQuenaryURI(read);
    if (read.fIsAsset || read.amount < 0 || read.amount > MAX_MONEY) return 0;
    SendCoinsRecipient again;
    if (!GUIUtil::parseQuenaryURI(written, &again) || again.fIsAsset ||
        again.amount != read.amount || again.fUseQuicklock != read.fUseQuicklock) {
        std::abort();
    }
    return 0;
}
