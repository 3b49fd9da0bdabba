// Keeps the files of the height directory (see files.h) some hundred blocks behind the chain. They
// are made from the records of the block-tree database and from nothing else, so a missing or old
// file is simply written anew, and no thread waits for them.
#pragma once

#include "assets/candy/files.h"

#include <memory>
#include <vector>

class CBlockIndex;
class CDBIterator;

// The connected blocks and their records, as they stood at one moment.
struct CConnectedChain {
    const CBlockIndex* last = nullptr;  // null before the first block
    std::vector<int> candyHeights;      // ascending
    std::unique_ptr<CDBIterator> records;
};
CConnectedChain GetConnectedChain();

// What detail.dat says of these blocks, all of which count and are connected.
std::vector<CBlockDetailRecord> GetBlockDetails(const CConnectedChain& chain, int nFirst,
                                                int nLast);

// Makes the directory and detail.dat when they are missing, and cuts off what an interrupted write
// left there. A damaged detail.dat ends before the first bad record, and the next call of
// WriteHeightFiles writes every file anew. False when the directory cannot be used.
// Start-up calls it before any block is connected.
bool VerifyDetailFile();

// Brings the files to the last connected block. False, with an error in the log, when that failed;
// the next call does what is missing. One thread at a time; takes cs_main for moments.
bool WriteHeightFiles();
// Has the next call write every file anew. The caller holds cs_main.
void ForgetHeightFiles();

// Writes the files now and then, until it is interrupted. Shutdown writes them once more.
void ThreadWriteChangeInfo();
