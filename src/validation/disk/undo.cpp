#include "validation/disk/undo.h"

#include "crypto/hash.h"
#include "serialize/streams.h"
#include "storage/coins.h"
#include "util/log.h"
#include "util/version.h"
#include "validation/disk/blockfiles.h"
#include "validation/disk/record.h"

// Of the data, or of its bytes.
template <typename Undo>
static uint256 UndoChecksum(const Undo& undo, const uint256& parentHash)
{
    CHashWriter hasher(SER_GETHASH, PROTOCOL_VERSION);
    hasher << parentHash << undo;
    return hasher.GetHash();
}

bool UndoWriteToDisk(const CDataStream& undo, CDiskBlockPos& pos, const uint256& parentHash,
                     const std::array<unsigned char, 4>& messageStart, bool mayWait)
{
    const uint256 checksum = UndoChecksum(undo, parentHash);
    return WriteRecord("rev", pos, messageStart, {undo.data(), undo.size()},
                       {reinterpret_cast<const char*>(checksum.begin()), checksum.size()}, mayWait);
}

bool UndoReadFromDisk(CBlockUndo& undo, const CDiskBlockPos& pos, const uint256& parentHash)
{
    CAutoFile file(OpenUndoFile(pos, true).release(), SER_DISK, CLIENT_VERSION);
    if (file.IsNull()) return LogPrintError("%s: OpenBlockFile failed", "UndoReadFromDisk");
    uint256 checksum;
    try {
        file >> undo >> checksum;
    } catch (const std::exception& e) {
        return LogPrintError("%s: Deserialize or I/O error - %s", "UndoReadFromDisk", e.what());
    }
    if (checksum != UndoChecksum(undo, parentHash)) {
        return LogPrintError("%s: Checksum mismatch", "UndoReadFromDisk");
    }
    return true;
}

bool ApplyTxInUndo(const CTxInUndo& undo, CCoinsViewCache& view, const COutPoint& out)
{
    const CCoins* const known = view.AccessCoins(out.hash);
    const bool missing = !known || known->vout.empty();
    const bool wasLast = undo.nHeight != 0;
    const char* fault = nullptr;
    if (missing && !wasLast) {
        fault = "undo data adding output to missing transaction";
    } else if (!missing && wasLast) {
        fault = "undo data overwriting existing transaction";
    } else if (!missing && known->IsAvailable(out.n)) {
        fault = "undo data overwriting existing output";
    }

    if (!missing && !wasLast) {
        view.RestoreOutput(out, undo.txout);
    } else {
        CCoinsModifier coins = view.ModifyCoins(out.hash);
        coins->Clear();
        coins->fCoinBase = undo.fFromCoinbase;
        coins->nHeight = undo.nHeight;
        coins->nVersion = undo.nVersion;
        coins->vout.resize(out.n + 1);
        coins->vout[out.n] = undo.txout;
    }
    if (fault) LogPrintError("%s: %s", "ApplyTxInUndo", fault);
    return !fault;
}
