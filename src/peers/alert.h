#pragma once

#include <string>

// Warnings that the holder of the alert key spreads over the network. Any thread may ask.

// Runs the user's -alertnotify command with a warning, without waiting for it.
void NotifyAlertCommand(const std::string& message);
// The text of the weightiest alert that concerns this node, when its priority is above the given
// one.
bool GetAlertAbove(int priority, std::string& text);
