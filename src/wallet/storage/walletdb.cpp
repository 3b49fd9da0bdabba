#include "wallet/storage/walletdb.h"

#include "crypto/hash.h"
#include "keys/hdchain.h"
#include "primitives/block.h"
#include "wallet/keys/crypter.h"
#include "wallet/wallettx.h"

#include <utility>

std::atomic<unsigned int> nWalletDBUpdated = 0;
std::atomic<uint64_t> nAccountingEntrySeq = 0;

// The key of a record that is one of its kind, and of one that is not.
static std::string RecordKey(const char* type)
{
    return type;
}
template <typename K>
static std::pair<std::string, K> RecordKey(const char* type, const K& key)
{
    return {type, key};
}

bool CWalletDB::WriteName(const std::string& strAddress, const std::string& strName)
{
    ++nWalletDBUpdated;
    return Write(RecordKey("name", strAddress), strName);
}

bool CWalletDB::EraseName(const std::string& strAddress)
{
    ++nWalletDBUpdated;
    return Erase(RecordKey("name", strAddress));
}

bool CWalletDB::WritePurpose(const std::string& strAddress, const std::string& purpose)
{
    ++nWalletDBUpdated;
    return Write(RecordKey("purpose", strAddress), purpose);
}

bool CWalletDB::ErasePurpose(const std::string& strAddress)
{
    ++nWalletDBUpdated;
    return Erase(RecordKey("purpose", strAddress));
}

bool CWalletDB::WriteDestData(const std::string& address, const std::string& key,
                              const std::string& value)
{
    ++nWalletDBUpdated;
    return Write(RecordKey("destdata", std::pair(address, key)), value);
}

bool CWalletDB::EraseDestData(const std::string& address, const std::string& key)
{
    ++nWalletDBUpdated;
    return Erase(RecordKey("destdata", std::pair(address, key)));
}

bool CWalletDB::WriteTx(const uint256& hash, const CWalletTx& wtx)
{
    ++nWalletDBUpdated;
    return Write(RecordKey("tx", hash), wtx);
}

bool CWalletDB::EraseTx(const uint256& hash)
{
    ++nWalletDBUpdated;
    return Erase(RecordKey("tx", hash));
}

bool CWalletDB::SetTxAside(const uint256& hash, const CWalletTx& wtx)
{
    ++nWalletDBUpdated;
    const std::pair key(TX_ASIDE, hash);
    return Exists(key) || Write(key, wtx);
}

bool CWalletDB::ReadTxAside(const uint256& hash, CWalletTx& wtx)
{
    return Read(std::pair(TX_ASIDE, hash), wtx);
}

bool CWalletDB::EraseTxAside(const uint256& hash)
{
    ++nWalletDBUpdated;
    return Erase(std::pair(TX_ASIDE, hash));
}

uint256 KeyCheckHash(const CPubKey& vchPubKey, const CPrivKey& vchPrivKey)
{
    CHash256 hasher;
    hasher.Write(vchPubKey.begin(), vchPubKey.size());
    hasher.Write(vchPrivKey.data(), vchPrivKey.size());
    uint256 hash;
    hasher.Finalize(hash.begin());
    memory_cleanse(&hasher, sizeof(hasher));
    return hash;
}

bool CWalletDB::WriteKey(const CPubKey& vchPubKey, const CPrivKey& vchPrivKey,
                         const CKeyMetadata& keyMeta)
{
    ++nWalletDBUpdated;
    return Write(RecordKey("keymeta", vchPubKey), keyMeta, false) &&
           Write(RecordKey("key", vchPubKey),
                 std::pair(vchPrivKey, KeyCheckHash(vchPubKey, vchPrivKey)), false);
}

bool CWalletDB::WriteCryptedKey(const CPubKey& vchPubKey,
                                const std::vector<unsigned char>& vchCryptedSecret,
                                const CKeyMetadata& keyMeta, bool fDamaged)
{
    ++nWalletDBUpdated;
    if (!Write(RecordKey("keymeta", vchPubKey), keyMeta) ||
        !Write(RecordKey("ckey", vchPubKey), vchCryptedSecret, fDamaged)) {
        return false;
    }
    Erase(RecordKey("key", vchPubKey));
    Erase(RecordKey("wkey", vchPubKey));
    return true;
}

bool CWalletDB::WriteMasterKey(uint32_t nID, const CMasterKey& kMasterKey)
{
    ++nWalletDBUpdated;
    return Write(RecordKey("mkey", nID), kMasterKey);
}

bool CWalletDB::WriteCScript(const uint160& hash, const CScript& redeemScript)
{
    ++nWalletDBUpdated;
    return Write(RecordKey("cscript", hash), redeemScript);
}

bool CWalletDB::WriteWatchOnly(const CScript& script)
{
    ++nWalletDBUpdated;
    return Write(RecordKey("watchs", script), '1');
}

bool CWalletDB::EraseWatchOnly(const CScript& script)
{
    ++nWalletDBUpdated;
    return Erase(RecordKey("watchs", script));
}

bool CWalletDB::WriteDefaultKey(const CPubKey& vchPubKey)
{
    ++nWalletDBUpdated;
    return Write(RecordKey("defaultkey"), vchPubKey);
}

bool CWalletDB::WriteHDChain(const CHDChain& chain)
{
    ++nWalletDBUpdated;
    return Write(RecordKey("hdchain"), chain);
}

bool CWalletDB::WriteCryptedHDChain(const CHDChain& chain)
{
    ++nWalletDBUpdated;
    if (!Write(RecordKey("chdchain"), chain)) return false;
    Erase(RecordKey("hdchain"));
    return true;
}

bool CWalletDB::WriteHDPubKey(const CHDPubKey& hdPubKey, const CKeyMetadata& keyMeta)
{
    ++nWalletDBUpdated;
    return Write(RecordKey("keymeta", hdPubKey.extPubKey.pubkey), keyMeta) &&
           Write(RecordKey("hdpubkey", hdPubKey.extPubKey.pubkey), hdPubKey);
}

bool CWalletDB::WritePool(int64_t nPool, const CKeyPool& keypool)
{
    ++nWalletDBUpdated;
    return Write(RecordKey("pool", nPool), keypool);
}

bool CWalletDB::ErasePool(int64_t nPool)
{
    ++nWalletDBUpdated;
    return Erase(RecordKey("pool", nPool));
}

// Old programs rescan when they find "bestblock" empty: they do not know every kind of record.
bool CWalletDB::WriteBestBlock(const CBlockLocator& locator)
{
    ++nWalletDBUpdated;
    Write(RecordKey("bestblock"), CBlockLocator());
    return Write(RecordKey("bestblock_nomerkle"), locator);
}

bool CWalletDB::ReadBestBlock(CBlockLocator& locator)
{
    if (Read(RecordKey("bestblock"), locator) && !locator.IsNull()) return true;
    return Read(RecordKey("bestblock_nomerkle"), locator);
}

bool CWalletDB::WriteOrderPosNext(int64_t nOrderPosNext)
{
    ++nWalletDBUpdated;
    return Write(RecordKey("orderposnext"), nOrderPosNext);
}

bool CWalletDB::WriteMinVersion(int nVersion)
{
    return Write(RecordKey("minversion"), nVersion);
}

bool CWalletDB::ReadAccount(const std::string& strAccount, CAccount& account)
{
    account.vchPubKey = CPubKey();
    return Read(RecordKey("acc", strAccount), account);
}

bool CWalletDB::WriteAccount(const std::string& strAccount, const CAccount& account)
{
    return Write(RecordKey("acc", strAccount), account);
}

bool CWalletDB::WriteAccountingEntry(uint64_t nAccEntryNum, const CAccountingEntry& acentry)
{
    try {
        CDataStream stored(SER_DISK, CLIENT_VERSION);
        stored << acentry;
        CAccountingEntry again;
        stored >> again;
    } catch (const std::exception&) {
        return false;
    }
    return Write(RecordKey("acentry", std::pair(acentry.strAccount, nAccEntryNum)), acentry);
}

bool CWalletDB::WriteAccountingEntry_Backend(const CAccountingEntry& acentry)
{
    return WriteAccountingEntry(++nAccountingEntrySeq, acentry);
}
