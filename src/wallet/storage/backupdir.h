// Where the wallet's automatic backups go.
#pragma once

#include <filesystem>

// The directory of -walletbackupsdir when it exists, otherwise "backups" in the network's data
// directory, which is not created here. Decided on the first call and kept; a wrong option is
// reported then. Throws the file-system error when the data directory cannot be created.
std::filesystem::path GetBackupsDir();

// Forgets the decision. Only for a change of the data directory before other threads exist.
void ClearBackupsDirCache();
