// What validation asks about the alerts that peers bring; message handling defines it. Any thread
// may ask.
#pragma once

#include <string>

// The text of the weightiest alert that concerns this node, when its priority is above the given
// one.
bool GetAlertAbove(int priority, std::string& text);
