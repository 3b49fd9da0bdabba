// masternode.conf: the masternodes that run elsewhere on collaterals of this wallet.
#pragma once

#include <iosfwd>
#include <string>
#include <vector>

class COutPoint;

// Filled once, before the node starts; after that any thread may read it.
class CMasternodeConfig
{
public:
    // The fields of a line, as written. Only the address has been checked.
    struct CMasternodeEntry {
        std::string strAlias;
        std::string strAddress;
        std::string strPrivKey;
        std::string strTxHash;
        std::string strOutputIndex;

        // What is no number counts as 0.
        COutPoint GetOutPoint() const;
    };

    // Appends the entries of the selected network's file; where there is none, writes a template.
    // Fails when it cannot be read, and at the first bad line: the error quotes that, without its
    // private key.
    bool read(std::string& strErrorText);
    bool read(std::istream& lines, std::string& strErrorText);
    void add(std::string alias, std::string address, std::string privKey, std::string txHash,
             std::string outputIndex);

    // In the order of the file.
    const std::vector<CMasternodeEntry>& entryList() const { return entries; }
    int entryCount() const { return static_cast<int>(entries.size()); }
    // The first entry with exactly this alias, or null.
    const CMasternodeEntry* find(const std::string& alias) const;
    // Names the entries of which only one can run.
    void LogClashes() const;

private:
    std::vector<CMasternodeEntry> entries;
};

// A program's entry calls masternodeConfig.read() once the network is selected, and does not start
// the node when that fails.
extern CMasternodeConfig masternodeConfig;
