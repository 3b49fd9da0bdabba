// The message with which a second start hands a link to the running program.
#include "qt/app/handoff.h"

#include <cstdint>
#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const QByteArray bytes(reinterpret_cast<const char*>(data), static_cast<int>(size));
    QString text;
    if (handoff::decode(bytes, text) != handoff::Decoded::Complete) return 0;

    const QByteArray message = handoff::encode(text);
    if (message.size() > handoff::MAX_MESSAGE_BYTES || !bytes.startsWith(message)) std::abort();
    if (handoff::decode(message.chopped(1), text) != handoff::Decoded::Incomplete) std::abort();
    return 0;
}
