// The steps of start-up, one file for each job, and how shutdown takes them back. Only init.cpp and
// shutdown.cpp call these.
//
// A step that returns false ends the start; the user was told why. What was done by then stays in
// place until the shutdown that follows. There every function does nothing when its step never ran.
#pragma once

#include "net/protocol.h"

#include <string>

namespace boost
{
class thread_group;
}
class CScheduler;

// What one step finds out and a later one needs.
struct StartUp {
    boost::thread_group& threads;
    CScheduler& scheduler;

    int maxConnections = 0;
    int openFiles = 0;  // as many as the system lets us have
    ServiceFlags localServices = NODE_NETWORK;
};

// Tells the user why the node cannot start, and gives false.
bool InitError(const std::string& message);
// The start goes on meanwhile: no user may be there to press OK.
void InitWarning(const std::string& message);

// setup.cpp
bool PrepareProcess(StartUp& start);
bool StartLibraries(StartUp& start);
void StopLibraries();
// Locks the data directory for as long as the process runs, and opens the log in it.
bool OpenDataDirectory(StartUp& start);
void RemovePidFile();
bool StartWorkers(StartUp& start);

// servers.cpp
bool StartServers(StartUp& start);
void InterruptServers();
void StopServers();

// settings.cpp: from the options to the settings of the node. Changes nothing outside the process.
bool ReadSettings(StartUp& start);

// network.cpp
bool SetUpNetwork(StartUp& start);
// The services that follow the chain learn where it stands.
bool TellTip(StartUp& start);
// They learn nothing while blocks are imported, or while the peers may know more: a tip that turns
// out to be the last is told now.
void TellTipThatStands();
bool StartNetwork(StartUp& start);
void InterruptNetwork();
void StopNetwork();
void StopPublishers();
void StopMasternodeNotification();

// reach.cpp
bool CheckFilesInReach(StartUp& start);
// For when the stored chain does not load: whether the disk gives its databases and last blocks.
// Else it is the disk that fails, and rebuilding would only delete what is sound. Reads them all.
bool CheckChainReadable();

// chainstate.cpp
bool LoadChainState(StartUp& start);
void WriteFeeEstimates();
void CloseChainState();

// wallet.cpp
bool CheckWalletName(StartUp& start);
bool VerifyWallet(StartUp& start);
bool LoadWallet(StartUp& start);
void LogWalletState();
// The wallet's payments that are in no block go to the pool again. Not while blocks are imported.
void OfferPayments();
void StartWallet(StartUp& start);
void FlushWallet(bool close);
void FreeWallet();

// services.cpp
bool SetUpSporks(StartUp& start);
bool StartImport(StartUp& start);
void WriteCandyFiles();
bool ReadFeatureSettings(StartUp& start);

// masternode.cpp. The settings are read before any thread that asks for them runs.
bool ReadMasternodeSettings(StartUp& start);
bool FreezeCollaterals(StartUp& start);
bool StartMasternodeServices(StartUp& start);

// caches.cpp
bool LoadCaches(StartUp& start);
void WriteCaches();

// finish.cpp
bool CheckLoadedState(StartUp& start);
bool StartMiners(StartUp& start);
void StopMiners();
bool FinishStart(StartUp& start);
