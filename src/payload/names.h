// The names under which applications and assets are registered: the words that are reserved, and
// the small text rules that payload checks, commands and forms share. Everything here is fixed data
// and may be used from any thread.
#pragma once

#include <string>

// The application id in the header of every asset payload, and of a payment's remark: hex texts.
extern const std::string g_strKovaAssetId;
extern const std::string g_strKovaPayId;

// Without leading and trailing spaces; tabs stay.
std::string TrimString(const std::string& text);

// Lowers A to Z only, so it is the same in every locale and leaves UTF-8 intact.
std::string ToLower(const std::string& text);

// Whether the name is reserved: it equals one of our own names, a unit or a currency, or contains
// one of the fragments that may stand in no name. Letter case does not matter.
bool IsKeyWord(const std::string& name);

// Whether something new may get such a name, as far as its length and characters go: letters, also
// those of other scripts, and behind the first one digits. Only an application's name may have
// spaces inside. An asset's short name goes by the same rule as its name.
bool IsAppName(const std::string& name);
bool IsAssetName(const std::string& name);
bool IsAssetUnit(const std::string& unit);  // letters only

// Whether the text contains a space or a tab.
bool IsContainSpace(const std::string& text);

// Whether something follows "http://" or "https://".
bool IsValidUrl(const std::string& text);
