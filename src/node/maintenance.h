// The thread that keeps the masternode data, and what stands on it, up to date as time passes.
#pragma once

#include <cstdint>

class CConnman;

// Runs until it is interrupted. Returns at once in lite mode, and when it has run before.
void ThreadCheckMixwell(CConnman& connman);

// Writes mncache.dat once for each round of pings (caches.cpp). A start after a crash would else
// find pings of hours ago, and take running masternodes, its own included, for lost. No lock.
void StoreMasternodeListIfDue();

// What is due in one second of that thread; they are counted from 1, and only while the chain is
// synchronised. The caller holds no lock.
void RunMasternodeMaintenance(uint32_t second, CConnman& connman);
