// The text encodings that peers, RPC clients and payment links reach.
#include <cstdint>
#include <cstdlib>

#include "util/money.h"
#include "util/strencodings.h"

namespace
{
void require(bool holds)
{
    if (!holds) std::abort();
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const std::string text(data, data + size);

    require(DecodeBase64(EncodeBase64(text)) == text);
    bool invalid = false;
    const std::string base32 = EncodeBase32(data, size);
    const std::vector<unsigned char> decoded = DecodeBase32(base32.c_str(), &invalid);
    require(!invalid && std::string(decoded.begin(), decoded.end()) == text);
    DecodeBase64(text.c_str(), &invalid);
    DecodeBase32(text.c_str(), &invalid);

    require(ParseHex(HexStr(text)) == std::vector<unsigned char>(data, data + size));
    require(!IsHex(text) || ParseHex(text).size() == size / 2);
    ParseHex(text);

    int64_t amount = 0;
    if (ParseMoney(text, amount)) {
        int64_t again = -1;
        require(ParseMoney(FormatMoney(amount), again) && again == amount);
    }
    if (ParseFixedPoint(text, 8, &amount))
        require(amount >= -2000000000000000000 && amount <= 2000000000000000000);
    int32_t number = 0;
    if (ParseInt32(text, &number)) require(atoi64(text) == number);

    require(SanitizeString(text).find('<') == std::string::npos);
    FormatParagraph(text, 20, 2);
    return 0;
}
