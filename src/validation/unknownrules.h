#pragma once

class CBlockIndex;

// Rules that the versions of blocks signal and this program does not know: its owner is told to
// upgrade. Both need cs_main.

// For every new tip.
void CheckBlockVersions(const CBlockIndex* tip);
// When the block index is unloaded.
void ForgetBlockVersions();
