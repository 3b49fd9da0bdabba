// "ubq", "ubsu", "ubf" and "ubc" from a wallet's own masternode; see mixing_node.h. A completed
// announcement is signed, and a completed transaction has the wallet's coin in its first input and
// the wallet's next key in its first output. When the session's time is up, no coin is frozen.
#include <cstdlib>

#include "keys/message_signer.h"
#include "mixing_node.h"
#include "mixwell/client.h"
#include "wallet/wallet.h"

namespace
{
const COutPoint MASTERNODE(uint256S("1"), 0);

struct Client : MixingFuzzNode {
    Client()
    {
        SetArg("-keypool", "2");
        bool fFirstRun;
        wallet.LoadWallet(fFirstRun);
        LOCK2(cs_main, wallet.cs_wallet);
        wallet.AddKeyPubKey(key, key.GetPubKey());
        CWalletTx wtx(&wallet, MakeCoins(0));
        wtx.hashBlock = chainActive.Tip()->GetBlockHash();
        wtx.nIndex = 1;
        coin = COutPoint(wtx.GetHash(), 0);
        wallet.AddToWallet(wtx, false, nullptr);
        pwalletMain = &wallet;
    }
    ~Client()
    {
        pwalletMain = nullptr;
        CWallet::Flush(true);
    }

    CDataStream Signed(CUmbrixQueue queue) const
    {
        queue.masternodeVin.prevout = MASTERNODE;
        CMessageSigner::SignMessage(queue.GetSignedText(), queue.vchSig, key);
        return Payload(queue);
    }

    CScript NextScript()
    {
        CPubKey next;
        CReserveKey(&wallet).GetReservedKey(next, false);
        return GetScriptForDestination(next.GetID());
    }

    CWallet wallet{"wallet.dat"};
    COutPoint coin;
};
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static Client node;
    static const char* const commands[] = {NetMsgType::UBQUEUE, NetMsgType::UBSTATUSUPDATE,
                                           NetMsgType::UBFINALTX, NetMsgType::UBCOMPLETE};
    if (size == 0) return 0;
    node.ListMasternode(MASTERNODE);
    node.wallet.keyPool.nKeysLeftSinceAutoBackup = 1000;
    int64_t millis = 0;
    CMixwellClient client;
    client.clock = [&] { return millis; };
    client.fEnableMixwell = client.fMixwellMultiSession = true;
    const auto receive = [&](const char* command, CDataStream payload) {
        client.ProcessMessage(node.peers[0].get(), command, payload, node.connman);
    };

    const CScript ownScript = node.NextScript();
    const int state = data[0] % 3;
    if (state >= POOL_STATE_QUEUE) client.DoAutomaticDenominating(node.connman);
    if (state == POOL_STATE_ACCEPTING_ENTRIES) {
        receive(NetMsgType::UBSTATUSUPDATE,
                Payload(MixingStatusUpdate{1, POOL_STATE_QUEUE, 0, STATUS_UPDATE_ACCEPTED,
                                           POOL_MSG_NO_ERROR}));
        receive(NetMsgType::UBQUEUE, node.Signed({SMALLEST_SET, MASTERNODE, GetTime(), true}));
    }
    if (client.GetSnapshot().nState != state) std::abort();

    node.ForEachMessage(data + 1, size - 1, [&](uint8_t choice, CDataStream payload) {
        if (choice % 4 == 0 && choice & COMPLETED) {
            CUmbrixQueue queue;
            payload >> queue;
            payload = node.Signed(queue);
        } else if (choice % 4 == 2 && choice & COMPLETED) {
            int32_t session;
            CMutableTransaction tx;
            payload >> session >> tx;
            if (!tx.vin.empty()) tx.vin[0].prevout = node.coin;
            if (!tx.vout.empty()) tx.vout[0].scriptPubKey = ownScript;
            payload = Payload(session, tx);
        }
        receive(commands[choice % 4], std::move(payload));
        client.GetStatus();
    });
    millis += 40000;
    client.CheckTimeout();
    if (!node.wallet.setFrozenCoins.empty()) std::abort();
    return 0;
}
