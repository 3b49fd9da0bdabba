// The payload of an output, as any transaction from the network can carry it.
#include "payload/payload.h"

#include <cstdlib>

// A payload that can be read can be written again, and then reads as the same payload.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const std::optional<Payload> payload = ReadPayload({data, data + size});
    if (!payload || payload->record.index() == 0) return 0;
    const std::vector<unsigned char> written = WritePayload(*payload);
    if (ReadPayload(written) != payload || !IsInOwnForm(written)) std::abort();
    return 0;
}
