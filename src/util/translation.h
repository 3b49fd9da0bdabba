#pragma once

#include <string>

// The translation of a text that the user sees, or the text itself when nobody translates.
std::string _(const char* text);
