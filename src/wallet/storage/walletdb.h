// The records of the wallet file.
//
// A key is the name of the record's type and what tells it from others of that type. Each operation
// below writes, reads or erases the records of one type; false means that it failed.
#pragma once

#include "primitives/amount.h"
#include "util/allocators.h"
#include "wallet/storage/db.h"
#include "wallet/types.h"

#include <atomic>
#include <cstdint>
#include <list>
#include <string>
#include <vector>

class CHDChain;
class CHDPubKey;
class CMasterKey;
class CWalletTx;
struct CBlockLocator;

// Counts the changes of wallet files, so that the flushing thread sees when they have stopped.
extern std::atomic<unsigned int> nWalletDBUpdated;
// The largest number of an accounting entry so far.
extern std::atomic<uint64_t> nAccountingEntrySeq;

// Stored beside a private key, it shows damage to either of the two.
uint256 KeyCheckHash(const CPubKey& vchPubKey, const CPrivKey& vchPrivKey);

// Whether the wallet's money depends on records of the type.
bool IsKeyRecordType(const std::string& strType);

// In the file while its free pages may still hold keys from before the encryption. A rewrite leaves
// them behind, and this record with them.
inline const std::string REWRITE_PENDING = "rewritepending";
// The same as the file holds it.
inline constexpr char REWRITE_PENDING_RECORD[] = "\x0erewritepending";

// The type of the records of transactions that were set aside.
inline const std::string TX_ASIDE = "txaside";

// What one pass over the records found.
class CWalletScanState
{
public:
    unsigned int nPlainKeys = 0;
    unsigned int nCryptedKeys = 0;
    unsigned int nKeyMetas = 0;
    bool fEncrypted = false;
    bool fNeedReorder = false;  // something has no order position
    int nFileVersion = 0;
    std::vector<uint256> vTxToUpgrade;  // repaired while reading, to be written back
};

// Applies one record to the wallet, whose lock the caller holds. For a transaction it holds cs_main
// as well. strErr is for the log.
bool ReadKeyValue(CWallet* pwallet, CDataStream& ssKey, CDataStream& ssValue, CWalletScanState& wss,
                  std::string& strType, std::string& strErr);

class CWalletDB : public CDB
{
public:
    using CDB::CDB;

    bool WriteName(const std::string& strAddress, const std::string& strName);
    bool EraseName(const std::string& strAddress);
    bool WritePurpose(const std::string& strAddress, const std::string& purpose);
    bool ErasePurpose(const std::string& strAddress);
    bool WriteDestData(const std::string& address, const std::string& key,
                       const std::string& value);
    bool EraseDestData(const std::string& address, const std::string& key);

    bool WriteTx(const uint256& hash, const CWalletTx& wtx);
    bool EraseTx(const uint256& hash);
    // A transaction that the wallet is to find anew in the blocks. Its record waits there for its
    // notes. One that waits already keeps its notes.
    bool SetTxAside(const uint256& hash, const CWalletTx& wtx);
    bool ReadTxAside(const uint256& hash, CWalletTx& wtx);
    bool EraseTxAside(const uint256& hash);
    std::vector<CWalletTx> ReadTxsAside();

    // A key is written once: these fail when it is in the file, unless what is there is damaged.
    // The encrypted form takes the place of the plain one.
    bool WriteKey(const CPubKey& vchPubKey, const CPrivKey& vchPrivKey,
                  const CKeyMetadata& keyMeta);
    bool WriteCryptedKey(const CPubKey& vchPubKey,
                         const std::vector<unsigned char>& vchCryptedSecret,
                         const CKeyMetadata& keyMeta, bool fDamaged = false);
    bool WriteMasterKey(uint32_t nID, const CMasterKey& kMasterKey);
    bool WriteCScript(const uint160& hash, const CScript& redeemScript);
    bool WriteWatchOnly(const CScript& script);
    bool EraseWatchOnly(const CScript& script);
    bool WriteDefaultKey(const CPubKey& vchPubKey);

    // A derived key is always the same: it takes the place of what a damaged file has left of it.
    bool WriteHDPubKey(const CHDPubKey& hdPubKey, const CKeyMetadata& keyMeta);
    bool WriteHDChain(const CHDChain& chain);
    bool WriteCryptedHDChain(const CHDChain& chain);

    bool WritePool(int64_t nPool, const CKeyPool& keypool);
    bool ErasePool(int64_t nPool);

    // How far the wallet knows the chain.
    bool WriteBestBlock(const CBlockLocator& locator);
    bool ReadBestBlock(CBlockLocator& locator);

    bool WriteOrderPosNext(int64_t nOrderPosNext);
    bool WriteMinVersion(int nVersion);

    bool ReadAccount(const std::string& strAccount, CAccount& account);
    bool WriteAccount(const std::string& strAccount, const CAccount& account);
    // False also for an entry whose texts are too long to be read again.
    bool WriteAccountingEntry(uint64_t nAccEntryNum, const CAccountingEntry& acentry);
    // Under the next entry number.
    bool WriteAccountingEntry_Backend(const CAccountingEntry& acentry);
    // "*" stands for all accounts. Both throw std::runtime_error when the file cannot be read.
    void ListAccountCreditDebit(const std::string& strAccount,
                                std::list<CAccountingEntry>& acentries);
    CAmount GetAccountCreditDebit(const std::string& strAccount);

    WalletLoadResult LoadWallet(CWallet* pwallet);
    WalletLoadResult FindWalletTx(CWallet* pwallet, std::vector<uint256>& vTxHash,
                                  std::vector<CWalletTx>& vWtx);
    // Sets all transactions aside and gives them.
    WalletLoadResult ZapWalletTx(CWallet* pwallet, std::vector<CWalletTx>& vWtx);
    // Gives order positions, by time, to what has none.
    WalletLoadResult ReorderTransactions(CWallet* pwallet);

    // Puts a file of what can still be read in the place of a damaged one, which is kept under a
    // name of its own. True when there are keys among it and all that was to be kept is stored;
    // otherwise the damaged file stays as it is.
    static bool Recover(CDBEnv& dbenv, const std::string& filename, bool fOnlyKeys);
    static bool Recover(CDBEnv& dbenv, const std::string& filename);
};
