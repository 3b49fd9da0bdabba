#pragma once

#include <string>

// Whether peers would read the signature of this text as a record of the network: the announcement
// of a masternode, a ping, a vote, a block and the like. All of these are signed like any message,
// so a signature of such a text, made for a stranger, lets him act with the key. No user writes one
// by hand.
//
// A new kind of signed record adds its form to the list in networktexts.cpp.
bool IsNetworkText(const std::string& text);
