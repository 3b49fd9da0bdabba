// The language of the windows and of the node's texts.
#pragma once

#include <QString>

// "de" or "de_DE": that of -lang, else the stored one, else the system's.
QString CurrentLanguageTerritory();

// Puts the translations for that language in place of those installed before. The application
// owns them. Only before the node starts: its threads read them.
void InstallTranslators();
