#pragma once

#include <string>
#include <string_view>
#include <vector>

// Bytes as text without easily confused characters. The cost grows with the square of the length:
// bound texts from outside first. Work buffers are wiped, since secrets pass through here.

std::string EncodeBase58(const unsigned char* pbegin, const unsigned char* pend);
// Replaces vch. Surrounding white space is skipped, any other foreign character fails.
bool DecodeBase58(std::string_view text, std::vector<unsigned char>& vch);

// The same with a 4-byte checksum at the end. A failure leaves vch empty.
std::string EncodeBase58Check(const std::vector<unsigned char>& vch);
bool DecodeBase58Check(std::string_view text, std::vector<unsigned char>& vch);
